/*
 * Turns one setting into a line of text and back. WriteLine escapes what would break the line
 * apart, and ReadLine splits at the first '=', trims both sides and only then undoes the escapes,
 * so that a written setting reads back the same. kTypes and kEscapes serve both directions, so a
 * new type word or escape belongs in these tables. A line that does not parse gives no value
 * instead of an exception.
 */
#include "settings_line.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <stdexcept>

#include <dunex/config_plugin.h>

namespace {

constexpr std::string_view kBlanks = " \t\r";  // an editor may have added a CR

constexpr struct {
    const char* word;
    std::int32_t type;
} kTypes[] = {{"number", DUNEX_CONFIG_NUMBER}, {"text", DUNEX_CONFIG_TEXT}, {"node", DUNEX_CONFIG_NODE}};

/// What stands behind a '\' for a character that would end the line, or get lost at its ends.
constexpr struct {
    char character, letter;
} kEscapes[] = {{'\\', '\\'}, {'\n', 'n'}, {'\r', 'r'}, {'\t', 't'}, {' ', 's'}, {'=', 'e'}, {'#', 'h'}};

/// Escapes the characters of `inside` everywhere, those of `atEnds` as first and last character only.
std::string Escape(std::string_view text, std::string_view inside, std::string_view atEnds) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        const bool end = i == 0 || i + 1 == text.size();
        // Every character in `inside` and `atEnds` needs a row in kEscapes, or the loop below
        // would drop it without a trace. With a blank in `atEnds`, " a b" becomes "\sa b": the
        // inner blank stays readable.
        if (inside.find(c) == inside.npos && (!end || atEnds.find(c) == atEnds.npos)) {
            result += c;
            continue;
        }
        for (const auto& escape : kEscapes) {
            if (escape.character == c) result += {'\\', escape.letter};
        }
    }
    return result;
}

std::optional<std::string> Unescape(std::string_view text) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\') {
            result += text[i];
            continue;
        }
        if (++i == text.size()) return std::nullopt;
        const std::size_t before = result.size();
        for (const auto& escape : kEscapes) {
            if (escape.letter == text[i]) result += escape.character;
        }
        // Nothing was added, so the letter is in no row; the whole text is refused instead of
        // guessing.
        if (result.size() == before) return std::nullopt;
    }
    return result;
}

std::string_view Trim(std::string_view text) {
    const std::size_t first = text.find_first_not_of(kBlanks);
    return first == text.npos ? std::string_view()
                              : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

std::optional<Setting> ReadValue(std::int32_t type, std::string_view value) {
    Setting setting{type};
    if (type == DUNEX_CONFIG_NUMBER) {
        const char* const end = value.data() + value.size();
        const auto [stop, error] = std::from_chars(value.data(), end, setting.number);
        // from_chars reports an empty value and one beyond 32 bits as errors, and `stop` short of
        // the end refuses "5x".
        if (error != std::errc() || stop != end) return std::nullopt;
    } else if (type == DUNEX_CONFIG_TEXT) {
        const std::optional<std::string> text = Unescape(value);
        if (!text) return std::nullopt;
        setting.text = *text;
    }
    return setting;
}

}  // namespace

std::string WriteLine(const std::string& path, const Setting& setting) {
    const auto type = std::find_if(std::begin(kTypes), std::end(kTypes),
                                   [&](const auto& candidate) { return candidate.type == setting.type; });
    if (type == std::end(kTypes)) throw std::invalid_argument(path + ": no value has this type");

    // '=' is escaped everywhere in a path because ReadLine cuts at the first one: "a=b" is written
    // as "a\eb". A '#' matters only in front, where it would make the line a comment. In a text
    // value, behind the cut, both may stay.
    std::string line = Escape(path, "\\\n\r=", " \t#") + " = " + type->word;
    if (setting.type == DUNEX_CONFIG_NUMBER) line.append(" ").append(std::to_string(setting.number));
    if (setting.type == DUNEX_CONFIG_TEXT) line.append(" ").append(Escape(setting.text, "\\\n\r", " \t"));
    return line;
}

bool IsRemark(std::string_view line) {
    const std::string_view text = Trim(line);
    return text.empty() || text.front() == '#';
}

std::optional<std::pair<std::string, Setting>> ReadLine(std::string_view line) {
    const std::size_t equals = line.find('=');
    if (equals == line.npos || IsRemark(line)) return std::nullopt;
    // Trimming has to come before Unescape, or blanks that were escaped to be kept would be lost.
    const std::optional<std::string> path = Unescape(Trim(line.substr(0, equals)));
    const std::string_view rest = Trim(line.substr(equals + 1));
    // Without a blank, as in "node", substr takes all of `rest` as the word, and the value is
    // empty.
    const std::string_view word = rest.substr(0, rest.find_first_of(kBlanks));

    for (const auto& type : kTypes) {
        if (!path || type.word != word) continue;
        const std::optional<Setting> setting = ReadValue(type.type, Trim(rest.substr(word.size())));
        if (setting) return std::pair(*path, *setting);
    }
    return std::nullopt;
}
