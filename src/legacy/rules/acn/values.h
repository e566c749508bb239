#pragma once

#include <cstdint>
#include <string>
#include <variant>

#include "legacy/rules/acn/places.h"

namespace Legacy {

/// The numbers are the alternatives of ACNValue::Data.
enum class ACNValueType { Invalid, Integer, Float, Symbol, Boolean };

/// What a text matches is not defined, so a rule that asks for it says nothing of the message.
struct NoValue {};

/// The item of the message that a value was read from.
struct ACNOrigin {
    ACNRefKind kind = ACNRefKind::Unknown;
    ACNPlace place = {};

    bool IsPositioned() const { return place.IsPositioned(); }
};

/// What a part of a condition is worth, and where that comes from: a broken condition is reported at the
/// origin of its value.
///
/// The invalid value is that of something that cannot be determined, such as an absent field. It passes
/// through the operators, as in a logic of three values. Operators throw ACNRuleError for operands of types
/// that they do not take: a rule converts its values explicitly.
class ACNValue {
public:
    using Data = std::variant<std::monostate, std::int32_t, double, std::string, bool>;

    ACNValue() = default;
    explicit ACNValue(Data value, ACNOrigin from = {}) : data(std::move(value)), origin(from) {}
    static ACNValue Undetermined(const ACNOrigin& from) {
        ACNValue value;
        value.origin = from;
        return value;
    }

    ACNValueType type() const { return static_cast<ACNValueType>(data.index()); }
    bool IsInvalid() const { return type() == ACNValueType::Invalid; }
    bool Is(bool value) const { return data == Data(value); }
    /// Only of a symbol.
    const std::string& Text() const { return std::get<std::string>(data); }

    ACNValue Equals(const ACNValue& right) const;
    ACNValue NotEquals(const ACNValue& right) const;
    ACNValue Less(const ACNValue& right) const;
    ACNValue LessEqual(const ACNValue& right) const;
    ACNValue Greater(const ACNValue& right) const;
    ACNValue GreaterEqual(const ACNValue& right) const;

    ACNValue Plus(const ACNValue& right) const;
    ACNValue Minus(const ACNValue& right) const;
    ACNValue Multiply(const ACNValue& right) const;
    ACNValue Divide(const ACNValue& right) const;
    ACNValue Remainder(const ACNValue& right) const;
    ACNValue Uminus() const;

    ACNValue Matches() const;  ///< throws NoValue for a text
    /// The number of characters.
    ACNValue Size() const;
    ACNValue Concat(const ACNValue& right) const;
    /// `length` characters from the one with the number `start`, the first being 1.
    ACNValue Extract(const ACNValue& start, const ACNValue& length) const;
    ACNValue Convert(ACNValueType target) const;

    ACNValue And(const ACNValue& right) const;
    ACNValue Or(const ACNValue& right) const;
    ACNValue Xor(const ACNValue& right) const;
    ACNValue Not() const;

    Data data;
    ACNOrigin origin;
};

}  // namespace Legacy
