#pragma once

#include <span>
#include <utility>
#include <vector>

#include "legacy/rules/sn/message.h"
#include "legacy/rules/sn/rule.h"
#include "runtime/work_limit.h"

// Occurrences of what rules name. Every list is in message order, and may be empty: then there is nothing to
// decide.

namespace Legacy {

enum class SnLevel { Message, Segment, Set, Field, FieldGroup };

/// Whether the condition of a rule, or one part of it, holds at some place.
enum class SnState { Violated, Holds, Undecided };

/// Whether the statement of a rule holds at some place. Only `Broken` is reported.
enum class SnVerdict { Broken, Satisfied, Undecided };

/// An occurrence of something in the message, with what a rule says of it. Trees are values.
///
/// A new instance is undecided and broken: what is built below a broken place is what the error then names.
struct SN_INSTANCE_T {
    SnLevel kind = SnLevel::Message;
    int number = 0;      ///< as rules write it. A segment has that of its first set, a repetition of fields 1
    int occurrence = 0;  ///< from 1, in the list that it was made for
    int firstSet = 0, lastSet = 0;      ///< places in the message
    int firstField = 0, lastField = 0;  ///< places in the set; 0 and 0 for a repetition that stands for none
    SnState state = SnState::Undecided;
    SnVerdict verdict = SnVerdict::Broken;
    std::vector<SN_INSTANCE_T> children = {};

    /// Without what stands below.
    SN_INSTANCE_T Alone() const {
        return {kind, number, occurrence, firstSet, lastSet, firstField, lastField, state, verdict};
    }
};
using SnInstances = std::vector<SN_INSTANCE_T>;

/// Takes an instance out of its list, to judge it alone.
inline SnInstances TakeOut(SN_INSTANCE_T& instance) {
    SnInstances alone;
    alone.push_back(std::move(instance));
    return alone;
}

/// What instances are occurrences of.
struct SnItem {
    SnLevel level = SnLevel::Message;
    int number = 0;
    int set = 0;  ///< of fields and field groups

    friend bool operator==(const SnItem&, const SnItem&) = default;
};

/// A rule at work on a message.
struct SnEvaluation {
    const Shared::DefinitionIndex& index;
    const SN_MESSAGE_T& message;
    WorkLimit& work;
};

/// The rule cannot be judged. What is wrong with it is logged.
struct SnFailure {
    int status = -1;
};

SnItem ItemOf(const SN_INSTANCE_T& instance, const SnEvaluation& rule);
/// What encloses the occurrences of an item: at last the message, which encloses itself.
SnItem EnclosingItem(const SnItem& item, const SnEvaluation& rule);
/// The message, or the segment, in which a set or segment stands.
SnItem sn_get_scope(SnLevel level, int number, const SnEvaluation& rule);

/// All occurrences of an item in an instance; a repetition of fields is looked for under number 1.
SnInstances get_all_instances(const SN_INSTANCE_T& domain, SnLevel level, int number, SnEvaluation& rule);
/// All occurrences of an item in the message.
SnInstances AllInstances(const SnItem& item, SnEvaluation& rule);

/// Where a condition on an operand is judged: what encloses the outermost thing that it names.
SnInstances sn_get_domain_instances(const SN_OPERAND_T& operand, SnEvaluation& rule);
/// Where a statement on an operand is judged. The first subscript decides: T and P mean each occurrence.
SnInstances sn_get_operand_instances(const SN_OPERAND_T& operand, SnEvaluation& rule);
/// The same for T and P, else nothing.
SnInstances sn_get_subscripted_instances(const SN_OPERAND_T& operand, SnEvaluation& rule);

/// Null for anything but a field.
const SN_FIELD_T* FieldOf(const SN_INSTANCE_T& instance, const SnEvaluation& rule);

/// Whether the fields of a set repeat from some position on, and this one is among them.
bool sn_in_field_group(int set, int field, const SnEvaluation& rule);
bool sn_is_columnar(int set, const SnEvaluation& rule);

}  // namespace Legacy
