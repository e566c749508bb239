#pragma once

#include <string_view>

#include "legacy/rules/sn/rule.h"

namespace Legacy {

enum class SnTokenKind {
    End,   ///< of the rule
    Word,  ///< such as "MP", or a single character
    Integer,
    Literal,
    Wildcards,
    Subscript,
    Comparison,
};

/// The letters behind a comma, in the order of SnSubscriptKind; a number has none.
inline constexpr std::string_view kSnSubscriptLetters = "LPNT ABC0";

struct SnToken {
    SnTokenKind kind = SnTokenKind::End;
    std::string_view text = {};
    int value = 0;  ///< of an integer
    SnSubscript subscript = {};
    SnComparison comparison = SnComparison::None;
};

/// Takes the next rule off a text; empty when there is none. A rule is a line, with those below it that begin
/// with a condition or a further value, or with what joins one to others, or that stand below a sign that
/// wants more. What is no rule is taken alike, and never takes a rule with it.
std::string_view TakeSnRule(std::string_view& text);

/// Cuts a rule into tokens; each is as long as possible. Blanks, line ends, and comments from '%' to the end
/// of their line are left out.
class SnScanner {
public:
    explicit SnScanner(std::string_view rule) : rest_(rule) {}

    SnToken Next();

private:
    SnToken Take(SnTokenKind kind, std::size_t length);

    std::string_view rest_;
};

}  // namespace Legacy
