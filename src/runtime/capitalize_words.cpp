#include "runtime/capitalize_words.h"

#include "runtime/ascii.h"

namespace {

/// Beyond ASCII it is part of a letter, which stays as it is.
bool IsLetterPart(char c) {
    return static_cast<unsigned char>(c) > 127 || Ascii::IsLetter(c);
}

}  // namespace

std::string CapitalizeWords(std::string_view text, bool capitalize, bool everyWord) {
    std::string result(text);
    if (!capitalize) return result;

    bool atStart = true;
    for (char& c : result) {
        c = atStart ? Ascii::ToUpper(c) : Ascii::ToLower(c);
        atStart = !IsLetterPart(c) && everyWord;
    }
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
