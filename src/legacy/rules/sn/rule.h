#pragma once

#include <optional>
#include <string>
#include <vector>

/// SN rules: what must hold between the sets and fields of a legacy message.
///
///     (5)F2 M ([4]@)          field 2 of set 5 is mandatory if set 4 occurs
///     (3S)(4)F1,T = "AB"      each field 1 of set 4, in the segment that begins with set 3, reads AB
///
/// A rule never changes once it is read: it is judged again and again.
namespace Legacy {

/// Which occurrence of an item is meant: what stands behind the item, after a comma.
enum class SnSubscriptKind {
    Last,      ///< ",L"
    Previous,  ///< ",P"
    Some,      ///< ",N"
    This,      ///< ",T"
    Number,    ///< ",3"
    A,  ///< a letter: the first item with it picks an occurrence, later ones mean the corresponding one
    B,
    C,
    Zero,  ///< ",0": no occurrence
    None,  ///< nothing is written
};

struct SnSubscript {
    SnSubscriptKind kind = SnSubscriptKind::None;
    int value = 0;  ///< of ",3"

    explicit operator bool() const { return kind != SnSubscriptKind::None; }
    bool IsLetter() const { return kind >= SnSubscriptKind::A && kind <= SnSubscriptKind::C; }
    friend bool operator==(const SnSubscript&, const SnSubscript&) = default;
};

enum class SnComparison {
    Assigned,  ///< "A"
    Equal,
    Unequal,
    Greater,
    Less,
    CountEqual,  ///< "@=" and the next three compare how often the left operand occurs
    CountUnequal,
    CountGreater,
    CountLess,
    Shorter,  ///< "?<"
    None,
};

inline bool ComparesCounts(SnComparison comparison) {
    return comparison >= SnComparison::CountEqual && comparison <= SnComparison::CountLess;
}

/// What stands between an operand or condition and the next one of its list. "&" goes before "/".
enum class SnConnector { And, Or, None };

/// A step of the path to a set: "(3S)".
struct SnSegmentStep {
    int set = 0;               ///< the first set of the segment
    bool alternative = false;  ///< "I" in place of "S": only occurrences that begin with this very set
    SnSubscript subscript = {};

    friend bool operator==(const SnSegmentStep&, const SnSegmentStep&) = default;
};

enum class SnOperandKind {
    Number,
    Literal,    ///< "AB"
    Wildcards,  ///< "AB"*
    FieldId,    ///< FF12-3: a field with these two numbers
    Remaining,  ///< R, R+2: the room that is left on the line
    Item,       ///< a segment, set, field group or field of the message
};

struct SnOperand {
    SnOperandKind kind = SnOperandKind::Item;

    std::string text = {};          ///< of numbers and literals, as written with quotes and stars
    double value = 0;               ///< of a number
    int firstId = 0, secondId = 0;  ///< of a field id
    int offset = 0;                 ///< to the remaining room

    // The path to an item, from the outside in. 0 and false: there is no such step.
    std::vector<SnSegmentStep> segments = {};
    int set = 0;
    SnSubscript setSubscript = {};
    bool fieldGroup = false;
    SnSubscript groupSubscript = {};
    int field = 0;
    SnSubscript fieldSubscript = {};

    friend bool operator==(const SnOperand&, const SnOperand&) = default;
};

struct SnListedOperand {
    SnOperand operand = {};
    SnConnector connector = SnConnector::None;

    friend bool operator==(const SnListedOperand&, const SnListedOperand&) = default;
};
using SnOperands = std::vector<SnListedOperand>;

enum class SnDemand {
    MandatoryOrProhibited,  ///< "QP": mandatory if the condition holds, otherwise prohibited
    Mandatory,
    Prohibited,
    Comparison,
};

struct SnStatement {
    SnOperand operand = {};
    SnDemand demand = SnDemand::Mandatory;
    SnComparison comparison = SnComparison::None;
    /// What the operand is compared with. There is always one: an item without any step if nothing is
    /// compared.
    SnOperands operands = {{}};

    friend bool operator==(const SnStatement&, const SnStatement&) = default;
};

enum class SnTest { Absent, Occurs, Comparison };

/// A condition in its parentheses, or a group of them.
struct SnCondition {
    SnOperand operand = {};
    SnTest test = SnTest::Comparison;
    SnComparison comparison = SnComparison::None;
    SnOperands operands = {};                   ///< of a comparison
    SnConnector connector = SnConnector::None;  ///< to the next condition of the same group
    std::vector<SnCondition> members = {};      ///< of a group; it has nothing else but a connector

    bool IsGroup() const { return !members.empty(); }
    friend bool operator==(const SnCondition&, const SnCondition&) = default;
};

struct SnRule {
    SnStatement statement = {};
    std::optional<SnCondition> condition = {};

    friend bool operator==(const SnRule&, const SnRule&) = default;
};

}  // namespace Legacy
