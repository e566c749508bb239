#pragma once

#include "zireru4/sn/syntax/syntax_tree.h"
#include "zireru4/store/definition/segment_structure.h"

namespace Zireru4::Definition {

/// Whether the rule asks for a place that no message of this structure has, such as a set of a segment that
/// is named without the segment. What is only a condition may name anything.
bool AsksForTheImpossible(const SN::Rule& rule, const SegmentStructure& message);

}  // namespace Zireru4::Definition
