#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace Zireru4 {

/// A pattern of a field format, with which values are compared.
class RegularExpression {
public:
    /// Made once in a process, and kept as long as it lives.
    static const RegularExpression& Of(std::string_view pattern);

    bool IsFaulty() const { return !expression_; }

    /// The whole value matches. A faulty pattern is reported and accepts everything.
    bool Matches(std::string_view value) const;

    static bool Match(std::string_view value, std::string_view pattern) { return Of(pattern).Matches(value); }

    explicit RegularExpression(std::string_view pattern);
    ~RegularExpression();

private:
    class Expression;

    std::string pattern_;
    std::unique_ptr<const Expression> expression_;  ///< null when it is faulty
    bool isFreeText_ = false;
};

/// True for a text that would end its field or its set: with a "/" at one of its ends, or with "//" other
/// than in "://".
bool IsInvalidFreeText(std::string_view value);

/// The bracket or brace expression with which the pattern begins; empty when there is none, or it does not
/// close.
std::string_view BracketsAtBeginning(std::string_view pattern);

}  // namespace Zireru4
