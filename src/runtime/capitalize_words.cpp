#include "runtime/capitalize_words.h"

#include "runtime/ascii.h"

namespace {

/// Beyond ASCII it is part of a letter, which stays as it is.
bool IsLetterPart(char c) {
    return static_cast<unsigned char>(c) > 127 || Ascii::IsLetter(c);
}

}  // namespace

std::string SentenceCase(std::string_view text) {
    std::string result = Ascii::ToLower(text);
    if (!result.empty()) result.front() = Ascii::ToUpper(result.front());
    return result;
}

std::string SplitWords(std::string_view name) {
    std::string words(name.substr(0, 1));
    for (const char c : name.substr(words.size())) {
        if (Ascii::IsUpper(c)) words += ' ';
        words += c;
    }
    return words;
}

std::string TitleCase(std::string_view text) {
    std::string result(text);
    for (std::size_t i = 1; i < result.size(); ++i) {
        if (IsLetterPart(result[i - 1])) result[i] = Ascii::ToLower(result[i]);
    }
    return result;
}
