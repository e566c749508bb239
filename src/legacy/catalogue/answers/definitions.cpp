#include "legacy/catalogue/answers/definitions.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <string>
#include <vector>

#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/text/character_classes.h"
#include "runtime/c_memory.h"
#include "runtime/log.h"
#include "runtime/text_codec.h"

namespace Legacy {
namespace {

constexpr int kNoClass = 1, kNoField = 2, kNoSet = 3, kNoMessage = 4, kNamesUnknownField = 6,
              kNotComposite = 15, kNoComponents = 101;

/// The part of a help text that hosts show beside the field: "{{it}}".
char* NewHelpExtract(std::string_view help) {
    const std::size_t start = help.find("{{");
    const std::size_t end = start == help.npos ? help.npos : help.find("}}", start + 2);
    return end == help.npos ? nullptr : NewText(help.substr(start + 2, end - start - 2));
}

// Messages

/// Draws the segments beside the sets: "[" at the first set of each, "|" further down, "]" at the last.
class SegmentMarks {
public:
    void Add(MESSAGE_AUTOMAT_T& row) {
        if (row.flags & kSegmentStart) {
            Mark(columns_, depth_++, '[');
        } else if (row.flags & kSegmentEnd) {
            Mark(columns_, --depth_, ' ');
            if (lastSet_) Mark(lastSet_->marks, depth_, ']');
        } else {
            std::copy(std::begin(columns_), std::end(columns_), row.marks);
            lastSet_ = &row;
            for (std::size_t i = 0; i < depth_; ++i) Mark(columns_, i, '|');
        }
    }

private:
    /// Segments that are nested deeper than there are columns have no mark.
    static void Mark(char (&columns)[32], std::size_t column, char mark) {
        if (column < std::size(columns) - 1) columns[column] = mark;
    }

    char columns_[32] = "                               ";
    std::size_t depth_ = 0;
    MESSAGE_AUTOMAT_T* lastSet_ = nullptr;
};

/// A message with its class, as a host has asked for it.
struct FoundMessage {
    const Model::Class* messageClass = nullptr;
    const Model::Message* message = nullptr;
};

int Find(const Catalogue& catalogue, std::string_view messageId, std::string_view className,
         FoundMessage& found) {
    found.messageClass = catalogue.Root().classes.Find(className);
    if (!found.messageClass) return kNoClass;
    found.message = catalogue.Root().messages.Find(messageId, className);
    return found.message ? 0 : kNoMessage;
}

/// The sets that may stand outside the sequence of a message. The first one that the class lacks ends the
/// list, but for the last one, which a message may have in its sequence.
std::vector<const Model::SetName*> SpecialSetsOf(const FoundMessage& found) {
    const Model::Class& messageClass = *found.messageClass;
    std::vector<const Model::SetName*> sets;
    for (const Model::SetName* name : {&messageClass.setInformation, &messageClass.groupInformation}) {
        if (name->id.empty()) return sets;
        sets.push_back(name);
    }
    const auto isInformation = [&](const Model::Row& row) {
        return row.id == messageClass.messageInformation.id;
    };
    if (!messageClass.messageInformation.id.empty() &&
        std::none_of(messageClass.rows.begin(), messageClass.rows.end(), isInformation) &&
        std::none_of(found.message->rows.begin(), found.message->rows.end(), isInformation))
        sets.push_back(&messageClass.messageInformation);
    return sets;
}

int ReportMissingSet(std::string_view id, std::string_view className) {
    Log_Write("Zoro_Set_Get_Set_Name failed for set '%s' of class '%s'", std::string(id).c_str(),
              std::string(className).c_str());
    return kNoSet;
}

class MessageDefinitionBuilder {
public:
    MessageDefinitionBuilder(const Catalogue& catalogue, const FoundMessage& found)
        : catalogue_(catalogue), found_(found), record_(NewZeroed<MESSAGE_DEFINITION_T>()) {}

    int Build() {
        int status = AddRows();
        if (status == 0) status = AddSpecialSets();
        if (status != 0) return status;

        AddDefaults(found_.messageClass->defaults);
        AddDefaults(found_.message->defaults);
        record_->defaults = defaults_.Take();
        ListBuilder<MESSAGE_FUNCTION_LIST_T> functions;
        for (const Model::Function& function : found_.message->functions) {
            MESSAGE_FUNCTION_LIST_T& node = functions.Append();
            node.name = NewText(function.name);
            node.mode = function.mode;
        }
        record_->functions = functions.Take();
        record_->remarks_position = Model::RemarksPositionOf(*found_.messageClass, *found_.message);
        record_->binary = Model::IsBinary(*found_.messageClass);
        return 0;
    }
    Owned<MESSAGE_DEFINITION_T> Take() { return std::move(record_); }

private:
    int AddRows() {
        ListBuilder<MESSAGE_AUTOMAT_T> rows;
        SegmentMarks marks;
        for (const auto* list : {&found_.messageClass->rows, &found_.message->rows}) {
            for (const Model::Row& row : *list) {
                MESSAGE_AUTOMAT_T& node = rows.Append();
                node.flags = FlagsOf(row);
                node.occurrence = row.occurrence;
                node.sequence_id = row.sequence;
                CopyText(node.set_id, row.id);
                CopyText(node.class_name, row.className);
                node.label = NewTextOrNull(row.label);
                if (!(node.flags & (kSegmentStart | kSegmentEnd))) {
                    if (!row.set) return ReportMissingSet(row.id, row.className);
                    node.set_name = NewTextOrNull(row.set->name);
                }
                marks.Add(node);
                ++record_->set_count;
            }
        }
        record_->sets = rows.Take();
        return 0;
    }

    int AddSpecialSets() {
        AddSpecialSet(kUnrecognisedSetName, found_.messageClass->name, "UNRECOGNISED");
        for (const Model::SetName* name : SpecialSetsOf(found_)) {
            const Model::Set* set = catalogue_.Root().sets.Find(name->id, name->className);
            if (!set) return ReportMissingSet(name->id, name->className);
            AddSpecialSet(name->id, name->className, set->name);
        }
        record_->special_sets = specialSets_.Take();
        return 0;
    }

    void AddSpecialSet(std::string_view id, std::string_view className, std::string_view name) {
        MESSAGE_FREETEXT_T& node = specialSets_.Append();
        node.set_id = NewText(id);
        node.set_name = NewTextOrNull(name);
        CopyText(node.class_name, className);
        node.number = kUnrecognisedSet + record_->special_set_count++;
    }

    void AddDefaults(const Store::List<Model::Default>& defaults) {
        for (const Model::Default& known : defaults) {
            MESSAGE_DEFAULTS_T& node = defaults_.Append();
            node.set_number = known.setNumber;
            node.field_number = known.fieldNumber;
            node.operator_code = known.operatorCode;
            node.value = NewTextOrNull(known.value);
            ++record_->default_count;
        }
    }

    const Catalogue& catalogue_;
    const FoundMessage& found_;
    Owned<MESSAGE_DEFINITION_T> record_;
    ListBuilder<MESSAGE_FREETEXT_T> specialSets_;
    ListBuilder<MESSAGE_DEFAULTS_T> defaults_;
};

// Sets

/// `source` is null for the field of "UNRECOG".
void FillField(const Shared::FieldAlternative& alternative, const Model::Alternative* source,
               const Model::Class& fieldClass, FIELD_T& node) {
    CopyText(node.field_key, alternative.fieldId);
    CopyText(node.class_name, alternative.className);
    node.min_length = alternative.minimumLength;
    node.max_length = alternative.maximumLength;
    CopyText(node.character_classes, CharsOfMask(fieldClass.characters, alternative.characterMask));
    node.character_mask = static_cast<int>(alternative.characterMask);
    node.name = NewTextOrNull(alternative.name);
    node.position = alternative.position;
    node.occurrence = alternative.occurrence;
    CopyText(node.descriptor, alternative.descriptor);
    node.kind = alternative.kind;
    node.justification = alternative.justification == ' ' ? '\0' : alternative.justification;
    node.legal_value_kind = alternative.legalValuesType;
    node.no_data_marker = NewTextOrNull(alternative.noDataMarker);
    node.label = NewTextOrNull(alternative.label);
    node.mfs_label = NewTextOrNull(alternative.mfsLabel);
    if (!source) return;

    node.group = source->group;  // for work on binary messages the view has groups of its own
    ListBuilder<FUNCTION_LIST_T> functions;
    for (const Model::Function& function : source->functions)
        functions.Append().text = NewText(function.name);
    node.functions = functions.Take();
    const Model::Field& field = *source->field;
    node.help_extract = NewHelpExtract(field.help);
    if (field.format) node.number_definition = NewTextOrNull(field.format->definition);
    node.use_explanation = NewTextOrNull(field.explanation);
}

/// `set` is null for the "UNRECOG" that every class has.
int MakeSetRecord(const Catalogue& catalogue, const Model::Set* set, const Shared::SetDefinition* definition,
                  Owned<SET_DEFINITION_T>& result) {
    if (!definition) return kNamesUnknownField;
    Owned<SET_DEFINITION_T> record(NewZeroed<SET_DEFINITION_T>());
    CopyText(record->set_id, definition->sfi);
    CopyText(record->class_name, definition->className);
    record->type = definition->type;
    record->field_count = static_cast<int>(definition->alternatives.size());
    record->default_count = static_cast<int>(definition->defaults.size());
    record->position_count = definition->positionCount;
    record->column_headings = NewTextOrNull(definition->columnHeader);

    ListBuilder<FIELD_T> fields;
    for (std::size_t i = 0; i < definition->alternatives.size(); ++i) {
        const Shared::FieldAlternative& alternative = definition->alternatives[i];
        const Model::Alternative* source = set ? &set->alternatives[i] : nullptr;
        const std::string_view className = source ? source->field->className.View() : alternative.className;
        const Model::Class* fieldClass = catalogue.Root().classes.Find(className);
        if (!fieldClass) return kNoClass;
        FillField(alternative, source, *fieldClass, fields.Append());
    }
    record->fields = fields.Take();

    ListBuilder<FIELD_DEFAULT_T> defaults;
    for (const Shared::DefaultValue& known : definition->defaults) {
        FIELD_DEFAULT_T& node = defaults.Append();
        node.position = known.position;
        node.operator_code = known.operatorCode;
        node.value = NewText(known.value);
    }
    record->defaults = defaults.Take();

    ListBuilder<FIELD_POS_NAME_T> positions;
    if (set) {
        for (const Model::Position& position : set->positions) {
            if (!IsNamed(position)) continue;
            FIELD_POS_NAME_T& node = positions.Append();
            node.position = position.position;
            node.name = NewTextOrNull(position.name);
            node.label = NewTextOrNull(position.label);
            node.mfs_label = NewTextOrNull(position.mfsLabel);
        }
    }
    record->position_names = positions.Take();
    result = std::move(record);
    return 0;
}

// Codes

struct CodeLists {
    Owned<TEXT_LIST_T>& codes;
    Owned<TEXT_LIST_T>& items;
    Owned<TEXT_LIST_T>& explanations;
};

int MakeCodeLists(const Catalogue& catalogue, std::string_view fieldId, std::string_view className, char kind,
                  const CodeLists& result) {
    const Model::Field* field = catalogue.Root().fields.Find(fieldId, className);
    if (!field) return kNoField;
    if (field->kind == 'T') return 0;
    ListBuilder<TEXT_LIST_T> codes, items, explanations;
    for (const Model::FieldCode& one : field->codes) {
        if (one.kind != kind) continue;
        codes.Append().text = NewTextOrNull(one.code->code);
        items.Append().text = NewTextOrNull(one.code->item);
        explanations.Append().text = NewTextOrNull(one.code->explanation);
    }
    result.codes.reset(codes.Take());
    result.items.reset(items.Take());
    result.explanations.reset(explanations.Take());
    return 0;
}

}  // namespace

int MakeClassDefinition(const Catalogue& catalogue, std::string_view className,
                        Owned<CLASS_DEFINITION_T>& result) {
    const Model::Class* messageClass = catalogue.Root().classes.Find(className);
    if (!messageClass) return kNoClass;
    result.reset(NewZeroed<CLASS_DEFINITION_T>());
    *result = ClassDefinitionOf(*messageClass);
    return 0;
}

int MakeMessageDefinition(const Catalogue& catalogue, std::string_view messageId, std::string_view className,
                          Owned<MESSAGE_DEFINITION_T>& result) {
    FoundMessage found;
    if (const int status = Find(catalogue, messageId, className, found)) return status;
    MessageDefinitionBuilder builder(catalogue, found);
    const int status = builder.Build();
    if (status == 0) result = builder.Take();
    return status;
}

int MakeSetDefinitions(const Catalogue& catalogue, std::string_view messageId, std::string_view className,
                       Owned<SET_DEFINITION_LIST_T>& result) {
    FoundMessage found;
    if (const int status = Find(catalogue, messageId, className, found)) return status;

    ListBuilder<SET_DEFINITION_LIST_T> list;
    std::set<const Model::Set*> listed;
    const auto add = [&](const Model::Set* set) {
        if (!set) return kNoSet;
        if (!listed.insert(set).second) return 0;
        Owned<SET_DEFINITION_T> definition;
        const int status = MakeSetRecord(catalogue, set, FindSetDefinition(catalogue, *set), definition);
        if (status == 0) list.Append().definition = definition.release();
        return status;
    };
    for (const auto* rows : {&found.messageClass->rows, &found.message->rows}) {
        for (const Model::Row& row : *rows) {
            if (FlagsOf(row) & (kSegmentStart | kSegmentEnd)) continue;
            if (const int status = add(row.set.get())) return status;
        }
    }
    Owned<SET_DEFINITION_T> unrecognised;
    if (const int status =
            MakeSetDefinition(catalogue, kUnrecognisedSetName, found.messageClass->name, unrecognised))
        return status;
    list.Append().definition = unrecognised.release();
    for (const Model::SetName* name : SpecialSetsOf(found)) {
        if (const int status = add(catalogue.Root().sets.Find(name->id, name->className))) return status;
    }
    result.reset(list.Take());
    return 0;
}

int MakeSetDefinition(const Catalogue& catalogue, std::string_view setId, std::string_view className,
                      Owned<SET_DEFINITION_T>& result) {
    if (const Model::Set* set = catalogue.Root().sets.Find(setId, className))
        return MakeSetRecord(catalogue, set, FindSetDefinition(catalogue, *set), result);
    if (setId != kUnrecognisedSetName) return kNoSet;
    const Model::Class* messageClass = catalogue.Root().classes.Find(className);
    return messageClass
               ? MakeSetRecord(catalogue, nullptr, FindUnrecognisedSet(catalogue, *messageClass), result)
               : kNoClass;
}

int MakeComponents(const Catalogue& catalogue, std::string_view fieldId, std::string_view className,
                   Owned<CMP_FLD_LIST_T>& result) {
    const Model::Field* field = catalogue.Root().fields.Find(fieldId, className);
    if (!field) return kNoField;
    if (!field->format) return kNotComposite;
    if (field->format->components.empty()) return kNoComponents;

    ListBuilder<CMP_FLD_LIST_T> components;
    for (const Model::Component& component : field->format->components) {
        if (!component.field) return kNamesUnknownField;
        const Model::Field& element = *component.field;
        const Model::Class* elementClass = catalogue.Root().classes.Find(element.className);
        if (!elementClass) return kNoClass;
        CMP_FLD_LIST_T& node = components.Append();
        CopyText(node.field_key, component.fieldId);
        CopyText(node.class_name, component.className);
        node.min_length = static_cast<int>(element.minimumLength);
        node.max_length = static_cast<int>(element.maximumLength);
        CopyText(node.character_classes, CharsOfMask(elementClass->characters, element.characterMask));
        node.character_mask = static_cast<int>(element.characterMask);
        node.legal_value_kind = element.legalValuesType;
        node.name = NewTextOrNull(element.name);
        node.label = NewTextOrNull(component.label);
        node.checksum_indicator = component.checksum;
        node.help_extract = NewHelpExtract(element.help);
    }
    result.reset(components.Take());
    return 0;
}

int MakeLegalValues(const Catalogue& catalogue, std::string_view fieldId, std::string_view className,
                    Owned<TEXT_LIST_T>& codes, Owned<TEXT_LIST_T>& items, Owned<TEXT_LIST_T>& explanations) {
    return MakeCodeLists(catalogue, fieldId, className, 'V', {codes, items, explanations});
}

int MakeRanges(const Catalogue& catalogue, std::string_view fieldId, std::string_view className,
               Owned<TEXT_LIST_T>& codes, Owned<TEXT_LIST_T>& items, Owned<TEXT_LIST_T>& explanations) {
    return MakeCodeLists(catalogue, fieldId, className, 'R', {codes, items, explanations});
}

}  // namespace Legacy
