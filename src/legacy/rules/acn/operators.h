#pragma once

namespace Legacy {

/// What a construct of a condition does with its operands. The table in print.cpp shows how each is written.
enum class AcnOperator {
    Literal,
    Pattern,
    Item,

    Present,
    Absent,
    Defined,
    Nodata,
    Unknown,
    Repetitions,
    IsInteger,
    IsFloat,
    IsSymbol,
    IsAlternative,

    Equal,
    NotEqual,
    Less,
    LessEqual,
    Greater,
    GreaterEqual,
    Plus,
    Minus,
    Multiply,
    Divide,
    Remainder,
    Negative,
    Matches,
    Size,
    Concat,
    Extract,
    ToInteger,
    ToFloat,
    ToSymbol,
    And,
    Or,
    Xor,
    Not,

    When,
    If,
    Select,
    Case,
    CaseNamed,
    CaseNodata,
    CaseAbsent,
    Others,
    ForAll,
    ForSome,
    ForNone,
    WithValue,
    WithItem,
};

}  // namespace Legacy
