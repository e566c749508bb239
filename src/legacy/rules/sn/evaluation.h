#pragma once

#include <vector>

#include "api/plain/error_codes.h"
#include "legacy/rules/sn/message.h"
#include "legacy/rules/sn/rule.h"
#include "runtime/work_limit.h"

// How SN rules are judged
// -----------------------
//
// A rule names *items* of the message definition: segments, sets, repetitions of fields, fields. A message
// has *elements*, the occurrences of an item. Each operand is a *path* of steps from the message to an item:
// steps that the rule leaves out are filled in, and each subscript stands on its step. Take
//
//     1 MSGID  { 2 JULI  3 BRAVO*  { 4 INDIA }* }*     a definition: one segment within another
//     (4)F1 M ([3]F2 = "A")                            INDIA needs a field 1 if BRAVO has "A" in field 2
//
//     (4)F1    message → segment 2 → segment 4 → set 4 → field 1
//     [3]F2    message → segment 2 → set 3 → field 2
//
// Three questions lead to the verdict:
//
// 1. Each occurrence of which item is judged?
//    What the last step stands in, here each INDIA. The condition is answered for each BRAVO. Subscripts may
//    change that: see StatementItem and ConditionItem in path.h.
//
// 2. How does the answer get there?
//    The closest item around both, which AroundBoth in path.h finds, is segment 2. In each of its occurrences
//    all answers become one state, and everything inside takes it: when all BRAVOs have "A", the INDIAs
//    beside them are judged. Where there is no BRAVO, nothing is asked. Conditions joined by "&" and "/" meet
//    in the same way: see answers.h.
//
// 3. Which occurrence is compared with which?
//    Each with each, within the closest item around both. Subscripts may pair them: see comparison.h.
//
// What breaks the rule is reported as the innermost elements that are at fault.

namespace Legacy {

/// Judges a message by one rule and appends a finding for each place that breaks it.
///
/// Not 0: the rule could not be judged. What is wrong with it is logged, and nothing is appended. Throws
/// TakesTooLong.
int EvaluateSnRule(const SnRule& rule, const SnMessage& message, WorkLimit& work,
                   std::vector<Finding>& found);

}  // namespace Legacy
