#include "zireru4/convert/message_view.h"

#include <algorithm>

#include "api/plain/special_sets.h"
#include "store/derived.h"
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
    for (const auto& [number, component] : format.components) {
        if (number < kUnrecognisedSet) AddComponent(*component);
    }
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

/// A set is one row, a segment has one for each of its bounds.
void MessageFormatView::AddComponent(const SegmentComponent& component) {
    IndexedSet& row = Row(component.automatNumber);
    row.label = component.xmlName;
    row.occurrence = component.GetOccurrence();
    row.repeatable = component.IsRepeatable();
    row.position = component.automatNumber;
    row.lastRow = component.GetLastAutomatNumber();
    row.parentSegment = component.alternative->parentSegment->automatNumber;  // 0 for the message
    if (const SetFormatPosition* const set = component.AsSetPosition()) {
        row.sfi = set->setFormat->identifier;
        row.name = set->name;
        row.setNumber = set->setSequenceNumber;
        row.definition = DefinitionOf(*set->setFormat);
        return;
    }
    row.sfi = "(START)";
    row.segmentStart = true;

    IndexedSet& end = Row(row.lastRow);
    end.sfi = "(END)";
    end.segmentEnd = true;
    end.occurrence = row.occurrence;
    end.position = end.lastRow = row.lastRow;
    end.parentSegment = row.position;
}

const SetDefinition* MessageFormatView::DefinitionOf(const SetFormat& format) {
    const auto [known, isNew] = sets_.try_emplace(&format);
    SetDefinition& set = known->second;
    if (!isNew) return &set;
    set.sfi = format.identifier;
    set.className = index_.className;
    set.name = format.name;
    set.type = format.columnar ? 'C' : format.IsFreeText() ? 'F' : 'L';
    set.positionCount = format.CountFieldPositions();
    for (const auto& position : format.fieldPositions) {
        set.positions.push_back({position->positionNumber, position->name, position->xmlName, {}});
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
                                            composite.elementNames[i]});
            }
        }
        set.alternatives.push_back(std::move(field));
    }
}

}  // namespace Zireru4
