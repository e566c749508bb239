#include "zireru4/convert/definition_index.h"

#include <algorithm>

#include "api/plain/special_sets.h"
#include "store/derived.h"
#include "zireru4/convert/components.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {

using namespace Definition;
using Shared::ComponentNames;
using Shared::FieldAlternative;
using Shared::IndexedSet;
using Shared::SetDefinition;

const MessageFormatView& MessageFormatView::Of(const MessageFormat& format) {
    return Store::DerivedFrom<MessageFormatView>(format);
}

MessageFormatView::MessageFormatView(const MessageFormat& format) {
    index_.catalogueId = Keep(format.standard->GetNamespaceComponent());
    index_.className = format.standard->title;
    index_.messageId = format.name;
    index_.messageName = format.identifier;
    index_.classDefinition.no_data_marker = Standard::kNoDataMarker.front();
    index_.sets.resize(Shared::kSpecialSets + static_cast<std::size_t>(format.GetLastAutomatNumber()));
    AddSpecialSets(format);
    AddContent(*format.mainStructure, 0);
    names_.emplace(index_);
}

IndexedSet& MessageFormatView::Row(int number) {
    IndexedSet& row = index_.sets.at(static_cast<std::size_t>(number + Shared::kSpecialSets - 1));
    row.className = index_.className;
    return row;
}

/// The last one, a set for remarks on the message, stays empty: here it is an ordinary row.
void MessageFormatView::AddSpecialSets(const MessageFormat& format) {
    for (int i = 0; i < Shared::kSpecialSets; ++i) {
        const int number = kUnrecognisedSet + i;
        IndexedSet& set = index_.sets[static_cast<std::size_t>(i)];
        set.setNumber = number;
        const SetFormatPosition* const position =
            number == kMessageInformation ? nullptr : format.FindComponentSetFormatPosition(number);
        if (!position || !position->setFormat) continue;
        set.sfi = position->setFormat->identifier;
        set.className = index_.className;
        set.name = position->name;
        set.label = position->xmlName;
        set.definition = DefinitionOf(*position->setFormat);
    }
}

void MessageFormatView::AddContent(const SegmentStructure& segment, int parent) {
    ForEachComponent(
        segment, [&](const SegmentStructure& inner) { AddSegment(inner, parent); },
        [&](const SetFormatPosition& position) { AddSet(position, parent); });
}

void MessageFormatView::AddSet(const SetFormatPosition& position, int parent) {
    IndexedSet& set = Row(position.automatNumber);
    set.sfi = position.setFormat->identifier;
    set.name = position.name;
    set.label = position.xmlName;
    set.occurrence = OccurrenceOf(position);
    set.repeatable = position.IsRepeatable();
    set.position = position.automatNumber;
    set.setNumber = position.setSequenceNumber;
    set.parentSegment = parent;
    set.lastRow = set.position;
    set.definition = DefinitionOf(*position.setFormat);
}

void MessageFormatView::AddSegment(const SegmentStructure& segment, int parent) {
    IndexedSet& start = Row(segment.automatNumber);
    start.sfi = "(START)";
    start.label = segment.xmlName;
    start.segmentStart = true;
    start.occurrence = OccurrenceOf(segment);
    start.repeatable = segment.IsRepeatable();
    start.position = segment.automatNumber;
    start.parentSegment = parent;
    start.lastRow = segment.closingNumber;
    AddContent(segment, segment.automatNumber);

    IndexedSet& end = Row(segment.closingNumber);
    end.sfi = "(END)";
    end.segmentEnd = true;
    end.occurrence = start.occurrence;
    end.position = end.lastRow = segment.closingNumber;
    end.parentSegment = segment.automatNumber;
}

const SetDefinition* MessageFormatView::DefinitionOf(const SetFormat& format) {
    const auto [known, isNew] = sets_.try_emplace(&format);
    SetDefinition& set = known->second;
    if (!isNew) return &set;
    set.sfi = format.identifier;
    set.className = index_.className;
    set.name = format.name;
    set.type = format.columnar ? 'C' : format.freeText ? 'F' : 'L';
    set.positionCount = format.CountFieldPositions();
    for (const auto& position : format.fieldPositions) {
        set.positions.push_back({position->positionNumber, position->name, position->xmlName});
        AddAlternatives(*position, set);
    }
    return &set;
}

void MessageFormatView::AddAlternatives(const FieldFormatPosition& position, SetDefinition& set) {
    const std::size_t first = set.alternatives.size();
    for (const auto& assigned : position.assignedFieldFormats) {
        const FieldFormat& format = *assigned->fieldFormat;
        const auto equal =
            std::count_if(position.assignedFieldFormats.begin(),
                          position.assignedFieldFormats.begin() +
                              static_cast<std::ptrdiff_t>(set.alternatives.size() - first),
                          [&](const auto& other) { return other->fieldFormat->name == format.name.View(); });

        FieldAlternative field;
        field.fieldId = Keep(format.GetFirnFudn());
        field.className = index_.className;
        field.name = format.fudName;
        field.descriptor = assigned->descriptor;
        field.label = format.name;
        if (equal > 0) field.label = Keep(std::string(format.name) + '_' + std::to_string(equal + 1));
        field.noDataMarker = Standard::kNoDataMarker;
        field.kind = format.IsComposite() ? 'C' : format.IsFreeText() ? 'F' : 'E';
        field.occurrence = position.IsRequired() ? 'M' : position.occurrence;
        field.position = position.positionNumber;
        field.group = std::max(position.groupAutomatNumber, 0);
        if (format.IsComposite()) {
            const CompositeFieldFormat& composite = *format.composite;
            for (std::size_t i = 0; i < composite.elements.size(); ++i) {
                const FieldFormat& element = composite.elements[i]->format;
                field.components.push_back({Keep(element.GetFirnFudn()), index_.className, element.fudName,
                                            i < composite.elementNames.size()
                                                ? std::string_view(composite.elementNames[i])
                                                : std::string_view()});
            }
        }
        set.alternatives.push_back(std::move(field));
    }
}

}  // namespace Zireru4
