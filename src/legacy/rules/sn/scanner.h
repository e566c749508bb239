#pragma once

#include <string_view>

#include "legacy/rules/sn/rule.h"

namespace Legacy {

enum class SnTokenKind {
    End,   ///< of the text
    Word,  ///< such as "MP", or a single character; a line feed ends a rule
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

/// Cuts a rule text into tokens; each is as long as possible. Blanks and comments are left out, and a
/// comment, from '%' on, takes the line end with it: the next line goes on with the rule.
class SnScanner {
public:
    explicit SnScanner(std::string_view text) : rest_(text), lastLineEnd_(text.rfind('\n')), all_(text) {}

    SnToken Next();

private:
    void SkipBlanks();
    SnToken Take(SnTokenKind kind, std::size_t length);

    std::string_view rest_;
    std::size_t lastLineEnd_;
    std::string_view all_;
};

}  // namespace Legacy
