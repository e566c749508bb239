#include "zireru4/message/mtf_definition.h"

#include "zireru4/message/special_places.h"

namespace Zireru4 {

std::string_view MtfDefinition::GetSegmentName(int firstSetNumber) const {
    const auto* segment = index_.Format().FindSegmentStructure(firstSetNumber);
    return segment ? segment->name.View() : std::string_view();
}

std::string_view MtfDefinition::GetSetName(int setNumber) const {
    const auto* position = index_.Format().FindSetFormatPosition(setNumber);
    return position && position->setFormat ? position->setFormat->identifier.View() : std::string_view();
}

std::string_view MtfDefinition::GetSetXmlName(int setNumber) const {
    const auto* position = index_.Format().FindSetFormatPosition(setNumber);
    return position ? position->xmlName.View() : std::string_view();
}

/// Lines that are no set of the message have no number: no rule means them.
std::optional<int> MtfDefinition::GetSetNumber(int production) const {
    const PlaceEntry* place = production == kUnrecognisedSet ? nullptr : index_.PlaceAt(production);
    return place && place->setPosition ? std::optional(place->setSequenceNumber) : std::nullopt;
}

std::optional<int> MtfDefinition::GetFirstAutomatNumber(int production) const {
    const PlaceEntry* place = index_.PlaceAt(production);
    return place ? std::optional(place->automatNumber) : std::nullopt;
}

SN::NodeNumbers MtfDefinition::GetNodeNumbers(int setProduction, std::uint32_t fieldPosition) const {
    const std::vector<FieldEntry>& fields = index_.PlaceAt(setProduction)->set->fields;
    if (fieldPosition == 0 || fieldPosition > fields.size()) return {};
    const FieldEntry& field = fields[fieldPosition - 1];
    return {field.automatNumber, field.automatNumber + static_cast<int>(field.formats.size())};
}

SN::FieldFormatRef MtfDefinition::GetFieldNumbers(int setProduction, int field) const {
    const auto* format = index_.PlaceAt(setProduction)->set->format->ElementFromAutomatNumber(field);
    return {format->ffirn, format->fudn};
}

}  // namespace Zireru4
