#include "shared/extraction/message_search.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include <unicode/locid.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/text_codec.h"

namespace Shared {
namespace {

constexpr std::string_view kNamingSet = "MSGID";

icu::UnicodeString Decode(std::string_view text) {
    return icu::UnicodeString::fromUTF8({text.data(), static_cast<std::int32_t>(text.size())});
}

bool BeginsWithLetterOrDigit(std::string_view text) {
    constexpr std::size_t kLongestCharacter = 4;
    return u_isalnum(Decode(text.substr(0, kLongestCharacter)).char32At(0));
}

/// Capitals of any alphabet, without small letters and blanks.
bool LooksLikeName(std::string_view name) {
    constexpr std::size_t kLongest = 40;
    if (name.size() > kLongest || std::ranges::any_of(name, Ascii::IsSpace)) return false;
    const icu::Locale& anywhere = icu::Locale::getRoot();
    const icu::UnicodeString text = Decode(name);
    return text == icu::UnicodeString(text).toUpper(anywhere) &&
           text != icu::UnicodeString(text).toLower(anywhere);
}

/// Of an address that has been cut behind "https://".
bool EndsWithScheme(std::string_view text) {
    constexpr std::size_t kLongest = 6;
    const std::string end = Ascii::ToUpper(text.substr(text.size() - std::min(text.size(), kLongest)));
    return end.ends_with("HTTP:") || end.ends_with("HTTPS:") || end.ends_with("FTP:");
}

/// The lines of a text without the empty ones, and the sets that begin with them.
class Lines {
public:
    Lines(std::string_view text, const SetMarkers& markers, SetNames isKnown);

    std::string_view FromName() const;
    std::string_view Message() const;

private:
    struct Line {
        std::string_view text;  ///< without blanks around it
        const char* begin;      ///< with them
        bool isBelowEmpty;
    };
    struct Set {
        std::size_t first, last;  ///< lines
        bool isKnown;
    };
    enum class Begin { None, LikeSet, KnownSet };

    std::size_t EndOfSetIn(std::string_view line) const;
    void FindName();
    std::size_t FindNameIn(std::string_view line) const;

    std::vector<Set> Sets() const;
    bool BeginsParagraph(std::size_t line) const { return hasParagraphs_ && lines_[line].isBelowEmpty; }
    std::size_t FirstBeside(std::size_t line, std::size_t behindLast) const;
    Begin BeginAt(std::size_t line) const;
    bool IsKnown(std::string_view name) const;
    bool MayBeMistyped(std::size_t line, bool isBehindSet) const;
    bool BeginsWithSetName(std::size_t line) const;
    bool EndsSet(std::size_t line) const;

    std::string_view NameIn(std::string_view line) const;
    std::string_view FieldsBehind(std::string_view name, std::size_t line) const;
    std::string_view FieldsIn(std::string_view line) const;
    bool BeginsField(std::string_view text) const;

    const std::string_view text_;
    const SetMarkers markers_;
    const SetNames isKnown_;
    std::vector<Line> lines_;
    bool hasParagraphs_ = true;        ///< empty lines part them
    std::optional<std::size_t> name_;  ///< the line that begins with MSGID
};

// ---- Lines

Lines::Lines(std::string_view text, const SetMarkers& markers, SetNames isKnown)
    : text_(text), markers_(markers), isKnown_(std::move(isKnown)) {
    std::size_t belowEmpty = 0, belowOthers = 0;
    bool isBelowEmpty = false;
    for (std::size_t begin = 0, end; begin < text.size(); begin = end + 1) {
        end = std::min(text.find('\n', begin), text.size());
        std::string_view line = Ascii::Trim(WithoutByteOrderMark(text.substr(begin, end - begin)));
        const bool isEmpty = line.empty();
        if (!isEmpty) ++(isBelowEmpty ? belowEmpty : belowOthers);
        for (const char* piece = text.data() + begin; !line.empty(); piece = line.data()) {
            const std::size_t length = EndOfSetIn(line);
            lines_.push_back({line.substr(0, length), piece, isBelowEmpty});
            line = Ascii::TrimLeft(line.substr(length));
            // Marks such as "=20" and "<br>", in a mail that was not decoded, say nothing.
            if (!BeginsWithLetterOrDigit(line) && line.find(markers.endOfSet) == line.npos &&
                FindNameIn(line) == line.npos)
                break;
            isBelowEmpty = false;
        }
        isBelowEmpty = isEmpty;
    }
    // Some programs write an empty line behind each line of a mail. These say nothing.
    hasParagraphs_ = belowEmpty <= belowOthers;
    FindName();
}

/// Behind the marker that words of the mail follow, else the end of the line. "ASK ANN // OPS",
/// "SECRET//NOFORN" and joined sets go on.
std::size_t Lines::EndOfSetIn(std::string_view line) const {
    const std::string_view marker = markers_.endOfSet;
    if (marker.empty()) return line.size();
    for (std::size_t at = line.find(marker); at != line.npos; at = line.find(marker, at + 1)) {
        const std::string_view before = line.substr(0, at), behind = line.substr(at + marker.size());
        const bool goesOn = before.ends_with(' ') || behind.starts_with(markers_.field) ||
                            BeginsWithLetterOrDigit(behind) || EndsWithScheme(before);
        if (!goesOn) return at + marker.size();
    }
    return line.size();
}

/// Where no line begins with the set that names the message, the first one gets a line of its own.
void Lines::FindName() {
    for (std::size_t line = 0; line < lines_.size() && !name_; ++line) {
        const std::string_view name = NameIn(lines_[line].text);
        if (name == kNamingSet && FieldsBehind(name, line).starts_with(markers_.field)) name_ = line;
    }
    for (std::size_t line = 0; line < lines_.size() && !name_; ++line) {
        const std::string_view text = lines_[line].text;
        const std::size_t name = FindNameIn(text);
        if (name == text.npos) continue;
        lines_[line].text = Ascii::TrimRight(text.substr(0, name));
        name_ = line + 1;
        lines_.insert(lines_.begin() + static_cast<std::ptrdiff_t>(*name_),
                      {text.substr(name), text.data() + name, false});
    }
}

/// Behind other sets or words. Somebody who quotes a message has put marks in front of all its lines.
std::size_t Lines::FindNameIn(std::string_view line) const {
    if (line.starts_with('>') || line.starts_with('|')) return line.npos;
    std::size_t name = line.find(kNamingSet);
    for (; name != line.npos; name = line.find(kNamingSet, name + 1)) {
        const bool isWord = name == 0 || !Ascii::IsLetter(line[name - 1]);
        const std::string_view behind = Ascii::TrimLeft(line.substr(name + kNamingSet.size()));
        if (isWord && behind.starts_with(markers_.field)) break;
    }
    return name;
}

// ---- The message

std::string_view Lines::FromName() const {
    return name_ ? std::string_view(lines_[*name_].text.begin(), text_.end()) : "";
}

std::string_view Lines::Message() const {
    const std::vector<Set> sets = Sets();
    auto first =
        std::ranges::find_if(sets, [&](const Set& set) { return name_ ? set.last >= *name_ : set.isKnown; });
    if (first == sets.end()) return "";
    while (first != sets.begin() && std::prev(first)->last + 1 == first->first) --first;

    std::size_t last = sets.back().last;
    for (std::size_t line = lines_.size(); !isKnown_ && --line > last;) {
        if (EndsSet(line)) last = line;
    }
    const std::string_view message(lines_[first->first].begin, lines_[last].text.end());
    return message.find(markers_.endOfSet) == message.npos ? "" : message;
}

/// Those before the message, and its own.
std::vector<Lines::Set> Lines::Sets() const {
    std::vector<Set> sets;
    std::optional<Set> open;  // its end is still to come
    const auto endWithParagraph = [&](std::size_t next) {
        if (open && open->isKnown) {
            while (open->last + 1 < next && !BeginsParagraph(open->last + 1)) ++open->last;
            sets.push_back(*open);
        }
        open.reset();
    };
    for (std::size_t line = 0; line < lines_.size(); ++line) {
        if (open && !open->isKnown && BeginsParagraph(line)) open.reset();
        const Begin begin = BeginAt(line);
        const bool isBehindSet = !sets.empty() && sets.back().last + 1 == line;
        if (begin == Begin::KnownSet) {
            endWithParagraph(line);
            open = Set{FirstBeside(line, sets.empty() ? 0 : sets.back().last + 1), line, true};
        } else if (begin == Begin::LikeSet && !open && MayBeMistyped(line, isBehindSet)) {
            open = Set{line, line, false};
        } else if (!open && isBehindSet && line < name_ && lines_[line].begin[-1] != '\n') {
            sets.back().last = line;  // typed behind its end
        } else if (!open && isBehindSet && !lines_[line].isBelowEmpty && BeginsWithSetName(line)) {
            open = Set{line, line, false};
        }
        if (open && EndsSet(line)) {
            open->last = line;
            sets.push_back(*open);
            open.reset();
        }
    }
    endWithParagraph(lines_.size());
    return sets;
}

/// Lines such as "EXER WINTER//", directly above a set, belong to it.
std::size_t Lines::FirstBeside(std::size_t line, std::size_t behindLast) const {
    while (line > behindLast && !lines_[line].isBelowEmpty && BeginsWithSetName(line - 1) &&
           EndsSet(line - 1))
        --line;
    return line;
}

/// Lines such as "KIEL/GERMANY" stand in front of a message, and "N/A" anywhere.
bool Lines::MayBeMistyped(std::size_t line, bool isBehindSet) const {
    const bool hasEnd = !markers_.endOfSet.empty() && lines_[line].text.find(markers_.endOfSet) != text_.npos;
    if (!isBehindSet) return hasEnd && line < name_;
    return hasEnd || CountCharacters(NameIn(lines_[line].text)) > 1;
}

/// Behind which another marker was typed, as in "RMKS: ALL IS WELL//".
bool Lines::BeginsWithSetName(std::size_t line) const {
    const std::string_view text = lines_[line].text;
    const auto isOfWord = [](char c) { return Ascii::IsLetter(c) || Ascii::IsDigit(c); };
    const std::string_view name(text.begin(), std::ranges::find_if_not(text, isOfWord));
    const bool mayBeSignature = markers_.endOfSet.empty() && text.substr(name.size()).starts_with(' ');
    return !mayBeSignature && IsKnown(name);
}

// ---- What is this line?

Lines::Begin Lines::BeginAt(std::size_t line) const {
    const std::string_view text = lines_[line].text, name = NameIn(text), fields = FieldsBehind(name, line);
    const std::string_view endOfSet = markers_.endOfSet;
    const bool isAlone = endOfSet.empty() ? fields.empty() : fields.starts_with(endOfSet);
    if (name.empty() || !(isAlone || fields.starts_with(markers_.field))) return Begin::None;
    if (IsKnown(name)) return Begin::KnownSet;

    const bool hasMarker = BeginsField(fields) && !text.substr(name.size()).starts_with(' ');
    if (!hasMarker || !(LooksLikeName(name) || IsKnown(Ascii::ToUpper(name)))) return Begin::None;
    return isKnown_ || name_ ? Begin::LikeSet : Begin::KnownSet;  // nobody can tell
}

bool Lines::IsKnown(std::string_view name) const {
    return name == kNamingSet || (isKnown_ && isKnown_(name));
}

bool Lines::EndsSet(std::size_t line) const {
    const std::string_view text = lines_[line].text, endOfSet = markers_.endOfSet;
    const bool isLast = line + 1 == lines_.size();
    if (endOfSet.empty()) return isLast || !BeginsField(FieldsIn(lines_[line + 1].text));
    if (!text.ends_with(endOfSet))  // it may have been cut
        return line > 0 && text == endOfSet.substr(1) && lines_[line - 1].text.ends_with(endOfSet.front());
    const bool mayBeAddress = EndsWithScheme(text.substr(0, text.size() - endOfSet.size()));
    return !mayBeAddress || isLast || BeginsParagraph(line + 1) || BeginAt(line + 1) == Begin::KnownSet;
}

/// Up to a marker.
std::string_view Lines::NameIn(std::string_view line) const {
    const std::size_t end = markers_.endOfSet.empty() ? line.npos : line.find(markers_.endOfSet);
    return Ascii::TrimRight(line.substr(0, std::min(end, line.find(markers_.field))));
}

/// They may begin on the next line.
std::string_view Lines::FieldsBehind(std::string_view name, std::size_t line) const {
    const std::string_view text = lines_[line].text;
    if (name.size() < text.size()) return Ascii::TrimLeft(text.substr(name.size()));
    const std::string_view next = line + 1 < lines_.size() ? FieldsIn(lines_[line + 1].text) : "";
    return next.starts_with(markers_.field) ? next : "";
}

/// Without the mark in front of further lines.
std::string_view Lines::FieldsIn(std::string_view line) const {
    return line.substr(line.starts_with(markers_.continuation) ? markers_.continuation.size() : 0);
}

/// With a single marker.
bool Lines::BeginsField(std::string_view text) const {
    return text.starts_with(markers_.field) && !text.substr(1).starts_with(markers_.field);
}

}  // namespace

std::string_view FindNamingSet(std::string_view text, const SetMarkers& markers) {
    return Lines(text, markers, nullptr).FromName();
}

std::string_view FindMessage(std::string_view text, const SetMarkers& markers, const SetNames& isKnown) {
    return Lines(text, markers, isKnown).Message();
}

}  // namespace Shared
