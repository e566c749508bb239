#include "zireru4/convert/definitions.h"

#include <vector>

#include "api/plain/row_flags.h"
#include "api/plain/special_sets.h"
#include "runtime/text_codec.h"

namespace Zireru4 {

using namespace Definition;

namespace {

char LetterOf(AlternativeKind kind) {
    return "UORNL"[static_cast<std::size_t>(kind)];
}

// ---- The set sequence of a message

/// Lists the sets of a message, each segment between a "(START)" and an "(END)".
class SequenceBuilder {
public:
    explicit SequenceBuilder(std::string_view className) : className_(className) {}

    void AddSegment(const SegmentStructure& segment) { AddContent(segment, false); }
    MESSAGE_AUTOMAT_T* Take() { return entries_.Take(); }

private:
    void AddNestedSegment(const SegmentStructure& segment, char alternativeKind) {
        std::uint32_t startFlags = kSegmentStart;
        if (segment.IsRepeatable()) startFlags |= kRepeats;
        AddBoundary(segment, alternativeKind, "(START)", startFlags);
        const std::size_t firstSet = sets_.size();
        ++depth_;
        AddContent(segment, true);
        --depth_;
        MarkSets(firstSet);
        AddBoundary(segment, alternativeKind, "(END)", kSegmentEnd);
    }

    void AddContent(const SegmentStructure& segment, bool nested) {
        bool first = true;
        for (const auto& alternative : segment.alternatives) {
            const bool noneRequired = alternative->kind == AlternativeKind::NoneRequired;
            char occurrence = 'C';  // of the first component of such a choice
            for (const auto& component : alternative->components) {
                if (const SegmentStructure* inner = component->AsSegment()) {
                    AddNestedSegment(*inner, LetterOf(alternative->kind));
                } else {
                    MESSAGE_AUTOMAT_T& entry = AddSet(*component->AsSetPosition());
                    entry.occurrence = noneRequired ? occurrence : component->GetOccurrence();
                    entry.alternative_kind = LetterOf(alternative->kind);
                    if (nested && (first || alternative->kind == AlternativeKind::OneRequired)) {
                        entry.flags |= kBeginsSegment;
                    }
                }
                occurrence = 'O';
                first = false;
            }
        }
    }

    MESSAGE_AUTOMAT_T& AddSet(const SetFormatPosition& position) {
        MESSAGE_AUTOMAT_T& entry = entries_.Append();
        sets_.push_back(&entry);
        if (position.IsRepeatable()) entry.flags |= kRepeats;
        CopyText(entry.set_id, position.setFormat->identifier);
        entry.set_name = NewText(position.name);
        CopyText(entry.class_name, className_);
        entry.use_description = NewText(position.useDescription);
        return entry;
    }

    void AddBoundary(const SegmentStructure& segment, char alternativeKind, std::string_view name,
                     std::uint32_t flags) {
        MESSAGE_AUTOMAT_T& entry = entries_.Append();
        entry.flags = flags;
        entry.occurrence = segment.GetOccurrence();
        CopyText(entry.set_id, name);
        entry.set_name = NewText(segment.name);
        CopyText(entry.class_name, className_);
        entry.alternative_kind = alternativeKind;
    }

    /// Draws the bracket of a segment beside its sets, in a column of its own.
    void MarkSets(std::size_t firstSet) {
        if (depth_ + 1 >= sizeof(MESSAGE_AUTOMAT_T::marks) || firstSet == sets_.size()) return;
        for (std::size_t i = firstSet; i < sets_.size(); ++i) {
            sets_[i]->marks[depth_] = i == firstSet ? '[' : '|';
        }
        sets_.back()->marks[depth_] = ']';
    }

    std::string_view className_;
    ListBuilder<MESSAGE_AUTOMAT_T> entries_;
    std::vector<MESSAGE_AUTOMAT_T*> sets_;  ///< without the boundaries of segments
    std::size_t depth_ = 0;                 ///< of nested segments
};

/// Calls visit(position) for the sets of a message, in its order, but for those that may stand anywhere.
template <class Visit> void ForEachSetPosition(const MessageFormat& format, const Visit& visit) {
    for (const auto& [number, component] : format.components) {
        const SetFormatPosition* const position = component->AsSetPosition();
        if (position && number < kUnrecognisedSet) visit(*position);
    }
}

/// Calls visit(set) for the sets that may stand anywhere in a message.
template <class Visit> void ForEachSpecialSet(const Standard& standard, const Visit& visit) {
    for (const auto& set : standard.setFormats) {
        if (set->specialSetNumber != 0) visit(*set);
    }
}

template <class Node> int Length(const Node* first) {
    int length = 0;
    for (; first; first = first->next) ++length;
    return length;
}

MESSAGE_FREETEXT_T* CreateSpecialSetList(const Standard& standard) {
    ListBuilder<MESSAGE_FREETEXT_T> sets;
    ForEachSpecialSet(standard, [&](const SetFormat& set) {
        MESSAGE_FREETEXT_T& entry = sets.Append();
        entry.set_id = NewText(set.identifier);
        entry.set_name = NewText(set.xsdName);
        CopyText(entry.class_name, standard.title);
        entry.number = set.specialSetNumber;
    });
    return sets.Take();
}

/// What the rules of a message fix: always this value.
constexpr char kFixed = '!';

MESSAGE_DEFAULTS_T* CreateMessageDefaults(const MessageFormat& format) {
    ListBuilder<MESSAGE_DEFAULTS_T> defaults;
    ForEachSetPosition(format, [&](const SetFormatPosition& position) {
        for (const auto& [fieldNumber, value] : position.assignedValues) {
            MESSAGE_DEFAULTS_T& entry = defaults.Append();
            entry.set_number = position.automatNumber;
            entry.field_number = static_cast<int>(fieldNumber);
            entry.operator_code = kFixed;
            entry.value = NewText(value);
        }
    });
    return defaults.Take();
}

// ---- Sets and fields

char LetterOf(Justification justification) {
    return " LR"[static_cast<std::size_t>(justification)];
}

void FillElementalField(const ElementalFieldFormat& format, FIELD_T& field) {
    const bool freeText = format.format.IsFreeText();
    field.min_length = static_cast<int>(format.minimumLength);
    field.max_length = static_cast<int>(format.maximumLength);
    field.kind = freeText ? 'F' : 'E';
    field.legal_value_kind = freeText ? 'l' : format.GetTypeCode();
}

void FillCompositeField(const CompositeFieldFormat& format, FIELD_T& field) {
    field.min_length = static_cast<int>(format.GetMinimumLength());
    field.max_length = static_cast<int>(format.GetMaximumLength());
    field.kind = 'C';
}

void FillField(const FieldFormatPosition& position, const AssignedFieldFormat& assigned,
               std::string_view className, FIELD_T& field) {
    const FieldFormat& format = *assigned.fieldFormat;
    CopyText(field.field_key, format.GetFirnFudn());
    CopyText(field.class_name, className);
    field.name = NewText(format.fudName);
    field.label = NewText(position.name);
    field.no_data_marker = NewText(Standard::kNoDataMarker);
    field.position = position.positionNumber;
    field.occurrence = position.IsRequired() ? 'M' : position.occurrence;
    CopyText(field.descriptor, position.name);
    field.justification = LetterOf(assigned.justification);
    field.group = std::max(position.groupAutomatNumber, 0);
    if (format.IsComposite()) {
        FillCompositeField(*format.composite, field);
    } else {
        FillElementalField(*format.elemental, field);
    }
}

FIELD_T* CreateFieldList(const SetFormat& set, std::string_view className) {
    ListBuilder<FIELD_T> fields;
    for (const auto& position : set.fieldPositions) {
        for (const auto& assigned : position->assignedFieldFormats) {
            FillField(*position, *assigned, className, fields.Append());
        }
    }
    return fields.Take();
}

FIELD_DEFAULT_T* CreateFieldDefaults(const SetFormatPosition& position) {
    ListBuilder<FIELD_DEFAULT_T> defaults;
    for (const auto& [fieldNumber, value] : position.assignedValues) {
        FIELD_DEFAULT_T& entry = defaults.Append();
        entry.position = static_cast<int>(fieldNumber);
        entry.operator_code = kFixed;
        entry.value = NewText(value);
    }
    return defaults.Take();
}

FIELD_POS_NAME_T* CreateFieldPosNames(const SetFormat& set) {
    ListBuilder<FIELD_POS_NAME_T> names;
    for (const auto& position : set.fieldPositions) {
        FIELD_POS_NAME_T& entry = names.Append();
        entry.position = position->positionNumber;
        entry.name = NewText(position->xmlName);
        entry.description = NewText(position->positionConcept);
    }
    return names.Take();
}

std::string ColumnHeadings(const SetFormat& set) {
    std::string headings;
    for (const auto& position : set.fieldPositions) {
        if (!position->columnHeader.empty()) headings.append("/").append(position->columnHeader.View());
    }
    return headings;
}

}  // namespace

Owned<MESSAGE_DEFINITION_T> CreateMessageDefinition(const MessageFormat& format) {
    Owned<MESSAGE_DEFINITION_T> definition(NewZeroed<MESSAGE_DEFINITION_T>());
    SequenceBuilder sequence(format.standard->title);
    sequence.AddSegment(*format.mainStructure);
    definition->sets = sequence.Take();
    definition->special_sets = CreateSpecialSetList(*format.standard);
    definition->defaults = CreateMessageDefaults(format);
    definition->set_count = Length(definition->sets);
    definition->special_set_count = Length(definition->special_sets);
    definition->default_count = Length(definition->defaults);
    return definition;
}

Owned<SET_DEFINITION_T> CreateSetDefinition(const SetFormat& set, const SetFormatPosition* position,
                                            std::string_view className) {
    Owned<SET_DEFINITION_T> definition(NewZeroed<SET_DEFINITION_T>());
    CopyText(definition->set_id, set.identifier);
    definition->type = set.columnar ? 'C' : set.IsFreeText() ? 'F' : 'L';
    CopyText(definition->class_name, className);
    definition->column_headings = NewText(ColumnHeadings(set));
    if (position) definition->defaults = CreateFieldDefaults(*position);
    definition->position_names = CreateFieldPosNames(set);
    definition->fields = CreateFieldList(set, className);
    definition->field_count = Length(definition->fields);
    definition->default_count = Length(definition->defaults);
    definition->position_count = set.CountFieldPositions();
    return definition;
}

Owned<SET_DEFINITION_LIST_T> CreateSetDefinitionList(const MessageFormat& format) {
    const Standard& standard = *format.standard;
    ListBuilder<SET_DEFINITION_LIST_T> sets;
    const auto add = [&](const SetFormat& set) {
        sets.Append().definition = CreateSetDefinition(set, nullptr, standard.title).release();
    };
    ForEachSetPosition(format, [&](const SetFormatPosition& position) { add(*position.setFormat); });
    ForEachSpecialSet(standard, add);
    return Owned<SET_DEFINITION_LIST_T>(sets.Take());
}

Owned<CMP_FLD_LIST_T> CreateCmpFldList(const CompositeFieldFormat& format, std::string_view className) {
    ListBuilder<CMP_FLD_LIST_T> elements;
    for (const auto& element : format.elements) {
        CMP_FLD_LIST_T& entry = elements.Append();
        CopyText(entry.field_key, element->format.GetFirnFudn());
        CopyText(entry.class_name, className);
        entry.min_length = static_cast<int>(element->minimumLength);
        entry.max_length = static_cast<int>(element->maximumLength);
        entry.legal_value_kind = element->GetTypeCode();
        entry.name = NewText(element->format.fudName);
        entry.checksum_indicator = ' ';
    }
    return Owned<CMP_FLD_LIST_T>(elements.Take());
}

}  // namespace Zireru4
