#pragma once

#include "legacy/rules/sn/instances.h"

namespace Legacy {

/// What an operand names below a place: the occurrences of the next thing on its path, below each of them
/// those of the one after that, down to the last. Subscripts for the last or a certain occurrence choose
/// among them.
SnInstances sn_build_subtree(const SN_OPERAND_T& operand, const SN_INSTANCE_T& place, SnEvaluation& rule);

}  // namespace Legacy
