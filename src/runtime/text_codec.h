#pragma once

#include <string>
#include <string_view>

// Texts in other encodings, and escapes of URIs. Failures are std::runtime_error.

/// A text from a time when files were not yet UTF-8: one that is none is windows-1252.
std::string DecodeText(std::string text);

/// A copy, in which U+FFFD stands for whatever is not UTF-8.
std::string ValidUtf8(std::string_view text);

/// The text behind the mark that some editors put in front of UTF-8.
std::string_view WithoutByteOrderMark(std::string_view text);

/// The text with a blank in place of each no-break space (U+00A0), which browsers and mail programs put
/// there. It lies in `copy` when it has any; all other texts are returned as they are.
std::string_view WithPlainBlanks(std::string_view text, std::string& copy);

std::string UriUnescape(std::string_view text);
std::string UriEscape(std::string_view text);

/// The longest beginning of the text that has at most `length` bytes and does not cut a character.
std::string_view CutUtf8(std::string_view text, std::size_t length);

/// Fills a record's text of fixed width: cut at the start of a character, always ended by NUL.
template <std::size_t width> void CopyText(char (&member)[width], std::string_view text) {
    const std::string_view fitting = CutUtf8(text, width - 1);
    fitting.copy(member, fitting.size());
    member[fitting.size()] = '\0';
}
