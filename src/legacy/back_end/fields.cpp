/*
 * Checks single values and cuts them into parts. ValidateField starts from a node in a message
 * tree and works out set, position and number itself, while ValidateElmField is told them by the
 * caller; both end in Judge, which collects the findings and turns them into records for the host.
 * SplitField goes through Split, which fills a SplitAnswer. Inside the callbacks, Require and
 * NoAnswer end the work with a status when something cannot be found.
 */
#include "api/tree/field_walk.h"
#include "legacy/back_end/legacy_back_end.h"
#include "legacy/back_end/with_message.h"
#include "legacy/message/fields/composite_value.h"
#include "legacy/message/fields/template_value.h"
#include "legacy/message/fields/tree_value.h"

// Single values: are they legal, and what do they consist of?

namespace Dunex::Engine {

using Legacy::NoAnswer, Legacy::Require;

namespace {

constexpr int kBadSetNumber = -20017, kBadFieldNumber = -20018;
constexpr int kNoValueToSplit = -20201;

// A field is found by its id together with the class name; if there is none, the call ends with
// kNoField.
const Legacy::Model::Field& FieldOf(const Legacy::Catalogue& catalogue, std::string_view id,
                                    std::string_view className) {
    return Require(catalogue.Root().fields.Find(id, className), Status::kNoField);
}

/// Judges the value, and names the set in what is found.
Owned<MSG_ERRORCODE_LIST_T> Judge(const Legacy::OpenMessage& message, const Shared::IndexedSet& set,
                                  const Legacy::JudgedValue& value) {
    std::vector<Finding> found;
    // An empty value that is required gets this one finding and is not judged further. The test
    // stands before the one for unrecognised sets, so it holds for them, too. An empty value that
    // is not required goes on to JudgeTreeValue.
    if (value.value.empty() && Shared::IsRequired(value.occurrence)) {
        found.push_back({.code = ErrorCode::EmptyField,
                         .field_number = value.number,
                         .component_number = value.component});
    } else if (set.setNumber != kUnrecognisedSet) {
        const Legacy::ValueRules rules{message.catalogue, *message.grammar.MessageClass()};
        Legacy::JudgeTreeValue(rules, message.grammar.Index().messageId, value, found);
    }
    // The set is not part of the JudgedValue, so its names are written into all findings here,
    // whichever branch made them.
    for (Finding& finding : found) {
        finding.set_name = set.sfi;
        finding.element_name = set.name;
    }
    return MakeRecords(found);
}

/// The set that a field stands in.
const MtfNode& SetOf(const MtfNode& field) {
    // Climbs until it meets a set. Without one above the field it stops at the topmost node, so
    // the result is never null but need not be a set.
    const MtfNode* node = &field;
    while (node->parent && node->GetKind() != MtfNodeKind::Set) node = node->parent;
    return *node;
}

/// Which field of its set it is, from 1: in a table the rows before it count, too.
int NumberOf(const MtfNode& field) {
    int number = 1;
    MtfFieldIterator each(SetOf(field).GetFirstChild());
    // Nodes are compared by address, not by value. In a table with three columns, the first field
    // of the second row gets number 4.
    for (; !each.AtEnd() && each.current != &field; each.Next()) ++number;
    return number;
}

/// The parts of a value with problems, as the host gets them.
class SplitAnswer {
public:
    void AddPart(std::string_view part) { parts_.Append().text = NewText(part); }
    // Adds to both lists at once, so that a text and its problem stand at the same position.
    void AddProblem(const char* text, int component) {
        messages_.Append().text = NewText(text);
        SPLITFIELD_PROBLEM_T& problem = problems_.Append();
        problem.kind = 1;
        problem.component_number = component;
    }
    // `count` comes from the caller, as it may be smaller than the number of parts added. The
    // lists are given away, so this is the last call on the object.
    Owned<MTFSS_SPLITFIELD_A_T> Take(std::size_t count) {
        Owned<MTFSS_SPLITFIELD_A_T> answer(NewZeroed<MTFSS_SPLITFIELD_A_T>());
        answer->count = static_cast<int>(count);
        answer->parts = parts_.Take();
        answer->messages = messages_.Take();
        answer->problems = problems_.Take();
        return answer;
    }

private:
    ListBuilder<STRING_LIST_T> parts_, messages_;
    ListBuilder<SPLITFIELD_PROBLEM_T> problems_;
};

/// Null for a field that has no parts.
Owned<MTFSS_SPLITFIELD_A_T> Split(const Legacy::ValueRules& rules, const Legacy::Model::Field& field,
                                  std::string_view value) {
    SplitAnswer answer;
    // The template is asked first, so a field that is composite as well is cut by its template.
    // There, all parts count.
    if (field.HasTemplate()) {
        const Legacy::TemplateParts cut = Legacy::CutTemplate(rules, field, value);
        for (const std::string_view part : cut.parts) answer.AddPart(part);
        for (const auto& error : cut.errors)
            answer.AddProblem("Illegal value in template field.", error.element);
        return answer.Take(cut.parts.size());
    }
    if (!field.IsComposite()) return nullptr;
    const std::vector<std::string_view> parts = Legacy::DivideComposite(rules, field, value);
    // Nothing to divide is reported as a status, to tell it from the null answer for a field
    // without parts.
    if (parts.empty()) throw NoAnswer{kNoValueToSplit};
    for (const std::string_view part : parts) answer.AddPart(part);
    // What is too much stands in a part that does not count.
    const std::size_t components = field.format ? field.format->components.size() : 0;
    // With three components and four parts, all four are listed, the count is 3, and one problem
    // is added for component 0, which stands for the value as a whole. A field without a format
    // has 0 components, so any part is too much.
    const bool isTooLong = parts.size() > components;
    if (isTooLong) answer.AddProblem("Composite field too long.", 0);
    return answer.Take(components);
}

}  // namespace

Answer<BackEnd::Errors> LegacyBackEnd::ValidateField(const MsgId* message, const MtfNode* field,
                                                     bool checkEmpty) {
    if (!message || !field) return {Status::kNoDefinition};
    const bool isPart = field->GetKind() == MtfNodeKind::Component && field->parent;
    if (isPart) field = field->parent;  // it counts with the rest of its value
    // Read after the step up to the parent, so that for a component this is the value of the whole
    // field.
    const std::string value = GetMtfNodeValue(field);
    // Answered before a catalogue is opened: an empty value is no error unless the caller asks for
    // that check.
    if (value.empty() && !checkEmpty) return {0};
    return AsFailure(AnswerOf("mtfss_ValidateField", *message, [&](const Legacy::OpenMessage& open) {
        const Shared::DefinitionIndex& index = open.grammar.Index();
        const Shared::IndexedSet* const set = index.FindSet(SetOf(*field).GetProd());
        if (!set || !set->definition) throw NoAnswer{kBadSetNumber};
        // No catalogue says what the lines of an unknown set may hold.
        if (set->setNumber == kUnrecognisedSet) return Owned<MSG_ERRORCODE_LIST_T>();
        const Shared::FieldAlternative& entry =
            Legacy::Require(set->definition->FindField(field->GetApos()), kBadFieldNumber);
        const auto& stored =
            Require(open.catalogue.Root().sets.Find(set->sfi, set->className), kBadSetNumber);
        // GetApos counts from 1 and the list from 0, so position 3 is alternatives[2]. The entry
        // is looked up first, so a position without one has already ended the call.
        return Judge(open, *set,
                     {.field = *stored.alternatives[static_cast<std::size_t>(field->GetApos()) - 1].field,
                      .value = value,
                      .occurrence = entry.occurrence,
                      .leavesGap = Legacy::LeavesGap(*set->definition, entry),
                      .fixedValue = index.ForcedValue(*set, entry, set->position),
                      .number = NumberOf(*field)});
    }));
}

// For a value that stands in no tree: the caller gives the set number, the component and the
// occurrence. Number, gap and fixed value are not set and keep their defaults.
Answer<BackEnd::Errors> LegacyBackEnd::ValidateElmField(const MsgId* message, const FieldId* component,
                                                        int setNumber, int componentNumber, const char* value,
                                                        char occurrence) {
    if (!message || !component) return {Status::kNoDefinition};
    return AsFailure(AnswerOf("mtfss_ValidateElmField", *message, [&](const Legacy::OpenMessage& open) {
        // An unrecognised set is not turned away here as in ValidateField. Judge skips its rules
        // but still reports a required value that is empty.
        const Shared::IndexedSet& set = Require(open.grammar.Index().FindSet(setNumber), kBadSetNumber);
        return Judge(open, set,
                     {.field = FieldOf(open.catalogue, component->fieldKey, component->className),
                      .value = value ? value : "",
                      .occurrence = occurrence,
                      .component = componentNumber});
    }));
}

Answer<Owned<MTFSS_SPLITFIELD_A_T>> LegacyBackEnd::SplitField(const FieldId* field, const char* value) {
    if (!field) return {Status::kNoDefinition};
    return AsFailure(AnswerOf("mtfss_SplitField", field->zoroId, [&](const Legacy::Catalogue& catalogue) {
        // The field is looked up before the class, so if both are missing the host gets kNoField.
        const Legacy::Model::Field& stored = FieldOf(catalogue, field->fieldKey, field->className);
        const Legacy::Model::Class& messageClass =
            Require(catalogue.Root().classes.Find(field->className), Status::kNoClass);
        // A null value is split like an empty one.
        return Split({catalogue, messageClass}, stored, value ? value : "");
    }));
}

}  // namespace Dunex::Engine
