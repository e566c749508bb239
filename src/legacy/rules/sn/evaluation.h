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
// 1. Each occurrence of which item is judged?
//    What the last step of the statement stands in, here each INDIA.
//
// 2. What does a condition say of such an element?
//    It is answered for each occurrence of what its own last step stands in, here each BRAVO. Those count
//    that stand with the INDIA in the closest item around both, here in the same segment 2: all must hold.
//
//    An answer is true, false or undecided. A comparison is undecided where a field is missing or has no
//    data. Undecided answers do not count beside others. Where there is no BRAVO at all, "[3]F2 !@" is true,
//    and any other condition is undecided.
//
//    Two kinds are answered further out: a condition that names segments, for what the first of them stands
//    in, and a comparison with another item, for the closest item around both. There each must fit each; when
//    both may occur several times, a subscript has to say which is meant.
//
// 3. What do several conditions say together?
//    "&" takes the worst of their answers and "/" the best, where undecided lies between false and true. They
//    are joined for each element that is judged. Only those about the same thing elsewhere, such as two
//    fields of BRAVO, are first joined there, for each BRAVO: that is one condition then. So are several
//    values.
//
// 4. What is demanded?
//    Where the conditions are true: "M" that the operand occurs in the element, "P" that it does not, and a
//    comparison that each value fits. "MP" prohibits where they are not true. A field without data does not
//    occur. Several values are joined as in 3, without those whose set the message lacks.
//
// 5. What do subscripts change?
//
//     [6],3  [6],L          the third, the last one in what it stands in
//     [6],N  [6],0          one that fits is enough; none may fit
//     [6],AF1 = [8],AF1     those of equal rank are compared: the first with the first, and so on
//     [6]F1,A = [8]F1,A     the same, set by set, and then the fields in two such sets
//     [6],AF1 = [6],PF1     each with the one before it
//     [6]F1 = [8],AF1       one that fits all of the left operand is enough
//     [6]F1 = [6],T         with the number of the occurrence, in place of a value
//
//    In 1 and 2 the first step with a subscript takes the place of the last one: "(6),AF1 M" judges what the
//    set stands in. In a statement ",T" and ",P" judge each occurrence of their own step.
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
