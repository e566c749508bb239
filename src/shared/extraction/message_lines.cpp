#include "shared/extraction/message_lines.h"

#include <algorithm>
#include <string>

#include "runtime/ascii.h"
#include "runtime/text_codec.h"

namespace Shared {
namespace {

constexpr std::string_view kNamingSet = "MSGID";

/// "N/A" and "24/12" have none.
bool LooksLikeName(std::string_view name) {
    constexpr std::size_t kShortest = 2, kLongest = 20;
    return name.size() >= kShortest && name.size() <= kLongest && std::ranges::any_of(name, Ascii::IsUpper) &&
           std::ranges::all_of(name, [](char c) { return Ascii::IsUpper(c) || Ascii::IsDigit(c); });
}

/// Of an address that has been cut behind "https://".
bool EndsWithScheme(std::string_view text) {
    constexpr std::size_t kLongest = 6;
    const std::string end = Ascii::ToUpper(text.substr(text.size() - std::min(text.size(), kLongest)));
    return end.ends_with("HTTP:") || end.ends_with("HTTPS:") || end.ends_with("FTP:");
}

}  // namespace

MessageLines::MessageLines(std::string_view text, const SetMarkers& markers, SetNames isKnown)
    : text_(text), markers_(markers), isKnown_(std::move(isKnown)) {
    const std::string endOfSentence = std::string(markers.endOfSet) + '.';
    bool isBelowEmpty = false;
    for (std::size_t begin = 0, end; begin < text.size(); begin = end + 1) {
        end = std::min(text.find('\n', begin), text.size());
        std::string_view line = text.substr(begin, end - begin);
        if (begin == 0) line = WithoutByteOrderMark(line);
        line = Ascii::Trim(line);
        // The full stop behind a message belongs to the text around it.
        if (!markers.endOfSet.empty() && line.ends_with(endOfSentence)) line.remove_suffix(1);
        if (!line.empty()) lines_.push_back({line, begin, isBelowEmpty});
        isBelowEmpty = line.empty();
    }
    // Where most lines have one above them, as some programs write mails, empty lines say nothing.
    const auto count = static_cast<std::size_t>(std::ranges::count(lines_, true, &Line::isBelowEmpty));
    if (count > lines_.size() / 2) {
        for (Line& line : lines_) line.isBelowEmpty = false;
    }
}

std::optional<std::size_t> MessageLines::FindName() const {
    const std::string joined = std::string(markers_.endOfSet).append(kNamingSet) + markers_.field;
    for (std::size_t line = 0; line < lines_.size(); ++line) {
        const std::string_view name = NameIn(lines_[line].text);
        if (name == kNamingSet && FieldsBehind(name, line).starts_with(markers_.field)) return line;
        if (!markers_.endOfSet.empty() && lines_[line].text.find(joined) != text_.npos) return line;
    }
    return std::nullopt;
}

std::optional<std::size_t> MessageLines::FindKnownSet() const {
    for (std::size_t line = 0; line < lines_.size(); ++line) {
        if (BeginAt(line) == Begin::KnownSet) return line;
    }
    return std::nullopt;
}

std::optional<std::size_t> MessageLines::FindSetEnd() const {
    for (std::size_t line = 0; line < lines_.size(); ++line) {
        if (EndsSet(line)) return line;
    }
    return std::nullopt;
}

std::size_t MessageLines::FirstOfSets(std::size_t line) const {
    std::optional<std::size_t> set = line;
    if (BeginAt(line) == Begin::None) set = FindSetAround(line, true).value_or(line);
    while (set) {
        line = *set;
        set = line > 0 ? FindSetAround(line - 1, EndsSet(line - 1)) : std::nullopt;
    }
    return line;
}

/// The first line that may begin the set to which this line belongs. Without an end a set is a known one, and
/// has no empty lines.
std::optional<std::size_t> MessageLines::FindSetAround(std::size_t line, bool hasEnd) const {
    std::optional<std::size_t> known, likeSet;
    for (bool isBelowEmpty = false;; --line) {
        if (BeginAt(line) == Begin::KnownSet && (hasEnd || !isBelowEmpty)) known = line;
        if (IsLikeSet(line) && hasEnd && !isBelowEmpty) likeSet = line;
        isBelowEmpty |= lines_[line].isBelowEmpty;
        if (line == 0 || EndsSet(line - 1)) return known ? known : likeSet;
    }
}

std::size_t MessageLines::EndOfMessage(std::size_t line) const {
    std::optional<std::size_t> end;  // of the set that may begin with the line
    std::size_t lastBeforeEmpty = lines_.size() - 1;
    for (std::size_t at = lines_.size(); at-- > line;) {
        if (EndsSet(at)) end = at;
        if (BeginAt(at) == Begin::KnownSet || (end && *end <= lastBeforeEmpty && IsLikeSet(at))) break;
        if (at > line && lines_[at].isBelowEmpty) lastBeforeEmpty = at - 1;
    }
    const std::string_view last = lines_[end.value_or(lastBeforeEmpty)].text;
    return static_cast<std::size_t>(last.data() + last.size() - text_.data());
}

// ---- What is this line?

MessageLines::Begin MessageLines::BeginAt(std::size_t line) const {
    const std::string_view text = lines_[line].text, name = NameIn(text), fields = FieldsBehind(name, line);
    if (name.empty()) return Begin::None;
    const std::string_view endOfSet = markers_.endOfSet;
    const bool isWithoutFields = endOfSet.empty() ? fields.empty() : fields.starts_with(endOfSet);
    const bool isSet = isWithoutFields || fields.starts_with(markers_.field);
    if (isSet && (name == kNamingSet || isKnown_(name))) return Begin::KnownSet;
    const bool hasBlank = text.substr(name.size()).starts_with(' ');
    return BeginsField(fields) && !hasBlank && LooksLikeName(name) ? Begin::LikeSet : Begin::None;
}

/// Many signatures have a marker in them. So it has an end in its line, or stands where a set must begin.
bool MessageLines::IsLikeSet(std::size_t line) const {
    if (BeginAt(line) != Begin::LikeSet) return false;
    return lines_[line].text.find(markers_.endOfSet) != text_.npos || (line > 0 && EndsSet(line - 1));
}

bool MessageLines::EndsSet(std::size_t line) const {
    const std::string_view text = lines_[line].text, endOfSet = markers_.endOfSet;
    const bool isLast = line + 1 == lines_.size();
    if (endOfSet.empty()) return isLast || !BeginsField(FieldsIn(lines_[line + 1].text));
    if (!text.ends_with(endOfSet))  // it may have been cut
        return line > 0 && text == endOfSet.substr(1) && lines_[line - 1].text.ends_with(endOfSet.front());
    const bool mayBeAddress = EndsWithScheme(text.substr(0, text.size() - endOfSet.size()));
    return !mayBeAddress || isLast || lines_[line + 1].isBelowEmpty || BeginAt(line + 1) != Begin::None;
}

/// Up to a marker.
std::string_view MessageLines::NameIn(std::string_view line) const {
    const std::size_t end = markers_.endOfSet.empty() ? line.npos : line.find(markers_.endOfSet);
    return Ascii::TrimRight(line.substr(0, std::min(end, line.find(markers_.field))));
}

/// They may begin on the next line.
std::string_view MessageLines::FieldsBehind(std::string_view name, std::size_t line) const {
    const std::string_view text = lines_[line].text;
    if (name.size() < text.size()) return Ascii::TrimLeft(text.substr(name.size()));
    const std::string_view next = line + 1 < lines_.size() ? FieldsIn(lines_[line + 1].text) : "";
    return next.starts_with(markers_.field) ? next : "";
}

/// With a single marker.
bool MessageLines::BeginsField(std::string_view text) const {
    return text.starts_with(markers_.field) && !text.substr(1).starts_with(markers_.field);
}

/// Without the mark in front of further lines.
std::string_view MessageLines::FieldsIn(std::string_view line) const {
    return line.substr(line.starts_with(markers_.continuation) ? markers_.continuation.size() : 0);
}

}  // namespace Shared
