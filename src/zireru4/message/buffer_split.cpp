#include <algorithm>

#include "runtime/ascii.h"
#include "shared/extraction/message_lines.h"
#include "zireru4/message/processing.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {
namespace {

using Definition::Standard;
using Shared::MessageLines;

/// The line begins with an identifier and a marker. One that begins with the marker goes on with a set.
bool OpensSet(std::string_view line) {
    constexpr std::size_t kLongestIdentifier = 8;
    const auto end =
        std::ranges::find_if_not(line, [](char c) { return Ascii::IsUpper(c) || Ascii::IsDigit(c); });
    const auto length = static_cast<std::size_t>(end - line.begin());
    return length > 0 && length <= kLongestIdentifier && end != line.end() && *end == '/';
}

/// The line that names the message, or the one that opens the first set with an end.
std::optional<std::size_t> FindFirstLine(const MessageLines& lines) {
    if (const auto name = lines.FindName()) return lines.FirstOfSets(*name);
    std::optional<std::size_t> line = lines.FindSetEnd();
    while (line && *line > 0 && !OpensSet(lines[*line])) --*line;
    return line;
}

/// Behind the last "//" that white space or nothing follows; 0 when there is none.
std::size_t FindLastEnd(std::string_view text) {
    std::size_t marker = text.rfind(Standard::kSetTerminator);
    while (marker != text.npos) {
        const std::size_t end = marker + Standard::kSetTerminator.size();
        if (end == text.size() || Ascii::IsSpace(text[end])) return end;
        text = text.substr(0, marker + 1);
        marker = text.rfind(Standard::kSetTerminator);
    }
    return 0;
}

/// Without the line end, or the blank, behind a message.
std::string_view BehindBlank(std::string_view text) {
    const std::size_t last = std::min(text.find_first_not_of('\r'), text.size());
    return text.substr(std::min(last + 1, text.size()));
}

}  // namespace

std::optional<ExtractedParts> ExtractMessage(std::string_view text, const IdentifyStandard& identify) {
    text = Ascii::TrimRight(text);
    const Standard* standard = nullptr;
    const MessageLines lines(text, {}, [&](std::string_view name) {
        return standard && standard->Find(Definition::kSetById, name, Definition::Report::No);
    });
    std::optional<std::size_t> first = FindFirstLine(lines);
    if (!first || !lines.FindSetEnd()) return std::nullopt;
    standard = identify(text.substr(lines.BeginOf(*first)));
    if (standard) first = FindFirstLine(lines);  // there may be known sets before it

    const std::size_t begin = lines.BeginOf(*first);
    const std::size_t end = standard ? lines.EndOfMessage(*first) : FindLastEnd(text);
    if (end <= begin) return std::nullopt;
    return ExtractedParts{text.substr(0, begin), text.substr(begin, end - begin),
                          BehindBlank(text.substr(end))};
}

}  // namespace Zireru4
