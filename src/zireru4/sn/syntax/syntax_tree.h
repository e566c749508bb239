#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "zireru4/sn/syntax/comparators.h"

// A relational rule of a message standard as a tree. [4]F2R([1]F3EQ/RED/), "field 2 of set 4 is required if
// field 3 of set 1 is RED", becomes
//
//     Rule
//     ├─ statement  Occurrence, Required       path: set 4, field 2
//     └─ condition  Comparison, Equals         path: set 1, field 3      right operand: /RED/

namespace Zireru4::SN {

/// Which occurrences of a segment, set or field group are meant.
struct Subscript {
    enum SubscriptType : std::uint32_t {
        Numbered = 1,        ///< ,3
        Last = 2,            ///< ,L
        Some = 4,            ///< ,N
        Previous = 8,        ///< ,P
        This = 16,           ///< only beside Corresponding
        Every = 32,          ///< ,Z
        Corresponding = 64,  ///< any other letter: the same occurrence wherever the rule names the letter
        NoOccurrence = 128,  ///< ,0
    };

    /// With the type that the letter stands for.
    explicit Subscript(char name);
    Subscript(char name, std::uint32_t types) : letter(name), type(types) {}
    explicit Subscript(std::uint32_t occurrence) : number(occurrence), type(Numbered) {}

    char letter = 0;           ///< 0 when Numbered
    std::uint32_t number = 0;  ///< the first occurrence is 1; 0 unless Numbered
    std::uint32_t type;        ///< one bit; two for ",P,A" and ",T,A": Corresponding with Previous or This
    bool isWritten = true;     ///< false when the rule leaves it out, and means it all the same
};

struct Field {
    std::uint32_t number = 0;
    bool significant = false;  ///< FS2: only fields that have a value count
};

struct Set {
    /// The number of [^], and of sets that a standard does not number.
    static constexpr std::uint32_t kUnnumbered = 0xFFFFFFFF;

    std::uint32_t number = 0;
    std::optional<Subscript> subscript = {};
    std::optional<Subscript> fieldGroupSubscript = {};  ///< there when a field group of the set is meant
    std::optional<Field> field = {};
};

/// One or several segments of a message, named by the numbers of their first sets.
struct Segment {
    std::uint32_t first = 0;  ///< of a range, [3..5S]
    std::uint32_t last = 0;
    std::vector<std::uint32_t> numbers = {};  ///< of a list, [3,5S]; empty for a range
    Subscript subscript = Subscript('Z');
};

/// A place in a message.
struct Path {
    std::vector<Segment> segments = {};  ///< the outermost first
    std::optional<Set> set = {};         ///< none when the place is a segment
};

/// What a place is compared with: another place, a value, or a field format, told apart in this order.
struct RightOperand {
    std::optional<Path> path = {};
    std::string value = {};  ///< as written: texts with slashes and "*"
    std::uint32_t ffirn = 0;
    std::uint32_t fudn = 0;
};

enum class ReqPro {
    Required,    ///< in a condition: the place occurs
    Prohibited,  ///< in a condition: it does not occur
    RequiredIf,  ///< required when the condition holds, else prohibited
    None,        ///< the expression is no Occurrence
};

struct Expression {
    enum class Kind { Occurrence, Assignment, Comparison, And, Or, Parentheses };

    Kind kind = Kind::Occurrence;

    // Of the first three, which say something about a place.
    Path path = {};
    ReqPro reqPro = ReqPro::None;
    std::string value = {};  ///< that is assigned, with its slashes
    Comparator comparator = Comparator::Equals;
    std::vector<RightOperand> rightOperands = {};  ///< of a comparison, at least one

    std::vector<Expression> parts = {};  ///< of the others: two, or what stands in the parentheses
};

struct Rule {
    Expression statement;
    std::optional<Expression> condition;  ///< none when the statement always holds
};

}  // namespace Zireru4::SN
