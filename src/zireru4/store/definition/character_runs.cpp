#include "zireru4/store/definition/character_runs.h"

#include <charconv>
#include <limits>
#include <numeric>
#include <string>
#include <unordered_map>

#include "runtime/characters.h"
#include "runtime/regex.h"
#include "zireru4/store/definition/regular_expression.h"

namespace Zireru4 {
namespace {

constexpr std::string_view kOperators = "\\.+*?()[]{}|^$";

/// A few bracket expressions serve most patterns. The map lives as long as the process.
const CharacterSet& CharactersOf(std::string_view brackets) {
    static auto& known = *new std::unordered_map<std::string, CharacterSet>;
    const auto found = known.find(std::string(brackets));
    if (found != known.end()) return found->second;

    const Regex expression(std::string(brackets) + '+');
    CharacterSet characters;
    std::string all(128, '\0');
    std::iota(all.begin(), all.end(), '\0');
    for (RegexMatches run(all.begin(), all.end(), expression), end; run != end; ++run) {
        for (std::ptrdiff_t i = 0; i < run->length(); ++i)
            characters.set(static_cast<std::size_t>(run->position() + i));
    }
    return known.emplace(brackets, characters).first->second;
}

/// Takes what stands for one character off the front of a pattern; none when that is something else.
std::optional<CharacterSet> TakeCharacter(std::string_view& pattern) {
    if (pattern.front() == '[') {
        const std::string_view brackets = BracketsAtBeginning(pattern);
        // To Boost a further '[' opens the name of a class, \c swallows the character behind it, and a ']' at
        // the beginning closes nothing.
        const bool isSimple = brackets.size() > 2 && brackets != "[^]" &&
                              brackets.find('[', 1) == brackets.npos && brackets.find("\\c") == brackets.npos;
        if (!isSimple) return std::nullopt;
        pattern.remove_prefix(brackets.size());
        return CharactersOf(brackets);
    }
    const bool isEscaped = pattern.front() == '\\' && pattern.size() > 1;
    const std::string_view character = SubCharacters(pattern, isEscaped ? 1 : 0, 1);
    const bool isOperator = kOperators.find(character) != kOperators.npos;
    if (isEscaped ? !isOperator && character != "-" && character != "/" : isOperator) return std::nullopt;
    pattern.remove_prefix(character.size() + (isEscaped ? 1 : 0));
    CharacterSet characters;
    if (IsAscii(character)) characters.set(static_cast<unsigned char>(character.front()));
    return characters;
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

/// Takes how often something occurs off the front of a pattern: "{1,12}", "{3}", "{2,}", "*", "+", "?", or
/// nothing for once.
std::optional<Count> TakeCount(std::string_view& pattern) {
    constexpr std::size_t kUnbounded = std::numeric_limits<std::size_t>::max();
    const char first = pattern.empty() ? '\0' : pattern.front();
    if (first == '?' || first == '*' || first == '+') {
        pattern.remove_prefix(1);
        return Count{first == '+' ? 1u : 0u, first == '?' ? 1 : kUnbounded};
    }
    if (first != '{') return Count{1, 1};

    const std::size_t end = pattern.find('}');
    if (end == pattern.npos) return std::nullopt;
    const std::string_view text = pattern.substr(1, end - 1);
    pattern.remove_prefix(end + 1);
    const std::size_t comma = text.find(',');
    const auto minimum = ReadNumber(text.substr(0, comma));
    const auto maximum = comma == text.npos         ? minimum
                         : comma == text.size() - 1 ? kUnbounded
                                                    : ReadNumber(text.substr(comma + 1));
    if (!minimum || !maximum || *minimum > *maximum) return std::nullopt;
    return Count{*minimum, *maximum};
}

}  // namespace

std::optional<CharacterRuns> CharacterRuns::Read(std::string_view pattern) {
    CharacterRuns result;
    while (!pattern.empty()) {
        const std::optional<CharacterSet> characters = TakeCharacter(pattern);
        const std::optional<Count> count = characters ? TakeCount(pattern) : std::nullopt;
        if (!count) return std::nullopt;
        result.runs_.push_back({*characters, count->minimum, count->maximum});
    }
    return result.IsUnambiguous() ? std::optional(std::move(result)) : std::nullopt;
}

/// True when no run could leave characters to the next ones that it can take itself.
bool CharacterRuns::IsUnambiguous() const {
    for (auto run = runs_.begin(); run != runs_.end(); ++run) {
        if (run->minimum == run->maximum) continue;
        for (auto next = run + 1; next != runs_.end(); ++next) {
            if ((run->characters & next->characters).any()) return false;
            if (next->minimum > 0) break;
        }
    }
    return true;
}

bool CharacterRuns::Match(std::string_view value) const {
    auto next = value.begin();
    for (const Run& run : runs_) {
        const auto left = static_cast<std::size_t>(value.end() - next);
        const auto end = left > run.maximum ? next + static_cast<std::ptrdiff_t>(run.maximum) : value.end();
        const auto start = next;
        while (next != end && run.characters[static_cast<unsigned char>(*next)]) ++next;
        if (static_cast<std::size_t>(next - start) < run.minimum) return false;
    }
    return next == value.end();
}

}  // namespace Zireru4
