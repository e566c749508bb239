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
// Four questions lead to the verdict:
//
// 1. Each occurrence of which item is judged?
//    What the last step stands in, here each INDIA. Subscripts may change that: see StatementItem in path.h.
//
// 2. Does a condition hold for such an element?
//    It is answered for each occurrence of what its own last step stands in, here each BRAVO, or of what the
//    first segment stands in that it names (ConditionItem). The answers that count are those in the closest
//    item around both, here in the same segment 2: all must hold.
//    An answer is true, false or undecided. A comparison is undecided where a field is missing or has no
//    data. Undecided answers do not count beside others. Where there is no BRAVO at all, "[3]F2 !@" holds,
//    and any other condition is undecided.
//
// 3. What do several conditions say together?
//    "&" takes the worst of their answers and "/" the best, where undecided lies between false and true.
//    They are joined for each element that is judged. Only those about the same thing elsewhere, such as two
//    fields of BRAVO, are first joined there, for each BRAVO: that is one condition then.
//    The rule asks for something where the result is true. Where it is not, "MP" prohibits.
//
// 4. Which occurrence is compared with which?
//    Each with each, within the closest item around both. Subscripts may pair them: see comparison.h. Several
//    values of a statement are joined like conditions, without those whose set the message lacks.
//
// What breaks the rule is reported as the innermost elements that are at fault.

namespace Legacy {

/// Judges a message by one rule and appends a finding for each place that breaks it.
///
/// False when the rule cannot be judged. What is wrong with it is logged, and nothing is appended. Throws
/// TakesTooLong.
bool EvaluateSnRule(const SnRule& rule, const SnMessage& message, WorkLimit& work,
                    std::vector<Finding>& found);

}  // namespace Legacy
