#include "legacy/catalogue/answers/message_view.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <vector>

#include "legacy/catalogue/files/catalogue.h"
#include "runtime/log.h"
#include "runtime/text_codec.h"

namespace Legacy {
namespace {

/// Others have only a help text.
bool IsNamed(const Model::Position& position) {
    return !position.name.empty() || !position.label.empty() || !position.mfsLabel.empty();
}

/// The definition of one set: catalogue.Get<StoredSet>(set).
class StoredSet {
public:
    StoredSet(const Catalogue& catalogue, const Model::Set& set) {
        definition_.sfi = set.id;
        definition_.className = set.className;
        definition_.name = set.name;
        definition_.type = Model::LetterOfType(set);
        if (set.type & Model::kColumnarSet) definition_.columnHeader = set.columnHeader;
        definition_.positionCount = set.positionCount;
        definition_.firstRepeated = set.firstRepeated;
        definition_.lastRepeated = set.lastRepeated;

        definition_.alternatives.reserve(set.alternatives.size());
        for (const Model::Alternative& alternative : set.alternatives) {
            if (!alternative.field) {
                Log_Write("Get_Set_Definition failed due to inconsistency in ZORO database: set %s, field %s",
                          std::string(set.id).c_str(), std::string(alternative.fieldId).c_str());
                isComplete_ = false;
                return;
            }
            definition_.alternatives.push_back(AlternativeOf(alternative, *alternative.field));
            const Model::Class* const fieldClass = catalogue.Root().classes.Find(alternative.className);
            if (fieldClass) definition_.alternatives.back().acnNoDataMarker = fieldClass->noDataMarker;
        }
        const Model::Class* const messageClass = catalogue.Root().classes.Find(set.className);
        if (messageClass && Model::IsBinary(*messageClass)) SeparateGroups();
        for (const Model::Position& position : set.positions) {
            if (IsNamed(position))
                definition_.positions.push_back(
                    {position.position, position.name, position.label, position.mfsLabel});
        }
        for (const Model::FieldDefault& known : set.defaults) {
            if (!known.value.empty())
                definition_.defaults.push_back({0, known.position, known.operatorCode, known.value});
        }
    }

    const Shared::SetDefinition* Definition() const { return isComplete_ ? &definition_ : nullptr; }

private:
    /// In a binary message each field repeats by itself, and not a run of them.
    void SeparateGroups() {
        int number = 0, first = 0, position = 0;
        for (Shared::FieldAlternative& field : definition_.alternatives) {
            ++number;
            if (field.position != position) first = number;
            position = field.position;
            if (field.group != 0) field.group = first;
        }
    }

    static Shared::FieldAlternative AlternativeOf(const Model::Alternative& alternative,
                                                  const Model::Field& field) {
        Shared::FieldAlternative result;
        result.fieldId = alternative.fieldId;
        result.className = alternative.className;
        result.name = field.name;
        result.descriptor = alternative.descriptor;
        result.label = alternative.label;
        result.mfsLabel = alternative.mfsLabel;
        if (result.fieldId == kTextOfLineField) result.noDataMarker = "-";
        result.kind = field.kind;
        result.occurrence = alternative.occurrence;
        result.justification = alternative.justification;
        result.legalValuesType = field.legalValuesType;
        result.acnType = field.acnType;
        result.position = alternative.position;
        result.group = alternative.group;
        result.minimumLength = static_cast<int>(field.minimumLength);
        result.maximumLength = static_cast<int>(field.maximumLength);
        result.characterMask = field.characterMask;
        if (field.HasTemplate()) {
            result.components.resize(field.elements.size());
        } else if (field.IsComposite() && field.format) {
            for (const Model::Component& component : field.format->components) {
                result.components.push_back(
                    {component.fieldId, component.className,
                     component.field ? component.field->name.View() : std::string_view(), component.label});
            }
        }
        return result;
    }

    Shared::SetDefinition definition_;
    bool isComplete_ = true;
};

/// catalogue.Get<UnrecognisedSet>(messageClass)
class UnrecognisedSet {
public:
    UnrecognisedSet(const Catalogue&, const Model::Class& messageClass) {
        definition_.sfi = kUnrecognisedSetName;
        definition_.className = messageClass.name;
        definition_.name = "UNRECOGNISED";
        definition_.type = 'F';
        definition_.positionCount = 1;
        Shared::FieldAlternative& field = definition_.alternatives.emplace_back();
        field.fieldId = kTextOfLineField;
        field.className = messageClass.name;
        field.name = "FREE TEXT";
        field.noDataMarker = "-";
        field.kind = 'F';
        field.occurrence = 'M';
        field.justification = 'L';
        field.legalValuesType = 'l';
        field.position = 1;
        field.minimumLength = 1;
        field.characterMask = 15;
    }
    const Shared::SetDefinition& Definition() const { return definition_; }

private:
    Shared::SetDefinition definition_;
};

/// Lays the rows of a message out. Rows are numbered from 1, those of the class first.
class IndexBuilder {
public:
    IndexBuilder(const Catalogue& catalogue, Shared::DefinitionIndex& index)
        : catalogue_(catalogue), index_(index) {}

    void AddSpecialSet(const Model::SetName& name) {
        Shared::IndexedSet& entry = AddSpecialSet(name.id, name.className);
        const Model::Set* set =
            entry.sfi.empty() ? nullptr : catalogue_.Root().sets.Find(entry.sfi, entry.className);
        if (set) Fill(entry, *set);
    }

    void AddUnrecognisedSet(const Model::Class& messageClass) {
        Shared::IndexedSet& entry = AddSpecialSet(kUnrecognisedSetName, messageClass.name);
        entry.definition = FindUnrecognisedSet(catalogue_, messageClass);
        if (entry.definition) entry.name = entry.definition->name;
    }

    void AddRow(const Model::Row& row) {
        const int number = index_.RowCount() + 1;
        const std::uint32_t flags = FlagsOf(row);
        Shared::IndexedSet entry;
        entry.sfi = row.id;
        entry.className = row.className;
        entry.occurrence = row.occurrence;
        entry.segmentStart = (flags & kSegmentStart) != 0;
        entry.segmentEnd = (flags & kSegmentEnd) != 0;
        entry.initial = (flags & kBeginsSegment) != 0;
        entry.repeatable = (flags & kRepeats) != 0;
        entry.position = entry.lastRow = number;
        entry.parentSegment = openSegments_.empty() ? 0 : openSegments_.back();
        if (entry.segmentStart) {
            entry.setNumber = nextSet_;
            openSegments_.push_back(number);
        } else if (entry.segmentEnd) {
            entry.setNumber = nextSet_ - 1;
            if (!openSegments_.empty()) {
                Row(openSegments_.back()).lastRow = number;
                openSegments_.pop_back();
            }
        } else {
            entry.setNumber = nextSet_++;
            entry.label = row.label;  // that of a "(START)" is no name in XML
            if (row.set) Fill(entry, *row.set);
        }
        entry.sequenceGroupStart = GroupStartOf(entry, row.sequence);
        index_.sets.push_back(entry);
    }

private:
    Shared::IndexedSet& AddSpecialSet(std::string_view sfi, std::string_view className) {
        Shared::IndexedSet& entry = index_.sets.emplace_back();
        entry.sfi = sfi;
        entry.className = className;
        entry.setNumber = kUnrecognisedSet + static_cast<int>(index_.sets.size()) - 1;
        return entry;
    }

    void Fill(Shared::IndexedSet& entry, const Model::Set& set) const {
        entry.name = set.name;
        entry.definition = FindSetDefinition(catalogue_, set);
    }

    Shared::IndexedSet& Row(int number) {
        return index_.sets[static_cast<std::size_t>(number + Shared::kSpecialSets - 1)];
    }

    /// Neighbours with the same letter may stand in any order. A segment belongs there with both its bounds.
    int GroupStartOf(const Shared::IndexedSet& entry, char letter) {
        const int ofSegment =
            entry.segmentEnd && entry.parentSegment ? Row(entry.parentSegment).sequenceGroupStart : 0;
        if (letter == 0) return ofSegment;
        if (ofSegment)
            groupStart_ = ofSegment;
        else if (letter != lastLetter_ || lastLetteredRow_ != entry.position - 1)
            groupStart_ = entry.position;
        lastLetter_ = letter;
        lastLetteredRow_ = entry.position;
        return groupStart_;
    }

    const Catalogue& catalogue_;
    Shared::DefinitionIndex& index_;
    std::vector<int> openSegments_;  // their "(START)" rows
    int nextSet_ = 1;
    char lastLetter_ = 0;
    int lastLetteredRow_ = 0, groupStart_ = 0;
};

void AddDefaults(const Store::List<Model::Default>& defaults, std::vector<Shared::DefaultValue>& all) {
    for (const Model::Default& known : defaults)
        all.push_back({known.setNumber, known.fieldNumber, known.operatorCode, known.value});
}

}  // namespace

LegacyMessageView::LegacyMessageView(const Catalogue& catalogue, const Model::Message& message) {
    index_.catalogueId = catalogue.Root().id;
    index_.className = message.className;
    index_.messageId = message.id;
    index_.messageName = message.name;

    const Model::Class* messageClass = catalogue.Root().classes.Find(message.className);
    if (!messageClass) return;  // nobody can work on such a message
    index_.classDefinition = ClassDefinitionOf(*messageClass);
    if (messageClass->decimalPoint) index_.decimalPoint = messageClass->decimalPoint;
    index_.binary = Model::IsBinary(*messageClass);

    index_.sets.reserve(Shared::kSpecialSets + messageClass->rows.size() + message.rows.size());
    IndexBuilder rows(catalogue, index_);
    rows.AddUnrecognisedSet(*messageClass);
    rows.AddSpecialSet(messageClass->setInformation);
    rows.AddSpecialSet(messageClass->groupInformation);
    rows.AddSpecialSet(messageClass->messageInformation);
    for (const Model::Row& row : messageClass->rows) rows.AddRow(row);
    for (const Model::Row& row : message.rows) rows.AddRow(row);
    // Mission files may leave numbers out between their rows.
    index_.remarksPosition =
        std::clamp(Model::RemarksPositionOf(*messageClass, message), 0, index_.RowCount());

    AddDefaults(messageClass->defaults, index_.defaults);
    AddDefaults(message.defaults, index_.defaults);
}

const Shared::SetDefinition* FindSetDefinition(const Catalogue& catalogue, const Model::Set& set) {
    return catalogue.Get<StoredSet>(set).Definition();
}

const Shared::SetDefinition* FindUnrecognisedSet(const Catalogue& catalogue,
                                                 const Model::Class& messageClass) {
    if (const Model::Set* set = catalogue.Root().sets.Find(kUnrecognisedSetName, messageClass.name))
        return FindSetDefinition(catalogue, *set);
    return &catalogue.Get<UnrecognisedSet>(messageClass).Definition();
}

std::uint32_t FlagsOf(const Model::Row& row) {
    std::uint32_t flags = 0;
    if (row.id == "(START)") {
        flags |= kSegmentStart;
        if (row.repetition != 'N') flags |= kRepeats;
    }
    if (row.id == "(END)") flags |= kSegmentEnd;
    switch (row.repetition) {
    case '*':
        return flags | kRepeats;
    case '+':
        return flags | kRepeats | kBeginsSegment;
    case 'I':
        return flags | kBeginsSegment;
    default:
        return flags;
    }
}

CLASS_DEFINITION_T ClassDefinitionOf(const Model::Class& messageClass) {
    CLASS_DEFINITION_T definition{};
    definition.field_marker = messageClass.fieldMarker;
    definition.no_data_marker = messageClass.noDataMarker;
    definition.descriptor_marker = messageClass.descriptorMarker;
    messageClass.endOfSetMarker.View().copy(definition.end_of_set_marker,
                                            std::size(definition.end_of_set_marker));
    CopyText(definition.set_continuation, messageClass.setContinuation);
    CopyText(definition.free_text_continuation, messageClass.freeTextContinuation);
    definition.max_line_length = messageClass.maximumLineLength;
    definition.max_lines = messageClass.maximumLines;
    CopyText(definition.first_elemental_field, messageClass.firstElemental);
    CopyText(definition.last_elemental_field, messageClass.lastElemental);
    CopyText(definition.first_composite_field, messageClass.firstComposite);
    CopyText(definition.last_composite_field, messageClass.lastComposite);
    CopyText(definition.set_info_set, messageClass.setInformation.id);
    CopyText(definition.set_info_class, messageClass.setInformation.className);
    CopyText(definition.group_info_set, messageClass.groupInformation.id);
    CopyText(definition.group_info_class, messageClass.groupInformation.className);
    CopyText(definition.message_info_set, messageClass.messageInformation.id);
    CopyText(definition.message_info_class, messageClass.messageInformation.className);
    CopyText(definition.dummy_set, messageClass.dummy.id);
    CopyText(definition.dummy_class, messageClass.dummy.className);
    definition.characters = messageClass.characters;
    definition.class_type = Model::StandardOf(messageClass);
    return definition;
}

}  // namespace Legacy
