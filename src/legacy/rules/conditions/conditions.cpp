#include "legacy/rules/conditions/conditions.h"

#include "legacy/catalogue/files/catalogue.h"
#include "runtime/ascii.h"

// SN rules cannot be judged yet, so no message breaks one.

namespace Legacy {

namespace {

/// The rules of a class, then those of the message. The last one of the class may lack the sign that ends it.
std::string JoinRules(std::string_view ofClass, std::string_view ofMessage, char end) {
    std::string text(ofClass);
    const std::string_view written = end == '\n' ? ofClass : Ascii::TrimRight(ofClass);
    if (!written.empty() && !written.ends_with(end) && !ofMessage.empty()) text += end;
    return text.append(ofMessage);
}

FieldFacts FactsOf(const Model::Catalogue& catalogue, const Shared::FieldAlternative& alternative) {
    const Model::Field* field = catalogue.fields.Find(alternative.fieldId, alternative.className);
    const Model::Class* messageClass = catalogue.classes.Find(alternative.className, {});
    return {.acnType = field ? field->acnType : '\0',
            .noDataMarker = messageClass ? messageClass->noDataMarker : '\0'};
}

}  // namespace

MessageRules::MessageRules(const Catalogue& catalogue, const Model::Message& message) {
    const Model::Catalogue& root = catalogue.Root();
    const Model::Class* messageClass = root.classes.Find(message.className, {});
    const std::string conditions = JoinRules(
        messageClass ? messageClass->acnConditions.View() : std::string_view(), message.acnConditions, ';');
    hasAcn = !Ascii::Trim(conditions).empty();
    if (hasAcn) acn = BuildACNRuleTree(conditions, message.id);
    factsOf = [&root](const Shared::FieldAlternative& field) { return FactsOf(root, field); };
}

SN_MESSAGE_T Build_Sn_Message(const Shared::DefinitionIndex&, const MessageRules&,
                              const Dunex::Engine::MtfNode*) {
    static const std::vector<SN_SET_DEF_T> noRows;
    return SN_MESSAGE_T(noRows);
}

Verdict sn_validate(const Shared::DefinitionIndex&, const MessageRules&, const SN_MESSAGE_T&,
                    std::vector<Finding>&) {
    return {};
}

}  // namespace Legacy
