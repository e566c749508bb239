/*
 * Checks by chance that printed conditions keep their meaning. Author builds a condition with
 * parentheses around each operation and works out its value alongside. The parser reads that text
 * and prints it with fewer parentheses, and SchoolReader evaluates the result without any help
 * from the parser. If a needed pair was dropped, the two values differ or the reader stops before
 * the end.
 */
#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <span>
#include <string>

#include <gtest/gtest.h>

#include "legacy/rules/acn/parser.h"
#include "runtime/ascii.h"

// Operators read the conditions that a message breaks, and know of "-" and "/" what school has taught them.

namespace Legacy {
namespace {

struct Operator {
    std::string_view word;
    std::function<double(double, double)> apply;
};
using Operators = std::span<const Operator>;

// Comparing for inequality serves as "xor" because truth is 1 or 0 here; 2 and 1 would both be
// true and yet unequal.
const Operator kLogic[] = {
    {"and", std::logical_and()}, {"or", std::logical_or()}, {"xor", std::not_equal_to()}};
const Operator kComparisons[] = {{"=", std::equal_to()}, {"<", std::less()}, {">", std::greater()}};
const Operator kSums[] = {{"+", std::plus()}, {"-", std::minus()}};
const Operator kProducts[] = {{"*", std::multiplies()}, {"/", std::divides()}};

/// Products come before sums, and the left one first. What comes first of "and" and "or" no school teaches.
class SchoolReader {
public:
    explicit SchoolReader(std::string_view text) : rest_(text) {}

    // Each level reads its operands from the next tighter one and joins them from the left: "1 - 2
    // - 3" gives -1, then -4.
    double Read(std::size_t level = 0) {
        static const Operators kLevels[] = {kLogic, kComparisons, kSums, kProducts};
        if (level == std::size(kLevels)) return ReadOperand();
        double value = Read(level + 1);
        Operators allowed = kLevels[level];
        while (const Operator* const next = Take(allowed)) {
            value = next->apply(value, Read(level + 1));
            // From here on the same word alone is accepted. In "1 = 1 and 1 = 2 or 1 = 1" the
            // reader stops at "or", and the check of Rest() fails, since a person could not tell
            // which comes first.
            if (level == 0) allowed = {next, 1};
        }
        return value;
    }
    std::string_view Rest() const { return rest_; }

private:
    double ReadOperand() {
        // Level 1 takes in a whole comparison, so "not 1 = 2" is true, but stops before "and".
        if (Take("not")) return !Read(1);
        if (Take("-")) return -ReadOperand();
        if (Take("(")) {
            const double value = Read();
            // NaN equals nothing, not even itself, so a missing parenthesis fails the comparison
            // of values.
            return Take(")") ? value : std::nan("");
        }
        const double digit = rest_.front() - '0';
        rest_.remove_prefix(1);
        return digit;
    }

    bool Take(std::string_view word) {
        const std::string_view next = Ascii::TrimLeft(rest_);
        const bool isNext = next.starts_with(word);
        // Blanks behind the word go too, because ReadOperand takes the very next character as its
        // digit.
        if (isNext) rest_ = Ascii::TrimLeft(next.substr(word.size()));
        return isNext;
    }
    const Operator* Take(Operators operators) {
        // The predicate itself consumes the word. That works because the search ends at the first
        // match and a failed Take leaves rest_ as it was.
        const auto next = std::ranges::find_if(operators, [&](const auto& each) { return Take(each.word); });
        return next == operators.end() ? nullptr : &*next;
    }

    std::string_view rest_;
};

struct Condition {
    std::string text;
    double value;
};

/// Makes conditions by chance, and leaves out no parentheses.
class Author {
public:
    Condition Reason(int levels) {
        if (levels == 0) return Join(Calculate(1), Choose(kComparisons), Calculate(1));
        const Condition left = Reason(levels - 1);
        if (random_() % 6 == 0) return {"(not " + left.text + ')', left.value == 0 ? 1.0 : 0.0};
        return Join(left, Choose(kLogic), Reason(levels - 1));
    }
    Condition Calculate(int levels) {
        // The digit is either the number itself or picks the operation: 1 negates, other odd
        // digits multiply or divide, even ones add or subtract. A right side of zero forces a sum,
        // so nothing is divided by zero.
        const auto digit = random_() % 10;
        if (levels == 0 || digit == 0) return {std::to_string(digit), static_cast<double>(digit)};
        const Condition left = Calculate(levels - 1), right = Calculate(levels - 1);
        if (digit == 1) return {"(-" + left.text + ')', -left.value};
        return Join(left, Choose(digit % 2 == 0 || right.value == 0 ? Operators(kSums) : kProducts), right);
    }

private:
    const Operator& Choose(Operators operators) { return operators[random_() % operators.size()]; }

    static Condition Join(const Condition& left, const Operator& operation, const Condition& right) {
        return {'(' + left.text + ' ' + std::string(operation.word) + ' ' + right.text + ')',
                operation.apply(left.value, right.value)};
    }

    // The fixed seed lets a failing run be repeated.
    std::mt19937 random_{45};
};

TEST(AcnText, MeansToAReaderWhatTheConditionSays) {
    Author author;
    for (int i = 0; i < 4000; ++i) {
        const Condition condition = i % 2 ? author.Calculate(3) : author.Reason(2);
        const std::string printed = ParseAcnRules(condition.text + ';', "M").at(0).Text();
        SchoolReader reader(printed);
        EXPECT_EQ(reader.Read(), condition.value) << condition.text << " became " << printed;
        EXPECT_EQ(reader.Rest(), ";") << printed;
    }
}

}  // namespace
}  // namespace Legacy
