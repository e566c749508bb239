#include "zireru4/store/definition/regular_expression.h"

#include <algorithm>
#include <bitset>
#include <charconv>
#include <limits>
#include <locale>
#include <optional>
#include <stdexcept>
#include <unordered_map>
#include <utility>

#include "runtime/regex.h"
#include "runtime/text_codec.h"

namespace Zireru4 {
namespace {

boost::regex Compile(std::string_view pattern) {
    boost::regex expression;
    expression.imbue(std::locale::classic());  // the host may have set another one
    expression.assign(pattern.begin(), pattern.end());
    return expression;
}

bool MatchesWhole(std::string_view value, const boost::regex& expression) {
    // Without a place for the groups that it finds, Boost takes new memory for every match.
    static auto& groups = *new boost::cmatch;
    return boost::regex_match(value.data(), value.data() + value.size(), groups, expression,
                              boost::regex_constants::match_any);
}

struct Count {
    std::size_t minimum, maximum;
};

std::optional<std::size_t> ReadNumber(std::string_view text) {
    std::size_t number = 0;
    const char* const end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, number);
    return error == std::errc() && rest == end ? std::optional(number) : std::nullopt;
}

/// How often something occurs: "{1,12}", "{3}", "{2,}", "*", "+", "?", or "" for once.
std::optional<Count> ReadCount(std::string_view text) {
    constexpr std::size_t kUnbounded = std::numeric_limits<std::size_t>::max();
    if (text.empty()) return Count{1, 1};
    if (text == "?") return Count{0, 1};
    if (text == "*") return Count{0, kUnbounded};
    if (text == "+") return Count{1, kUnbounded};
    if (text.front() != '{' || text.back() != '}') return std::nullopt;

    text = text.substr(1, text.size() - 2);
    const std::size_t comma = text.find(',');
    const auto minimum = ReadNumber(text.substr(0, comma));
    const auto maximum = comma == text.npos         ? minimum
                         : comma == text.size() - 1 ? kUnbounded
                                                    : ReadNumber(text.substr(comma + 1));
    if (!minimum || !maximum || *minimum > *maximum) return std::nullopt;
    return Count{*minimum, *maximum};
}

/// A single bracket expression with a count, such as [A-Z0-9 ]{1,12}. Most patterns of fields are of this
/// form, and a table answers many times faster than Boost.
class CharacterRun {
public:
    /// None for a pattern of another form.
    static std::optional<CharacterRun> Read(std::string_view pattern) {
        const std::string_view brackets = BracketsAtBeginning(pattern);
        if (!brackets.starts_with('[')) return std::nullopt;
        // To Boost a further '[' opens the name of a class, and \c swallows the character behind it.
        if (brackets.find('[', 1) != brackets.npos || brackets.find("\\c") != brackets.npos) return {};
        const std::optional<Count> count = ReadCount(pattern.substr(brackets.size()));
        if (!count) return std::nullopt;
        return CharacterRun(Compile(brackets), *count);
    }

    bool Matches(std::string_view value) const {
        return value.size() >= count_.minimum && value.size() <= count_.maximum &&
               std::all_of(value.begin(), value.end(),
                           [this](char c) { return characters_[static_cast<unsigned char>(c)]; });
    }

private:
    CharacterRun(const boost::regex& brackets, Count count) : count_(count) {
        for (std::size_t code = 0; code < characters_.size(); ++code) {
            const char character = static_cast<char>(code);
            characters_[code] = MatchesWhole({&character, 1}, brackets);
        }
    }

    std::bitset<256> characters_;
    Count count_;
};

class Expression {
public:
    /// Throws boost::regex_error when the pattern is faulty.
    explicit Expression(const std::string& pattern) : run_(CharacterRun::Read(pattern)) {
        if (!run_) expression_ = Compile(pattern);
    }

    bool Matches(std::string_view value) const {
        return run_ ? run_->Matches(value) : MatchesWhole(value, expression_);
    }

private:
    std::optional<CharacterRun> run_;
    boost::regex expression_;  ///< unless it is a run
};

/// Expressions by the text that they are made from. They live as long as the process; like the rest of the
/// engine they serve one thread at a time.
class ExpressionCache {
public:
    /// The text becomes a pattern between `before` and `after`.
    ExpressionCache(std::string before, std::string after)
        : before_(std::move(before)), after_(std::move(after)) {}

    const Expression& Get(std::string_view text) {
        const auto known = expressions_.find(text);
        if (known != expressions_.end()) return known->second;
        std::string key(text);
        Expression expression(before_ + key + after_);
        return expressions_.emplace(std::move(key), std::move(expression)).first->second;
    }

private:
    struct Hash {
        using is_transparent = void;
        std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };

    std::string before_, after_;
    std::unordered_map<std::string, Expression, Hash, std::equal_to<>> expressions_;
};

/// The characters X of a pattern of exactly the form (://)?([X\n\t:]+(/|://)?)*[X\n\t], which standards use
/// for free text. Boost gives up on it as soon as there is one wrong character in a few lines of text.
std::optional<std::string_view> FreeTextCharacters(std::string_view pattern) {
    constexpr std::string_view kBegin = "(://)?([", kMiddle = "\\n\\t:]+(/|://)?)*[", kEnd = "\\n\\t]";
    constexpr std::size_t kFixed = kBegin.size() + kMiddle.size() + kEnd.size();
    if (!pattern.starts_with(kBegin) || pattern.size() < kFixed) return std::nullopt;

    const std::size_t length = (pattern.size() - kFixed) / 2;
    const std::string_view characters = pattern.substr(kBegin.size(), length);
    std::string_view rest = pattern.substr(kBegin.size() + length);
    for (const std::string_view piece : {kMiddle, characters, kEnd}) {
        if (!rest.starts_with(piece)) return std::nullopt;
        rest.remove_prefix(piece.size());
    }
    return rest.empty() ? std::optional(characters) : std::nullopt;
}

/// None when the pattern has another form, or X is no list of characters.
const Expression* FindFreeTextExpression(std::string_view pattern) {
    static auto& expressions = *new ExpressionCache("[", "\\n\\t:/]*");
    const std::optional<std::string_view> characters = FreeTextCharacters(pattern);
    if (!characters) return nullptr;
    try {
        return &expressions.Get(*characters);
    } catch (const std::runtime_error&) {
        return nullptr;
    }
}

/// A match that fails is none, and is reported.
bool MatchOrReport(const Expression& expression, std::string_view value, std::string_view pattern,
                   ErrorHandler::IErrorHandler& errors) {
    const auto report = [&](const std::string& reason) {
        errors.Error(Here(), "Unable to match regular expression: '" + std::string(pattern) +
                                 "' with input string: '" + std::string(CutUtf8(value, 1000)) + "'." +
                                 reason);
    };
    try {
        return expression.Matches(value);
    } catch (const std::runtime_error& failure) {
        report(std::string(" Reason: '") + failure.what() + "'.");
    } catch (...) {
        report("");
    }
    return false;
}

bool MatchPattern(std::string_view value, std::string_view pattern, ErrorHandler::IErrorHandler& errors) {
    static auto& expressions = *new ExpressionCache("", "");
    const Expression* expression = nullptr;
    try {
        expression = &expressions.Get(pattern);
    } catch (const std::runtime_error&) {
        errors.Error(Here(),
                     "Invalid regular expression: " + std::string(pattern) + ", All characters allowed");
        return true;
    }
    return MatchOrReport(*expression, value, pattern, errors);
}

}  // namespace

bool MtfRegularExpression::Match(std::string_view value, std::string_view pattern,
                                 ErrorHandler::IErrorHandler& errors) {
    if (const Expression* freeText = FindFreeTextExpression(pattern)) {
        return !IsInvalidFreeText(value) && !value.ends_with(':') &&
               MatchOrReport(*freeText, value, pattern, errors);
    }
    return MatchPattern(value, pattern, errors);
}

bool MtfRegularExpression::MatchCharacter(char character, std::string_view pattern,
                                          ErrorHandler::IErrorHandler& errors) {
    return MatchPattern({&character, 1}, pattern, errors);
}

bool IsInvalidFreeText(std::string_view value) {
    if (value.starts_with('/') || value.ends_with('/')) return true;
    for (std::size_t i = value.find("//"); i != value.npos; i = value.find("//", i + 1)) {
        if (value[i - 1] != ':') return true;
    }
    return false;
}

std::string_view BracketsAtBeginning(std::string_view pattern) {
    if (!pattern.starts_with('[') && !pattern.starts_with('{')) return {};
    const char closing = pattern.front() == '[' ? ']' : '}';
    for (std::size_t i = 1; i < pattern.size(); ++i) {
        if (pattern[i] == closing) return pattern.substr(0, i + 1);
        if (pattern[i] == '\\') ++i;
    }
    return {};
}

}  // namespace Zireru4
