#include "zireru4/message/message_index.h"

#include <string>
#include <utility>

#include "api/plain/special_sets.h"
#include "store/derived.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {
namespace {

using Definition::FieldFormatPosition;
using Definition::SetFormat;

FieldEntry DescribeField(const FieldFormatPosition& position) {
    FieldEntry entry{.position = &position,
                     .automatNumber = position.automatNumber,
                     .required = position.IsRequired(),
                     .inGroup = position.groupAutomatNumber != -1,
                     .scanMode = position.KeepsLines() ? ScanMode::MultiLine : ScanMode::Normal,
                     .formats = {},
                     .withoutData = 0};
    for (const auto& format : position.assignedFieldFormats) entry.formats.emplace_back(*format);
    std::string_view noData = Definition::Standard::kNoDataMarker;
    if (const auto* format = position.MatchFieldText("", noData, true))
        entry.withoutData = static_cast<std::size_t>(format->index);
    return entry;
}

/// A field and a free text, as GENTEXT has them.
bool IsLikeGentext(const SetFormat& format) {
    if (format.identifier == "GENTEXT") return true;
    const auto& positions = format.fieldPositions;
    if (positions.size() != 2 || format.CountAssignedFieldFormats() != 2 || format.hasGroup) return false;
    const auto& first = positions.front()->assignedFieldFormats;
    return first.size() == 1 && !first.front()->fieldFormat->IsComposite() && positions.back()->IsFreeText();
}

bool HasOnlyFreeText(const SetFormat& format) {
    if (format.CountAssignedFieldFormats() != 1 || format.hasGroup) return false;
    for (const auto& position : format.fieldPositions) {
        if (position->IsFreeText()) return true;
    }
    return false;
}

SetShape ShapeOf(const SetFormat& format) {
    if (format.columnar) return SetShape::Columnar;
    if (IsLikeGentext(format)) return SetShape::Gentext;
    if (format.IsFreeText() || HasOnlyFreeText(format)) return SetShape::FreeText;
    return SetShape::Linear;
}

/// No marker but the "//" ends such a text. In a table one begins the next row.
bool EndsWithFreeText(const SetEntry& set) {
    if (set.fields.empty() || set.shape == SetShape::Columnar) return false;
    if (set.shape == SetShape::FreeText || set.shape == SetShape::Gentext) return true;
    return set.fields.back().position->KeepsMarkers() && !set.fields.back().inGroup;
}

/// Null when the map does not hold the key.
template <class Map, class Key> typename Map::mapped_type Find(const Map& map, const Key& key) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : found->second;
}

}  // namespace

const Definition::ValueCheck& FormatEntry::Values() const {
    if (!values_) values_ = &DerivedFrom<Definition::ValueCheck>(*format_->fieldFormat);
    return *values_;
}

const MessageIndex& MessageIndex::ForOperation(const Definition::MessageFormat& format) {
    const auto& index = DerivedFrom<MessageIndex>(format);
    index.nodeMoves_.LimitMemory();
    index.setMoves_.LimitMemory();
    return index;
}

MessageIndex::MessageIndex(const Definition::MessageFormat& format)
    : format_(format), nodeMoves_(format.GetAutomaton(), AutomatonMoves::Walk::Nodes),
      setMoves_(format.GetAutomaton(), AutomatonMoves::Walk::Sets) {
    for (const auto& [identifier, setFormat] : format.setFormats) {
        setsByIdentifier_.emplace(identifier.View(), AddSet(*setFormat));
    }
    for (const auto& [number, component] : format.components) {
        const auto index = static_cast<std::size_t>(number);
        if (index >= placesByNumber_.size()) placesByNumber_.resize(index + 1);
        if (const auto* position = component->AsSetPosition(); position && number < kUnrecognisedSet) {
            for (const auto& follower : format.GetAutomaton().FollowersOf(*position)) AddPlace(follower);
        }
        placesByNumber_[index] = AddPlace(*component);
    }
}

/// A set format has several names, and one entry.
const SetEntry* MessageIndex::AddSet(const SetFormat& format) {
    SetEntry*& entry = setsByFormat_[&format];
    if (entry) return entry;
    entry = &sets_.emplace_back();
    entry->format = &format;
    entry->shape = ShapeOf(format);
    entry->unrecognised = format.identifier == kUnrecognisedSetName;
    for (const auto& position : format.fieldPositions) entry->fields.push_back(DescribeField(*position));
    if (EndsWithFreeText(*entry)) entry->fields.back().scanMode = ScanMode::FreeText;
    return entry;
}

const PlaceEntry* MessageIndex::AddPlace(const Definition::SegmentComponent& component) {
    const Definition::SetFormatPosition* const position = component.AsSetPosition();
    SetEntry* const set = position ? Find(setsByFormat_, position->setFormat.get()) : nullptr;
    const PlaceEntry* const entry =
        &places_.emplace_back(PlaceEntry{.component = &component,
                                         .setPosition = position,
                                         .set = set,
                                         .automatNumber = component.automatNumber,
                                         .setSequenceNumber = position ? position->setSequenceNumber : 0});
    if (set) set->places.push_back(entry);
    return placesByComponent_[&component] = entry;
}

const SetEntry* MessageIndex::FindSet(std::string_view identifier) const {
    return Find(setsByIdentifier_, identifier);
}

const SetEntry* MessageIndex::Unrecognised() const {
    return FindSet(kUnrecognisedSetName);
}

const PlaceEntry* MessageIndex::PlaceAt(int automatNumber) const {
    const auto index = static_cast<std::size_t>(automatNumber);
    return index < placesByNumber_.size() ? placesByNumber_[index] : nullptr;
}

const PlaceEntry* MessageIndex::PlaceOf(const Definition::SegmentComponent& component) const {
    return Find(placesByComponent_, &component);
}

const SN::RuleSet& MessageIndex::Rules() const {
    if (rules_) return *rules_;
    SN::RuleSet rules;
    rules.reserve(format_.rules.size());
    for (const auto& rule : format_.rules) rules.emplace_back(std::string(rule.View()), ruleSteps_);
    return rules_.emplace(std::move(rules));
}

// ---- What rules ask

std::string_view MessageIndex::GetSegmentName(int firstSetNumber) const {
    const auto* segment = format_.FindSegmentStructure(firstSetNumber);
    return segment ? segment->name.View() : std::string_view();
}

std::string_view MessageIndex::GetSetName(int setNumber) const {
    const auto* position = format_.FindSetFormatPosition(setNumber);
    return position && position->setFormat ? position->setFormat->identifier.View() : std::string_view();
}

std::string_view MessageIndex::GetSetXmlName(int setNumber) const {
    const auto* position = format_.FindSetFormatPosition(setNumber);
    return position ? position->xmlName.View() : std::string_view();
}

/// Lines that are no set of the message have no number: no rule means them.
std::optional<int> MessageIndex::GetSetNumber(int production) const {
    const PlaceEntry* place = production == kUnrecognisedSet ? nullptr : PlaceAt(production);
    return place && place->setPosition ? std::optional(place->setSequenceNumber) : std::nullopt;
}

std::optional<int> MessageIndex::GetFirstAutomatNumber(int production) const {
    const PlaceEntry* place = PlaceAt(production);
    return place ? std::optional(place->automatNumber) : std::nullopt;
}

SN::NodeNumbers MessageIndex::GetNodeNumbers(int setProduction, std::uint32_t fieldPosition) const {
    const std::vector<FieldEntry>& fields = PlaceAt(setProduction)->set->fields;
    if (fieldPosition == 0 || fieldPosition > fields.size()) return {};
    const FieldEntry& field = fields[fieldPosition - 1];
    return {field.automatNumber, field.position->EndNumber(), field.inGroup};
}

SN::FieldFormatRef MessageIndex::GetFieldNumbers(int setProduction, int field) const {
    const auto* format = PlaceAt(setProduction)->set->format->ElementFromAutomatNumber(field);
    return {format->ffirn, format->fudn};
}

}  // namespace Zireru4
