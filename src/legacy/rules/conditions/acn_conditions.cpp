#include "legacy/rules/acn/context.h"
#include "legacy/rules/acn/reports.h"
#include "legacy/rules/conditions/conditions.h"

#include "api/plain/error_codes.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Legacy {

namespace {

/// What judging has come to. Those below 0 are failures.
enum Level { kFine = 0, kUndetermined = 2, kWrongRule = 3, kBroken = 4, kWrongAndBroken = 5 };

/// The worse of two levels; a wrong rule and a broken one are both remembered.
int ACNMergeStatus(int level, int other) {
    if (other < 0) return other;
    if (level < 0) return level;
    const int worse = std::max(level, other);
    return worse == kBroken && std::min(level, other) == kWrongRule ? kWrongAndBroken : worse;
}

/// A set has the identifier of its row, a segment that of its first set.
std::string_view IdentifierOf(const MtfNode* node, const Shared::DefinitionIndex& index) {
    while (node->GetKind() == MtfNodeKind::Segment && node->GetFirstChild()) node = node->GetFirstChild();
    const Shared::IndexedSet* set = index.FindSet(node->GetProd());
    return set ? set->sfi : std::string_view();
}

Finding FindingAt(const ACNPlace& place, const Shared::DefinitionIndex& index) {
    Finding finding{.code = ErrorCode::BrokenAcnRule};
    if (!place.IsPositioned()) return finding;
    const bool isSegment = place.ElementKind() == ACNRefKind::Segment;
    (isSegment ? finding.segment_name : finding.set_name) = IdentifierOf(place.SetNode(), index);
    (isSegment ? finding.segment : finding.set_ordinal) = place.SetNumber();
    finding.field_number = place.Position();
    return finding;
}

/// Judges by one rule; the result is its level.
int Judge(const ACNRule& rule, ACNContext& context, const ACNRange& range, std::vector<Finding>& found) {
    const Shared::DefinitionIndex& index = context.message.Index();
    std::optional<ACNValue> value;
    const int status = rule.Validate(context, range, value);
    if (status != 0 || !value || value->Is(true)) return status;
    if (value->IsInvalid()) return kUndetermined;
    if (value->type() != ACNValueType::Boolean)
        return ReportMfsError(ACNRuleError(AcnError::NoBooleanRule), index.messageId, context.ruleNumber);
    Finding& finding = found.emplace_back(FindingAt(value->origin.place, index));
    finding.condition = rule.Text();
    return kBroken;
}

}  // namespace

int RuleCheck::JudgeConditions(const MtfNode* tree, const ACNRange& range, std::vector<Finding>& found) {
    int status = rules_.acn.status;
    ACNContext context(index_, tree, rules_.factsOf, work_);
    for (const ACNRule& rule : rules_.acn.rules) {
        ++context.ruleNumber;
        try {
            status = ACNMergeStatus(status, Judge(rule, context, range, found));
        } catch (const TakesTooLong&) {
            LeaveOut(context.ruleNumber);
        }
        if (status < 0) break;
    }
    return status;
}

}  // namespace Legacy
