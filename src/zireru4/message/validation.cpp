#include <optional>

#include "api/plain/error_codes.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/validator.h"
#include "zireru4/sn/evaluation/evaluate.h"

namespace Zireru4 {
namespace {

/// True when the message keeps all rules of its format.
bool KeepsRules(const MessageIndex& index, const Dunex::Engine::MtfNode* tree, const SN::TextSettings& text,
                TreeErrors& errors) {
    SN::Message message(index, tree);
    bool keepsAll = true;
    for (const SN::PreparedRule& rule : index.Rules()) {
        const std::optional<SN::Violation> violation = SN::Evaluate(rule, message, text);
        if (!violation) continue;
        if (violation->place.set) errors.EnterSet(violation->place.set);
        errors.AddRuleError(ErrorCode::BrokenRule, violation->place.node, violation->text);
        keepsAll = false;
    }
    return keepsAll;
}

}  // namespace

bool ValidateMessage(const Definition::MessageFormat& format, const Dunex::Engine::MtfNode* tree,
                     ValidationErrors& errors, const PhraseTable& phrases, const ValidationOptions& options,
                     NodeLocations* locations) {
    Validator validator(format, options.reportEmptyRequiredFields);
    validator.SetNodeLocations(locations);
    if (!validator.Validate(tree, errors, options.first, options.last)) return false;

    const bool isWhole = options.last == 0;
    if (!isWhole) return true;
    const MessageIndex& index = MessageIndex::ForOperation(format);
    TreeErrors ruleErrors(errors, tree, locations);
    return KeepsRules(index, tree, {index, phrases, options.longNames, options.upperCaseNames}, ruleErrors);
}

}  // namespace Zireru4
