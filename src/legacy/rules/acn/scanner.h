#pragma once

#include <string_view>

#include "legacy/rules/acn/values.h"

namespace Legacy {

struct AcnToken {
    enum class Kind {
        End,
        Error,       ///< a character that begins no other token, or a wrong reference or label
        Word,        ///< a keyword or sign
        Infix,       ///< "+", and "matches" with its pattern
        Test,        ///< "is present"
        Conversion,  ///< "to integer"
        Literal,
        Reference,  ///< "#US4"
        Label,      ///< two capitals or more, or "^"
        Letter,     ///< one capital
    };

    Kind kind = Kind::Error;
    std::string_view text = {};  ///< of keywords with one blank between their words
    AcnOperator operation = AcnOperator::Literal;
    AcnValue::Data value = {};  ///< of a literal or a pattern
    AcnRefKind item = AcnRefKind::Unknown;
    AcnValueType type = AcnValueType::Invalid;
    int number = 0;
};

/// Cuts a text of conditions into tokens. The longest token wins, and keywords need no blank behind them:
/// "elsewhere" begins with "else".
class AcnScanner {
public:
    explicit AcnScanner(std::string_view text) : rest_(text) {}

    AcnToken Next();

private:
    AcnToken ReadNumber();
    AcnToken ReadText();
    AcnToken ReadReference();
    AcnToken ReadCapitals();
    AcnToken ReadKeyword();
    std::string_view Take(std::size_t length);

    std::string_view rest_;
};

}  // namespace Legacy
