#include <exception>
#include <utility>

#include "api/plain/error_codes.h"
#include "runtime/platform/numeric_locale.h"
#include "zireru4/message/mtf_definition.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/validator.h"
#include "zireru4/sn/evaluation/evaluate.h"

namespace Zireru4 {
namespace {

/// Judges a message by every rule of its format. True when it keeps all of them.
class RuleCheck {
public:
    RuleCheck(const MessageIndex& index, const Dunex::Engine::MtfNode* tree,
              const SN::PhraseFormatter& phrases, const ValidationOptions& options)
        : rules_(index.Rules()), definition_(index),
          message_(definition_, tree), text_{definition_, phrases, options.longNames,
                                             options.upperCaseNames} {}

    bool Run(TreeErrors& errors) {
        const NumericLocale decimalPoint;
        bool keepsAll = true;
        for (const SN::PreparedRule& rule : rules_) {
            if (const auto violation = Judge(rule)) {
                errors.AddRuleError(ErrorCode::BrokenRule, violation->node, violation->text);
                keepsAll = false;
            }
        }
        return keepsAll;
    }

private:
    /// A rule that cannot be judged, such as one about the number in a field that holds none, counts as
    /// broken. Nothing can be said about it.
    std::optional<SN::Violation> Judge(const SN::PreparedRule& rule) {
        try {
            return SN::Evaluate(rule, message_, text_);
        } catch (const std::exception&) {
            return SN::Violation{};
        }
    }

    const SN::RuleSet& rules_;
    MtfDefinition definition_;
    SN::Message::Message message_;
    SN::TextSettings text_;
};

}  // namespace

bool ValidateMessage(const Definition::MessageFormat& format, const Dunex::Engine::MtfNode* tree,
                     ValidationErrors& errors, const PhraseTable& phrases, const ValidationOptions& options,
                     NodeLocations* locations) {
    MtfValidator validator(format, options.reportEmptyRequiredFields);
    validator.SetNodeLocations(locations);
    if (!validator.Validate(tree, errors, options.first, options.last)) return false;

    const bool isWhole = options.last == 0;
    if (!isWhole) return true;
    const auto formatter = phrases.empty() ? SN::MakePhraseTable() : SN::PhraseFormatter(false, phrases);
    TreeErrors ruleErrors(errors, tree, locations);
    return RuleCheck(MessageIndex::ForOperation(format), tree, formatter, options).Run(ruleErrors);
}

}  // namespace Zireru4
