#include "zireru4/store/definition/regular_expression.h"

#include <optional>
#include <stdexcept>
#include <unordered_map>
#include <utility>
#include <vector>

#include "runtime/characters.h"
#include "runtime/regex.h"
#include "runtime/report.h"
#include "runtime/text_codec.h"
#include "zireru4/store/definition/character_runs.h"

namespace Zireru4 {
namespace {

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

}  // namespace

/// What a pattern means. Nearly all patterns and values are ASCII, where a character is a byte: runs of
/// characters are enough for most of them, others need a regular expression. Beyond ASCII there is another
/// one, which reads whole characters.
class RegularExpression::Expression {
public:
    /// Throws boost::regex_error when the pattern is faulty.
    explicit Expression(const std::string& pattern) : pattern_(pattern), runs_(CharacterRuns::Read(pattern)) {
        if (runs_) return;
        if (IsAscii(pattern)) {
            narrow_.assign(pattern);
        } else {
            MakeWide();
        }
    }

    /// Boost gives up where a pattern leaves too many ways. In most values it finds one soon when it tries
    /// the longest repetitions first, in others with the shortest ones. In a long text with a wrong character
    /// only these end in time.
    bool Matches(std::string_view value) const {
        constexpr std::size_t kLongText = 1000;
        try {
            if (value.size() < kLongText) return Matches(value, boost::regex_constants::match_default);
        } catch (const std::runtime_error&) {
            // It has given up.
        }
        return Matches(value, boost::regex_constants::match_any);
    }

private:
    bool Matches(std::string_view value, boost::regex_constants::match_flag_type order) const {
        if (runs_ && runs_->Match(value)) return true;
        const bool areBytesEnough = (runs_ || !narrow_.empty()) && IsAscii(value);
        if (!areBytesEnough) return MatchesWide(value, order);
        // Without a place for the groups that it finds, Boost takes new memory for every match.
        static auto& groups = *new boost::cmatch;
        return !runs_ &&
               boost::regex_match(value.data(), value.data() + value.size(), groups, narrow_, order);
    }

    void MakeWide() const { wide_ = boost::make_u32regex(icu::UnicodeString::fromUTF8(pattern_)); }

    bool MatchesWide(std::string_view value, boost::regex_constants::match_flag_type order) const {
        if (wide_.empty()) MakeWide();
        // Not as a whole: to Boost the characters of a UnicodeString are its halves, and an emoji has two.
        const auto text = icu::UnicodeString::fromUTF8(value);
        std::vector<UChar32> characters(static_cast<std::size_t>(text.length()));
        UErrorCode error = U_ZERO_ERROR;
        const int count = text.toUTF32(characters.data(), text.length(), error);
        return boost::u32regex_match(characters.data(), characters.data() + count, wide_, order);
    }

    std::string pattern_;
    std::optional<CharacterRuns> runs_;  ///< for ASCII values
    Regex narrow_;                       ///< for ASCII values of an ASCII pattern, unless runs are enough
    mutable boost::u32regex wide_;       ///< for all others; made when the first one comes
};

RegularExpression::RegularExpression(std::string_view pattern) : pattern_(pattern) {
    const auto tryToMake = [&](const std::string& text) {
        try {
            expression_ = std::make_unique<const Expression>(text);
        } catch (const std::runtime_error&) {
            // It stays null.
        }
        return expression_ != nullptr;
    };
    const std::optional<std::string_view> characters = FreeTextCharacters(pattern);
    isFreeText_ = characters && tryToMake("[" + std::string(*characters) + "\\n\\t:/]*");
    if (!isFreeText_) tryToMake(pattern_);
}

RegularExpression::~RegularExpression() = default;

/// Like the rest of the engine the known ones serve one thread at a time.
const RegularExpression& RegularExpression::Of(std::string_view pattern) {
    static auto& known = *new std::unordered_map<std::string_view, std::unique_ptr<RegularExpression>>;
    const auto found = known.find(pattern);
    if (found != known.end()) return *found->second;
    auto expression = std::make_unique<RegularExpression>(pattern);
    const std::string_view key = expression->pattern_;
    return *known.emplace(key, std::move(expression)).first->second;
}

/// A match that fails is none, and is reported.
bool RegularExpression::Matches(std::string_view value) const {
    if (!expression_) {
        ReportError(Here(), "Invalid regular expression: " + pattern_ + ", All characters allowed");
        return true;
    }
    if (isFreeText_ && (IsInvalidFreeText(value) || value.ends_with(':'))) return false;
    constexpr std::size_t kShownOfValue = 200;  // the reason behind it has to fit into a line of the log
    const auto report = [&](const std::string& reason) {
        ReportError(Here(), "Unable to match regular expression: '" + pattern_ + "' with input string: '" +
                                std::string(CutUtf8(value, kShownOfValue)) + "'." + reason);
        return false;
    };
    try {
        return expression_->Matches(value);
    } catch (const std::runtime_error& failure) {
        return report(std::string(" Reason: '") + failure.what() + "'.");
    } catch (...) {
        return report("");
    }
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
