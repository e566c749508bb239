#pragma once

#include <string_view>

#include "legacy/rules/sn/instances.h"
#include "legacy/rules/sn/states.h"

// What a condition or statement asks at one place: is something there, how often, and what does it say?

namespace Legacy {

/// A field that holds nothing but the no-data marker is neither present nor absent in some classes of
/// messages.
enum class SnPresence { Absent, Present, OnlyMarker };

/// Whether the last thing that an operand names is at a place. Builds what stands below the place if need be.
SnPresence sn_presence_below(const SN_OPERAND_T& operand, SN_INSTANCE_T& place, SnEvaluation& rule);
int sn_count_present(const SN_OPERAND_T& operand, const SnInstances& list, SnEvaluation& rule);
/// Says at a place and all below it whether the condition "occurs" or "does not occur" holds.
void sn_mark_occurrence(const SN_CONDITION_T& condition, SN_INSTANCE_T& place, SnEvaluation& rule);

bool CompareNumbers(int left, SnComparison comparison, int right);

/// Compares how often an operand occurs below each instance with a number; the result is how often in all.
int sn_compare_count(const SN_OPERAND_T& operand, SnComparison comparison, int number, SnInstances& list,
                     SnEvaluation& rule);
/// With how often another item occurs in the same place. One that does not occur counts as one.
void sn_compare_counts_with_item(const SN_OPERAND_T& left, const SN_OPERAND_T& right, SnComparison comparison,
                                 SnInstances& domains, SnEvaluation& rule);
/// With the number that the occurrence at hand has.
void sn_compare_count_with_this(const SN_OPERAND_T& left, const SN_OPERAND_T& right,
                                const SN_SUBSCRIPT_T& subscript, SnComparison comparison,
                                SnInstances& domains, SnEvaluation& rule);
/// With the numbers that fields hold. Answers how the result is to be merged with others.
SnSubscriptKind sn_compare_count_with_field(const SN_OPERAND_T& left, SnInstances& list,
                                            SnSubscripts subscripts, const SnInstances& fields,
                                            SnComparison comparison, SnSubscriptKind merge,
                                            SnEvaluation& rule);

/// What the value of a field is compared with: an operand of a rule, or another value.
struct SnRightSide {
    explicit SnRightSide(const SN_OPERAND_T& operand);
    explicit SnRightSide(int occurrence) : kind(SnOperandKind::Number), number(occurrence) {}
    explicit SnRightSide(std::string_view value) : kind(SnOperandKind::Literal), isValue(true), text(value) {}

    SnOperandKind kind;
    bool isValue = false;  ///< of another field
    int number = 0;        ///< also of a field id
    int secondId = 0;
    int offset = 0;
    std::string_view text = {};
};

/// Compares the value of a field; undecided when that makes no sense, or there is no data.
SnState sn_compare_value(std::string_view value, SnComparison comparison, const SnRightSide& right,
                         char noDataMarker, std::string_view fieldId);
/// A star stands for any text, and quotes for nothing.
bool sn_wildcard_match(std::string_view value, std::string_view literal);
/// Whether a field, with all before it, fits on a line of the message. The name of the set does not count.
SnState sn_check_remaining(const SN_INSTANCE_T& field, int offset, const SnEvaluation& rule);

}  // namespace Legacy
