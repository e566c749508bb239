/*
 * Changes the case and word breaks of UTF-8 text by way of ICU's UTF-16 strings; the root locale
 * keeps out rules of single languages, such as the Turkish dotless i.
 */
#include "runtime/capitalize_words.h"

#include <unicode/locid.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include "runtime/characters.h"

namespace {

icu::UnicodeString Characters(std::string_view text) {
    return icu::UnicodeString::fromUTF8(text);
}

std::string Utf8(const icu::UnicodeString& text) {
    std::string result;
    return text.toUTF8String(result);
}

}  // namespace

std::string UpperCase(std::string_view text) {
    return Utf8(Characters(text).toUpper(icu::Locale::getRoot()));
}

std::string SentenceCase(std::string_view text) {
    // Takes a whole character, so a first letter of several bytes is not torn apart.
    const std::string_view first = SubCharacters(text, 0, 1);
    text.remove_prefix(first.size());
    return UpperCase(first) + Utf8(Characters(text).toLower(icu::Locale::getRoot()));
}

std::string SplitWords(std::string_view name) {
    const icu::UnicodeString characters = Characters(name);
    icu::UnicodeString words;
    for (int i = 0; i < characters.length(); ++i) {
        // Each capital starts a word, so MsgID becomes Msg I D.
        if (i > 0 && u_isupper(characters[i])) words += u' ';
        words += characters[i];
    }
    return Utf8(words);
}

std::string TitleCase(std::string_view text) {
    icu::UnicodeString title = Characters(text);
    for (int i = 1; i < title.length(); ++i) {
        if (u_isalpha(title[i - 1])) title.setCharAt(i, static_cast<char16_t>(u_tolower(title[i])));
    }
    return Utf8(title);
}
