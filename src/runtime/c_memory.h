#pragma once

#include <cstdlib>
#include <new>
#include <string_view>

// Memory of plain records and their texts: free releases it. An allocation that fails throws std::bad_alloc.

/// A record with all members zero.
template <class Record> Record* NewZeroed() {
    void* memory = std::calloc(1, sizeof(Record));
    if (!memory) throw std::bad_alloc();
    return static_cast<Record*>(memory);
}

inline char* NewText(std::string_view text) {
    char* copy = static_cast<char*>(std::malloc(text.size() + 1));
    if (!copy) throw std::bad_alloc();
    text.copy(copy, text.size());
    copy[text.size()] = '\0';
    return copy;
}

/// Null for an empty text.
inline char* NewTextOrNull(std::string_view text) {
    return text.empty() ? nullptr : NewText(text);
}

/// The text of a member, which may be null.
inline std::string_view TextOf(const char* member) {
    return member ? std::string_view(member) : std::string_view();
}
