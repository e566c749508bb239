#include "legacy/message/text/set_lines.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "api/plain/class_type.h"
#include "api/plain/error_codes.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"

namespace Legacy {

namespace {

constexpr std::size_t kLongestIdentifier = 99;
constexpr char kBlanks[] = " \t\v\f\r";
constexpr std::ptrdiff_t kNoText = std::numeric_limits<std::ptrdiff_t>::max();

/// Where a set ends in a line.
struct SetEnd {
    std::size_t marker;                 ///< its end-of-set marker
    std::size_t next;                   ///< the next set, or the end of the line
    ErrorCode error = ErrorCode::None;  ///< what stands behind the marker that should not
    bool isText = false;                ///< that is neither the next set nor about the layout
};

class SetLineReader {
public:
    SetLineReader(const MessageGrammar& message, std::string_view text, const SetLineOptions& options,
                  ParsedMessage& result)
        : message_(message), class_(message.Index().classDefinition), endOfSet_(class_.end_of_set_marker),
          continuation_(class_.set_continuation), lines_(Ascii::TrimBufferEnd(text)), options_(options),
          result_(result) {}

    void Read() {
        while (lines_.Next()) {
            if (isOpen_ && !IsOver())
                ContinueSet();
            else
                BeginSet();
        }
        if (!isOpen_) return;
        if (!endOfSet_.empty()) Note(ErrorCode::SetNotTerminated);
        Close();
    }

private:
    SetLine& Current() const { return result_.sets.back(); }

    void Note(ErrorCode error, bool isAboutLayout = false) {
        SetLine& set = Current();
        if (isAboutLayout && set.error != ErrorCode::None && !set.isAboutLayout) return;
        set.error = error;
        set.errorLine = lines_.Number();
        set.isAboutLayout = isAboutLayout;
    }

    /// Every set counts, whatever is wrong with its lines.
    void Close() {
        Current().ordinal = ++count_;
        isOpen_ = false;
    }

    void Drop(ErrorCode error, bool isAboutLayout = false) {
        Note(error, isAboutLayout);
        Current().set = nullptr;
        isOpen_ = false;
    }

    // ---- The first line of a set

    void BeginSet() {
        if (isOpen_) {
            // The marker at its end is missing.
            if (!endOfSet_.empty() && !IsUnrecognised()) Note(ErrorCode::NoFieldMarker);
            Close();
        }
        const std::string_view line = lines_.Line();
        const std::size_t blanks = line.size() - Ascii::TrimLeft(line).size();
        if (blanks == line.size()) return;
        if (blanks > 0 && result_.sets.empty()) return lines_.Cut(blanks);  // in front of the message

        SetLine& set = result_.sets.emplace_back();
        set.firstLine = set.lastLine = lines_.Number();
        const bool hasMarker = line.front() == class_.field_marker;
        const std::string_view name = NameAt(line.substr(hasMarker));
        set.nameLength = name.size() + hasMarker;
        set.identifier = line.substr(0, set.nameLength);
        if (CountCharacters(name) > kLongestIdentifier) {
            set.identifier = SubCharacters(set.identifier, 0, kLongestIdentifier);
            const bool isField = line.substr(set.nameLength).starts_with(class_.field_marker);
            return Drop(isField ? ErrorCode::UnknownSet : ErrorCode::TextBehindSet);
        }
        if (name.empty()) return Drop(ErrorCode::TextBehindSet, HasOnlyMarkers(line));

        const bool isCut = IsNameAlone(set) && JoinName(set);
        set.set = message_.FindSet(set.identifier);
        if (!set.set) {
            if (!options_.keepUnrecognised) {
                return Drop(hasMarker ? ErrorCode::TextBehindSet : ErrorCode::SetNotInMessage);
            }
            set.set = message_.SetOf(kUnrecognisedSet);
            Note(ErrorCode::UnrecognisedSet);
        }
        if (!set.set->grammar) return Drop(ErrorCode::TextBehindSet);
        if (isCut) Note(ErrorCode::NoFieldMarker, true);
        type_ = set.set->grammar->Definition().type;
        if (endOfSet_.empty() && set.set->specialNumber == kUnrecognisedSet) type_ = 'f';
        if (!set.set->rows.empty()) row_ = set.set->rows.front();
        if (class_.max_lines != 0 && lines_.Number() > class_.max_lines && !hasTooManyLines_) {
            hasTooManyLines_ = true;
            Note(ErrorCode::TooManyLines);
        }
        OpenSet(set);
    }

    void OpenSet(SetLine& set) {
        const std::string_view line = lines_.Line();
        const bool goesOnWithFields = class_.class_type == kOthGold && line.back() == class_.field_marker;
        headerFollows_ = type_ == 'C' && !goesOnWithFields && (IsNameAlone(set) || !endOfSet_.empty());
        isOpen_ = true;
        hasMarkers_ = false;
        begin_ = lines_.Begin();
        const Shared::SetDefinition& definition = set.set->grammar->Definition();
        const bool endsWithText = IsFreeTextSet(type_) && definition.firstRepeated == 0;
        fieldsBeforeText_ = endsWithText ? std::max(1, definition.positionCount) : kNoText;
        set.start = {lines_.Number(), lines_.Column()};
        TakeLine(set.nameLength);
    }

    bool IsNameAlone(const SetLine& set) const {
        return Ascii::TrimRight(lines_.Line()).size() == set.nameLength;
    }

    /// Goes to the next line when the name goes on there.
    bool JoinName(SetLine& set) {
        const std::string_view rest = RestOfName(set.identifier, lines_.Rest());
        if (rest.empty()) return false;
        set.identifier = result_.joined.emplace_back(set.identifier).append(rest);
        set.nameLength = rest.size();
        return lines_.Next();
    }

    // ---- Its other lines

    /// The line does not belong to the set any more.
    bool IsOver() const {
        const std::string_view line = lines_.Line();
        if (endOfSet_.empty()) {
            if (type_ == 'F' || type_ == 'O') return IsLaterSet(FindSetAt(lines_.FromHere()));
            if (Ascii::TrimLeft(line).empty() || IsContinuation(line)) return false;
            const bool joinsLines = options_.joinLines && type_ != 'C';
            return !joinsLines || FindSetAt(lines_.FromHere());
        }
        // Words between two sets are no free text.
        const bool isText = IsUnrecognised() ? hasMarkers_ : IsFreeTextSet(type_);
        return !isText && !IsContinuation(line) && FindSetAt(lines_.FromHere());
    }

    bool IsUnrecognised() const { return Current().set->specialNumber == kUnrecognisedSet; }

    void ContinueSet() {
        const std::string_view line = lines_.Line();
        if (type_ != 'F' && Ascii::TrimLeft(line).empty()) return;
        // Text can begin there without a marker.
        if (fieldsBeforeText_ == 1) fieldsBeforeText_ = 0;
        if (!IsFreeTextSet(type_) && !IsContinuation(line)) {
            const bool hasFields =
                line.front() == class_.field_marker || Current().text.size() > Current().nameLength;
            Note(ErrorCode::NoFieldMarker, hasFields && type_ != 'C');
        }
        headerFollows_ = false;
        TakeLine(0);
    }

    bool IsContinuation(std::string_view line) const {
        if (!line.starts_with(continuation_)) return false;
        return headerFollows_ || StartsWithMarker(line.substr(continuation_.size()));
    }

    // ---- Where a set ends

    /// Adds the line to the set, up to its end if that stands behind `from`.
    void TakeLine(std::size_t from) {
        const std::string_view line = lines_.Line();
        SetLine& set = Current();
        set.text = lines_.From(begin_, line.size());
        set.lastLine = lines_.Number();
        hasMarkers_ |= line.find(class_.field_marker) != line.npos;
        const std::optional<SetEnd> end = endOfSet_.empty() ? std::nullopt : FindEnd(line, from);
        const std::string_view own = line.substr(0, end ? end->next : line.size());
        if (from == 0 && type_ == 'F' && static_cast<int>(CountCharacters(own)) > class_.max_line_length)
            Note(ErrorCode::LineTooLong);
        if (end) {
            set.text = lines_.From(begin_, end->marker);
            if (end->isText) return Drop(ErrorCode::TextBehindSet);
            if (end->error != ErrorCode::None) Note(end->error, true);
            if (end->next < line.size()) lines_.Cut(end->next);
            Close();
        } else if (const std::string_view full = Ascii::TrimRight(line); IsEndCut(full)) {
            set.text = lines_.From(begin_, full.size() - 1);
            while (lines_.Next() && Ascii::TrimLeft(lines_.Line()).empty()) {
            }
            Note(ErrorCode::NoFieldMarker, true);
            Close();
            const std::string_view second = endOfSet_.substr(1);
            const std::size_t next = lines_.Line().find(second) + second.size();
            if (FindSetAt(lines_.Line().substr(next))) lines_.Cut(next);
        }
    }

    std::optional<SetEnd> FindEnd(std::string_view line, std::size_t from) {
        std::optional<SetEnd> noEnd;
        std::size_t counted = from;
        for (std::size_t marker; (marker = line.find(endOfSet_, from)) != line.npos;) {
            PassFields(line.substr(counted, marker - counted));
            counted = marker;
            const std::size_t behind = marker + endOfSet_.size();
            if (behind == line.size()) return SetEnd{marker, behind};
            if (fieldsBeforeText_ <= 0) {
                // Any other end-of-set marker is text.
                if (FindSetAt(lines_.FromHere().substr(behind)))
                    return SetEnd{marker, behind, ErrorCode::TextBehindSet};
                if (Ascii::TrimLeft(line.substr(behind)).empty() && IsSetOrEnd(lines_.Rest()))
                    return SetEnd{marker, line.size(), ErrorCode::BlanksBehindSet};
                from = marker + 1;
                continue;
            }
            const std::size_t next = std::min(line.find_first_not_of(surplus_, behind), line.size());
            if (next == line.size() || FindSetAt(lines_.FromHere().substr(next))) {
                const bool isBlank = next == line.size() && Ascii::TrimLeft(line.substr(behind)).empty();
                // Without a sign for no data, markers too many are those of empty fields.
                const bool isRight = next == line.size() && !class_.no_data_marker && !isBlank;
                return SetEnd{marker, next,
                              isRight   ? ErrorCode::None
                              : isBlank ? ErrorCode::BlanksBehindSet
                                        : ErrorCode::TextBehindSet};
            }
            // What nobody knows becomes a set, too. No value begins with a blank.
            const bool keepsText = options_.keepUnrecognised;
            if (keepsText && (options_.endAtEachMarker || line[behind] == ' '))
                return SetEnd{marker, next, ErrorCode::TextBehindSet};
            // Without a sign for no data, it is two field markers with an empty value between them.
            if (class_.no_data_marker)
                noEnd = SetEnd{marker, keepsText ? next : line.size(), ErrorCode::TextBehindSet, !keepsText};
            from = next - endOfSet_.size() + 1;
        }
        PassFields(line.substr(counted));
        return noEnd;
    }

    void PassFields(std::string_view text) {
        if (0 < fieldsBeforeText_ && fieldsBeforeText_ < kNoText)
            fieldsBeforeText_ -= std::ranges::count(text, class_.field_marker);
    }

    /// The first half of the marker ends the line, and behind the second one a set or nothing follows.
    bool IsEndCut(std::string_view line) const {
        if (endOfSet_.size() < 2 || !line.ends_with(endOfSet_.front())) return false;
        const std::string_view second = endOfSet_.substr(1);
        std::string_view rest = Ascii::TrimLeft(lines_.Rest());
        if (!rest.starts_with(second)) return false;
        rest.remove_prefix(second.size());
        Lines behind(rest);
        return FindSetAt(rest) || !behind.Next() ||
               (Ascii::TrimLeft(behind.Line()).empty() && IsSetOrEnd(behind.Rest()));
    }

    // ---- What stands at a place of the text?

    bool StartsWithMarker(std::string_view text) const {
        if (text.empty()) return false;
        return text.front() == class_.field_marker ||
               (!endOfSet_.empty() && text.front() == endOfSet_.front() && text.starts_with(endOfSet_));
    }

    bool HasOnlyMarkers(std::string_view line) const {
        return line.find_first_not_of(std::string(kBlanks) + class_.field_marker + std::string(endOfSet_)) ==
               line.npos;
    }

    /// Up to a marker, or to the end of the line without blanks there.
    std::string_view NameAt(std::string_view text) const {
        for (std::size_t end = 0; end < text.size(); ++end) {
            if (StartsWithMarker(text.substr(end))) return text.substr(0, end);
            if (text[end] == '\r' || text[end] == '\n') text = text.substr(0, end);
        }
        return Ascii::TrimRight(text);
    }

    /// The set that the message knows under this name. "UNRECOG" is no name in a text.
    const KnownSet* FindSet(std::string_view name) const {
        const KnownSet* const set = name.empty() ? nullptr : message_.FindSet(name);
        return set && set->specialNumber != kUnrecognisedSet ? set : nullptr;
    }

    /// A name that is cut stands alone on its line, and names a set only together with the next line's first
    /// word. Answers that word.
    std::string_view RestOfName(std::string_view name, std::string_view nextLine) const {
        const std::string_view rest = NameAt(nextLine.substr(0, kLongestIdentifier));
        if (rest.empty() || (FindSet(name) && FindSet(rest))) return {};
        return FindSet(std::string(name).append(rest)) ? rest : std::string_view();
    }

    /// The set that begins there: its name, perhaps cut, and behind that a marker, perhaps on the next line.
    const KnownSet* FindSetAt(std::string_view text) const {
        const std::string_view name = NameAt(text.substr(0, kLongestIdentifier));
        const KnownSet* const set = FindSet(name);
        text.remove_prefix(name.size());
        if (name.empty() || StartsWithMarker(text)) return set;
        const std::size_t lineEnd = text.find_first_not_of(kBlanks);
        if (lineEnd == text.npos || text[lineEnd] != '\n') return endOfSet_.empty() ? set : nullptr;
        text.remove_prefix(lineEnd + 1);
        const std::string_view rest = RestOfName(name, text);
        if (!rest.empty()) return FindSet(std::string(name).append(rest));
        if (endOfSet_.empty()) return set;
        text = Ascii::TrimLeft(text);
        if (text.starts_with(continuation_)) text.remove_prefix(continuation_.size());
        return StartsWithMarker(text) ? set : nullptr;
    }

    bool IsSetOrEnd(std::string_view text) const {
        text = Ascii::TrimLeft(text);
        return text.empty() || FindSetAt(text);
    }

    /// Without a marker at its end, free text goes on until a set that may stand behind it.
    bool IsLaterSet(const KnownSet* set) const {
        return set && (set->specialNumber != 0 || set->rows.back() >= message_.FirstRowBehind(row_));
    }

    const MessageGrammar& message_;
    const CLASS_DEFINITION_T& class_;
    const std::string_view endOfSet_, continuation_;
    const std::string surplus_ =
        kBlanks + std::string(1, class_.field_marker);  ///< what is passed behind a set
    Lines lines_;
    const SetLineOptions options_;
    ParsedMessage& result_;

    std::size_t begin_ = 0;  ///< of the current set in the text
    int count_ = 0;
    char type_ = 0;                        ///< of the current set
    int row_ = 0;                          ///< the first one of the last set that has rows
    std::ptrdiff_t fieldsBeforeText_ = 0;  ///< so many markers of the current set come before its free text
    bool isOpen_ = false;
    bool hasMarkers_ = false;     ///< in the lines of the current set
    bool headerFollows_ = false;  ///< the next line is that behind the name of a columnar set
    bool hasTooManyLines_ = false;
};

}  // namespace

void ReadSetLines(const MessageGrammar& message, std::string_view text, const SetLineOptions& options,
                  ParsedMessage& result) {
    SetLineReader(message, text, options, result).Read();
}

}  // namespace Legacy
