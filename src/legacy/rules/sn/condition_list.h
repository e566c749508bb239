#pragma once

#include <vector>

#include "legacy/rules/sn/instances.h"

namespace Legacy {

/// What a condition says of the message.
struct SnAnswer {
    SnInstances places = {};
    const SN_CONDITION_T* condition = nullptr;  ///< whose subscripts belong to the places
    bool ofRightOperand = false;                ///< the comparison exchanged its operands
};

/// One answer for the members of a group, each with the connector to the next one. `main` are the places of
/// the rule.
SnAnswer sn_evaluate_condition_list(std::vector<SnAnswer> answers, std::vector<SnConnector> connectors,
                                    const SnInstances& main, SnEvaluation& rule);

}  // namespace Legacy
