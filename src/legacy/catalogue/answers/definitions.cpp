#include "legacy/catalogue/answers/definitions.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <string>
#include <vector>

#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/files/frame.h"
#include "legacy/text/legacy_text.h"
#include "runtime/c_memory.h"
#include "runtime/log.h"
#include "runtime/text_codec.h"

namespace Legacy {
namespace {

constexpr int kNamesUnknownField = 6, kNotComposite = 15, kNoComponents = 101;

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
    FoundMessage(const Catalogue& catalogue, std::string_view messageId, std::string_view className)
        : messageClass(Require(catalogue.Root().classes.Find(className), Status::kNoClass)),
          message(Require(catalogue.FindMessage(messageId, className), Status::kNoMessage)) {}

    const Model::Class& messageClass;
    const Model::Message& message;
};

/// The sets that may stand outside the sequence of a message. The first one that the class lacks ends the
/// list, but for the last one, which a message may have in its sequence.
std::vector<const Model::SetName*> SpecialSetsOf(const FoundMessage& found) {
    const Model::Class& messageClass = found.messageClass;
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
        std::none_of(found.message.rows.begin(), found.message.rows.end(), isInformation))
        sets.push_back(&messageClass.messageInformation);
    return sets;
}

[[noreturn]] void ReportMissingSet(std::string_view id, std::string_view className) {
    Log_Write("Zoro_Set_Get_Set_Name failed for set '%s' of class '%s'", std::string(id).c_str(),
              std::string(className).c_str());
    throw NoAnswer{Status::kNoSet};
}

class MessageDefinitionBuilder {
public:
    MessageDefinitionBuilder(const Catalogue& catalogue, const FoundMessage& found)
        : catalogue_(catalogue), found_(found), record_(NewZeroed<MESSAGE_DEFINITION_T>()) {}

    Owned<MESSAGE_DEFINITION_T> Build() {
        AddRows();
        AddSpecialSets();
        AddDefaults(found_.messageClass.defaults);
        AddDefaults(found_.message.defaults);
        record_->defaults = defaults_.Take();
        ListBuilder<MESSAGE_FUNCTION_LIST_T> functions;
        for (const Model::Function& function : found_.message.functions) {
            MESSAGE_FUNCTION_LIST_T& node = functions.Append();
            node.name = NewText(function.name);
            node.mode = function.mode;
        }
        record_->functions = functions.Take();
        record_->remarks_position = Model::RemarksPositionOf(found_.messageClass, found_.message);
        record_->binary = Model::IsBinary(found_.messageClass);
        return std::move(record_);
    }

private:
    void AddRows() {
        ListBuilder<MESSAGE_AUTOMAT_T> rows;
        SegmentMarks marks;
        for (const auto* list : {&found_.messageClass.rows, &found_.message.rows}) {
            for (const Model::Row& row : *list) {
                MESSAGE_AUTOMAT_T& node = rows.Append();
                node.flags = FlagsOf(row);
                node.occurrence = row.occurrence;
                node.sequence_id = row.sequence;
                CopyText(node.set_id, row.id);
                CopyText(node.class_name, row.className);
                node.label = NewTextOrNull(row.label);
                if (!(node.flags & (kSegmentStart | kSegmentEnd))) {
                    if (!row.set) ReportMissingSet(row.id, row.className);
                    node.set_name = NewTextOrNull(row.set->name);
                }
                marks.Add(node);
                ++record_->set_count;
            }
        }
        record_->sets = rows.Take();
    }

    void AddSpecialSets() {
        AddSpecialSet(kUnrecognisedSetName, found_.messageClass.name, "UNRECOGNISED");
        for (const Model::SetName* name : SpecialSetsOf(found_)) {
            const Model::Set* set = catalogue_.Root().sets.Find(name->id, name->className);
            if (!set) ReportMissingSet(name->id, name->className);
            AddSpecialSet(name->id, name->className, set->name);
        }
        record_->special_sets = specialSets_.Take();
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
    const FoundMessage found_;
    Owned<MESSAGE_DEFINITION_T> record_;
    ListBuilder<MESSAGE_FREETEXT_T> specialSets_;
    ListBuilder<MESSAGE_DEFAULTS_T> defaults_;
};

// Sets

void FillField(const Shared::FieldAlternative& alternative, const Model::Class& fieldClass, FIELD_T& node) {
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
}

/// What only the catalogue itself tells.
void AddDetails(const Model::Alternative& source, FIELD_T& node) {
    node.group = source.group;  // for work on binary messages the view has groups of its own
    ListBuilder<FUNCTION_LIST_T> functions;
    for (const Model::Function& function : source.functions) functions.Append().text = NewText(function.name);
    node.functions = functions.Take();
    const Model::Field& field = *source.field;
    node.help_extract = NewHelpExtract(field.help);
    if (field.format) node.number_definition = NewTextOrNull(field.format->definition);
    node.use_explanation = NewTextOrNull(field.explanation);
}

/// `set` is null for the "UNRECOG" that every class has.
Owned<SET_DEFINITION_T> MakeSetRecord(const Catalogue& catalogue, const Model::Set* set,
                                      const Shared::SetDefinition* definition) {
    if (!definition) throw NoAnswer{kNamesUnknownField};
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
        const Model::Class& fieldClass = Require(catalogue.Root().classes.Find(className), Status::kNoClass);
        FIELD_T& node = fields.Append();
        FillField(alternative, fieldClass, node);
        if (source) AddDetails(*source, node);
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
    for (const Shared::PositionName& known : definition->positions) {
        FIELD_POS_NAME_T& node = positions.Append();
        node.position = known.position;
        node.name = NewTextOrNull(known.name);
        node.label = NewTextOrNull(known.label);
        node.mfs_label = NewTextOrNull(known.mfsLabel);
    }
    record->position_names = positions.Take();
    return record;
}

}  // namespace

Owned<CLASS_DEFINITION_T> MakeClassDefinition(const Catalogue& catalogue, std::string_view className) {
    const Model::Class& messageClass = Require(catalogue.Root().classes.Find(className), Status::kNoClass);
    Owned<CLASS_DEFINITION_T> record(NewZeroed<CLASS_DEFINITION_T>());
    *record = ClassDefinitionOf(messageClass);
    return record;
}

Owned<MESSAGE_DEFINITION_T> MakeMessageDefinition(const Catalogue& catalogue, std::string_view messageId,
                                                  std::string_view className) {
    return MessageDefinitionBuilder(catalogue, {catalogue, messageId, className}).Build();
}

Owned<SET_DEFINITION_LIST_T> MakeSetDefinitions(const Catalogue& catalogue, std::string_view messageId,
                                                std::string_view className) {
    const FoundMessage found(catalogue, messageId, className);
    ListBuilder<SET_DEFINITION_LIST_T> list;
    std::set<const Model::Set*> listed;
    const auto add = [&](const Model::Set* set) {
        if (!listed.insert(&Require(set, Status::kNoSet)).second) return;
        list.Append().definition =
            MakeSetRecord(catalogue, set, FindSetDefinition(catalogue, *set)).release();
    };
    for (const auto* rows : {&found.messageClass.rows, &found.message.rows}) {
        for (const Model::Row& row : *rows) {
            if (!(FlagsOf(row) & (kSegmentStart | kSegmentEnd))) add(row.set.get());
        }
    }
    list.Append().definition =
        MakeSetDefinition(catalogue, kUnrecognisedSetName, found.messageClass.name).release();
    for (const Model::SetName* name : SpecialSetsOf(found))
        add(catalogue.Root().sets.Find(name->id, name->className));
    return Owned<SET_DEFINITION_LIST_T>(list.Take());
}

Owned<SET_DEFINITION_T> MakeSetDefinition(const Catalogue& catalogue, std::string_view setId,
                                          std::string_view className) {
    if (const Model::Set* set = catalogue.Root().sets.Find(setId, className))
        return MakeSetRecord(catalogue, set, FindSetDefinition(catalogue, *set));
    if (setId != kUnrecognisedSetName) throw NoAnswer{Status::kNoSet};
    const Model::Class& messageClass = Require(catalogue.Root().classes.Find(className), Status::kNoClass);
    return MakeSetRecord(catalogue, nullptr, FindUnrecognisedSet(catalogue, messageClass));
}

Owned<CMP_FLD_LIST_T> MakeComponents(const Catalogue& catalogue, std::string_view fieldId,
                                     std::string_view className) {
    const Model::Field& field = Require(catalogue.Root().fields.Find(fieldId, className), Status::kNoField);
    if (!field.format) throw NoAnswer{kNotComposite};
    if (field.format->components.empty()) throw NoAnswer{kNoComponents};

    ListBuilder<CMP_FLD_LIST_T> components;
    for (const Model::Component& component : field.format->components) {
        const Model::Field& element = Require(component.field.get(), kNamesUnknownField);
        const Model::Class& elementClass =
            Require(catalogue.Root().classes.Find(element.className), Status::kNoClass);
        CMP_FLD_LIST_T& node = components.Append();
        CopyText(node.field_key, component.fieldId);
        CopyText(node.class_name, component.className);
        node.min_length = static_cast<int>(element.minimumLength);
        node.max_length = static_cast<int>(element.maximumLength);
        CopyText(node.character_classes, CharsOfMask(elementClass.characters, element.characterMask));
        node.character_mask = static_cast<int>(element.characterMask);
        node.legal_value_kind = element.legalValuesType;
        node.name = NewTextOrNull(element.name);
        node.label = NewTextOrNull(component.label);
        node.checksum_indicator = component.checksum;
        node.help_extract = NewHelpExtract(element.help);
    }
    return Owned<CMP_FLD_LIST_T>(components.Take());
}

CodeLists MakeCodeLists(const Catalogue& catalogue, std::string_view fieldId, std::string_view className,
                        char kind) {
    const Model::Field& field = Require(catalogue.Root().fields.Find(fieldId, className), Status::kNoField);
    if (field.HasTemplate()) return {};
    ListBuilder<TEXT_LIST_T> codes, items, explanations;
    for (const Model::FieldCode& one : field.codes) {
        if (one.kind != kind) continue;
        codes.Append().text = NewTextOrNull(one.code->code);
        items.Append().text = NewTextOrNull(one.code->item);
        explanations.Append().text = NewTextOrNull(one.code->explanation);
    }
    return {Owned<TEXT_LIST_T>(codes.Take()), Owned<TEXT_LIST_T>(items.Take()),
            Owned<TEXT_LIST_T>(explanations.Take())};
}

}  // namespace Legacy
