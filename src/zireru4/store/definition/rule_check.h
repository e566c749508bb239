#pragma once

#include "zireru4/sn/syntax/syntax_tree.h"
#include "zireru4/store/definition/segment_structure.h"

namespace Zireru4::Definition {

/// Whether the rule asks for a place that no message of this structure has, such as a set of a segment that
/// is named without the segment. What is only a condition may name anything.
bool AsksForTheImpossible(const SN::Rule& rule, const SegmentStructure& message);

/// Whether any part of the rule names such a place, also a condition, which then never holds.
bool NamesTheImpossible(const SN::Rule& rule, const SegmentStructure& message);

}  // namespace Zireru4::Definition
