#pragma once

#include <string>

#include "legacy/catalogue/mission/records.h"

// Mission files may come from a database whose columns have a fixed width. Blanks at the end of a text only
// fill its column up, and a blank in place of a letter is none. Readers take them off all members but those
// that the layout calls WithBlanks: what blanks mean there shows when the whole file is read.

namespace Legacy::Mission {

inline void CutBlanks(std::string& text) {
    text.resize(text.find_last_not_of(' ') + 1);
}
inline void CutBlanks(char& letter) {
    if (letter == ' ') letter = 0;
}
template <class T> void CutBlanks(T&) {}  // numbers and lists have none

/// Takes the blanks that mean nothing off the members that may have others, and hyphens that mean "no".
void CleanFilledMembers(File& file);

}  // namespace Legacy::Mission
