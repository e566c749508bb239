#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <variant>

#include "legacy/rules/acn/operators.h"
#include "legacy/rules/acn/places.h"

namespace Legacy {

/// The numbers are the alternatives of AcnValue::Data.
enum class AcnValueType { Invalid, Integer, Float, Symbol, Boolean };

/// What a text matches is not defined, so a rule that asks for it says nothing of the message.
struct NoValue {};

/// The item of the message that a value was read from.
struct AcnOrigin {
    AcnRefKind kind = AcnRefKind::Unknown;
    AcnPlace place = {};

    bool IsPositioned() const { return place.IsPositioned(); }
};

/// What a part of a condition is worth, and where that comes from: a broken condition is reported at the
/// origin of its value.
///
/// The invalid value is that of something that cannot be determined, such as an absent field. It passes
/// through the operators, as in a logic of three values.
struct AcnValue {
    using Data = std::variant<std::monostate, std::int32_t, double, std::string, bool>;

    AcnValue() = default;
    explicit AcnValue(Data content, AcnOrigin from = {}) : data(std::move(content)), origin(from) {}
    static AcnValue Undetermined(const AcnOrigin& from) { return AcnValue(Data(), from); }

    AcnValueType type() const { return static_cast<AcnValueType>(data.index()); }
    bool IsInvalid() const { return type() == AcnValueType::Invalid; }
    bool Is(bool value) const { return data == Data(value); }
    /// Only of a symbol.
    const std::string& Text() const { return std::get<std::string>(data); }

    Data data;
    AcnOrigin origin;
};

/// What an operator between Equal and Not makes of its operands. Throws AcnRuleError for types that it does
/// not take: a rule converts its values explicitly. Throws NoValue for a text that is to match something.
AcnValue Apply(AcnOperator operation, std::span<const AcnValue> operands);

}  // namespace Legacy
