/*
 * Judges a message tree by its ACN conditions and turns each one that is false into a finding. One
 * context, with the index, the tree and the shared work limit, serves all rules in turn. The
 * origin of the false value tells which segment, set and field the finding names.
 */
#include "legacy/rules/acn/context.h"
#include "legacy/rules/acn/reports.h"
#include "legacy/rules/conditions/conditions.h"

#include "api/plain/error_codes.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Legacy {

namespace {

/// A set has the identifier of its row, a segment that of its first set.
std::string_view IdentifierOf(const MtfNode* node, const Shared::DefinitionIndex& index) {
    while (node->GetKind() == MtfNodeKind::Segment && node->GetFirstChild()) node = node->GetFirstChild();
    // A segment without children is looked up by itself; an unknown set gives an empty identifier.
    const Shared::IndexedSet* set = index.FindSet(node->GetProd());
    return set ? set->sfi : std::string_view();
}

Finding FindingAt(const AcnPlace& place, const Shared::DefinitionIndex& index) {
    Finding finding{.code = ErrorCode::BrokenAcnRule};
    // Without a place the finding still tells the code, and later the condition.
    if (!place.IsPositioned()) return finding;
    const bool isSegment = place->kind == AcnRefKind::Segment;
    (isSegment ? finding.segment_name : finding.set_name) = IdentifierOf(place->set, index);
    (isSegment ? finding.segment : finding.set_ordinal) = place->setNumber;
    finding.field_number = place->fieldNumber;
    return finding;
}

void Judge(const AcnRule& rule, AcnContext& context, const AcnRange& range, std::vector<Finding>& found) {
    const Shared::DefinitionIndex& index = context.message.Index();
    const std::optional<AcnValue> value = rule.Judge(context, range);
    // A rule that yields nothing, or an undetermined value, does not count as broken.
    if (!value || value->IsInvalid() || value->Is(true)) return;
    if (value->type() != AcnValueType::Boolean)
        return Report(AcnRuleError(AcnError::kNoBooleanRule), index.messageId, context.ruleNumber);
    Finding& finding = found.emplace_back(FindingAt(value->origin.place, index));
    finding.condition = rule.Text();
}

}  // namespace

int RuleCheck::JudgeConditions(const MtfNode* tree, const AcnRange& range, std::vector<Finding>& found) try {
    AcnContext context(index_, tree, work_);
    for (const AcnRule& rule : rules_.acn) {
        // Counted before judging, so a rule that is left out keeps its number and the later ones
        // keep theirs.
        ++context.ruleNumber;
        try {
            Judge(rule, context, range, found);
        } catch (const TakesTooLong&) {
            LeaveOut(context.ruleNumber);
        }
    }
    return 0;
} catch (const AcnFailure&) {
    // This ends the whole loop, unlike a rule that takes too long; findings made before it stay in
    // the list.
    Log_WriteAt(Here(), "Failed to traverse message tree");
    return -1;
}

}  // namespace Legacy
