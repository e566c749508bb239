#pragma once

#include <string_view>

#include "legacy/rules/acn/values.h"

namespace Legacy {

struct AcnToken {
    enum class Kind {
        End,
        Error,      ///< a character that begins no other token, or a wrong reference or label
        Separator,  ///< ";"
        Literal,
        Reference,     ///< "#US4"
        Label,         ///< two capitals or more, or "^"
        Abbreviation,  ///< one capital
        FieldGroup,
        PresenceTest,  ///< "is present"; its operator is that of ACNOccurrence, as for the next one
        ValueTest,     ///< "is defined"
        Repetitions,
        Is,
        TypeTest,    ///< "is integer"
        Conversion,  ///< "to integer"
        Convert,
        Extract,
        SizeOf,
        Matches,  ///< with the pattern
        When,
        If,
        Then,
        Else,
        Select,
        From,
        Case,
        CaseNodata,
        CaseAbsent,
        As,
        Others,
        EndOfSelect,
        For,
        IndexedBy,
        With,
        ValueOf,
        Named,
        Logical,
        Not,
        Comparison,
        Concatenation,
        Sum,
        Product,
        Colon,
        Open,
        Close,
        Comma,
        Dot,
        OpenSubscript,
        CloseSubscript,
    };

    Kind kind = Kind::Error;
    int code = 0;                ///< operator, quantifier or type; of a reference the number
    std::string_view text = {};  ///< of a label, an abbreviation or a pattern
    ACNValue::Data value = {};   ///< of a literal
    ACNRefKind item = ACNRefKind::Unknown;
    ACNValueType type = ACNValueType::Invalid;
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
