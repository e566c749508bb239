#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include <gmpxx.h>

namespace Zireru4::SN {

/// A field format as rules write it: FF12-3.
struct FieldFormatRef {
    std::uint32_t ffirn = 0;
    std::uint32_t fudn = 0;

    bool operator==(const FieldFormatRef&) const = default;
};

/// A text of a rule. Between its slashes every character stands for itself.
///
///     /AB/         is AB
///     /AB/*        begins with AB
///     */AB/        ends with AB
///     /AB/*/YZ/    begins with AB, ends with YZ and is long enough for both
class TextPattern {
public:
    explicit TextPattern(std::string_view written);

    bool Matches(std::string_view value) const;

private:
    std::string beginning_;
    std::string end_;
    bool open_;  ///< something may stand between the two
};

/// Reads a number as GMP does: "1 2" is 12, "1E3" is 1000, "+5" is none. Throws std::invalid_argument for
/// what is no number.
mpf_class NumberFromText(const char* text);

/// A number of a rule, read once.
class RuleNumber {
public:
    explicit RuleNumber(std::string written);

    /// Throws for "- 5", which rules may hold: it spoils only the judgement for which it is needed.
    mpf_class Value() const;

private:
    std::string written_;
    std::optional<mpf_class> value_;
};

}  // namespace Zireru4::SN
