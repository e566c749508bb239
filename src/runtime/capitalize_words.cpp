#include "runtime/capitalize_words.h"

#include "runtime/ascii.h"

std::string CapitalizeWords(std::string_view text, bool capitalize, bool everyWord) {
    std::string result(text);
    if (!capitalize) return result;

    bool atStart = true;
    for (char& c : result) {
        const bool beyondAscii =
            static_cast<unsigned char>(c) > 127;  // part of a letter, which stays as it is
        const bool isLetter = beyondAscii || Ascii::IsLetter(c);
        c = atStart ? Ascii::ToUpper(c) : Ascii::ToLower(c);
        atStart = !isLetter && everyWord;
    }
    return result;
}
