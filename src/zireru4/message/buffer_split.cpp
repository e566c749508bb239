#include <algorithm>

#include "runtime/ascii.h"
#include "zireru4/message/processing.h"

namespace Zireru4 {
namespace {

constexpr std::string_view kSetEnd = "//";

/// The length of a line end, perhaps with carriage returns in front; 0 when there is none.
std::size_t LineEndAt(std::string_view text, std::size_t position) {
    const std::size_t feed = text.find_first_not_of('\r', position);
    return feed != text.npos && text[feed] == '\n' ? feed + 1 - position : 0;
}

/// The first "//" that ends a line, blanks or not.
std::size_t FindSetEnd(std::string_view text) {
    std::size_t end = text.find(kSetEnd);
    while (end != text.npos) {
        const std::size_t next = text.find_first_not_of(' ', end + kSetEnd.size());
        if (next == text.npos || LineEndAt(text, next) > 0) break;
        end = text.find(kSetEnd, end + 1);
    }
    return end;
}

std::size_t LineStart(std::string_view text, std::size_t position) {
    return text.substr(0, position).rfind('\n') + 1;
}

/// The line begins with an identifier and a marker. One that begins with the marker goes on with a set.
bool OpensSet(std::string_view text, std::size_t line) {
    constexpr std::size_t kLongestIdentifier = 8;
    std::size_t length = 0;
    std::string_view rest = text.substr(line);
    while (length < rest.size() && length < kLongestIdentifier &&
           (Ascii::IsUpper(rest[length]) || Ascii::IsDigit(rest[length]))) {
        ++length;
    }
    return length > 0 && rest.substr(length).starts_with('/');
}

/// The line that names the message. Where sets were joined and then cut, it may be long before the first end.
std::size_t FindNameLine(std::string_view text) {
    if (text.starts_with("MSGID/")) return 0;
    const std::size_t lineEnd = text.find("\nMSGID/");
    return lineEnd == text.npos ? text.npos : lineEnd + 1;
}

/// The line that opens the set of which `position` is a part; the first line when there is none.
std::size_t FindFirstLine(std::string_view text, std::size_t position) {
    std::size_t line = LineStart(text, position);
    while (line > 0 && !OpensSet(text, line)) line = LineStart(text, line - 1);
    return line;
}

/// Behind the last "//" that blanks, a line end or nothing follow, and behind one of these.
std::size_t FindMessageEnd(std::string_view text) {
    std::size_t setEnd = text.rfind(kSetEnd);
    while (true) {
        const std::size_t end = setEnd + kSetEnd.size();
        if (end == text.size()) return end;
        if (text[end] == ' ' || text[end] == '\t') return end + 1;
        if (const std::size_t lineEnd = LineEndAt(text, end)) return end + lineEnd;
        setEnd = text.rfind(kSetEnd, setEnd - 1);
    }
}

}  // namespace

std::optional<ExtractedParts> ExtractMessage(std::string_view text) {
    text = Ascii::TrimRight(text);
    const std::size_t setEnd = FindSetEnd(text);
    if (setEnd == text.npos) return std::nullopt;

    const std::size_t begin = FindFirstLine(text, std::min(setEnd, FindNameLine(text)));
    const std::size_t end = FindMessageEnd(text);
    return ExtractedParts{text.substr(0, begin), Ascii::TrimRight(text.substr(begin, end - begin)),
                          text.substr(end)};
}

}  // namespace Zireru4
