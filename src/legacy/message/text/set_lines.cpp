#include "legacy/message/text/set_lines.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "api/plain/class_type.h"
#include "api/plain/error_codes.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/text_codec.h"

namespace Legacy {

namespace {

constexpr std::size_t kLongestIdentifier = 99;
constexpr char kBlanks[] = " \t\v\f\r";

/// Where a set ends in a line.
struct SetEnd {
    std::size_t marker;       ///< its end-of-set marker
    std::size_t next;         ///< the next set, or the end of the line
    bool isDoubtful = false;  ///< what stands behind the marker may be the rest of the set
    bool hasWords = false;    ///< words that belong to no set stand there
};

class SetLineReader {
public:
    SetLineReader(const MessageGrammar& message, std::string_view text, const SetLineOptions& options,
                  ParsedMessage& result)
        : message_(message), class_(message.Index().classDefinition), endOfSet_(EndOfSetMarkerOf(class_)),
          continuation_(Ascii::Trim(class_.set_continuation)), lines_(Ascii::TrimBufferEnd(text)),
          options_(options), result_(result) {}

    void Read() {
        while (GoToText()) {
            BeginSet(result_.sets.emplace_back());
            if (Current().set) ReadSet(Current());
        }
    }

private:
    SetLine& Current() const { return result_.sets.back(); }

    /// The next line that is not empty, behind the blanks in front of it.
    bool GoToText() {
        do {
            if (!lines_.Next()) return false;
            const bool isWhole = lines_.Column() == 0;
            lines_.PassBlanks();
            if (isWhole) isBelowIndented_ = std::exchange(isIndented_, lines_.Column() > 0);
        } while (lines_.Line().empty());
        return true;
    }

    void Note(ErrorCode error, bool isAboutLayout = false) {
        SetLine& set = Current();
        if (isAboutLayout && set.error != ErrorCode::None && !set.isAboutLayout) return;
        set.error = error;
        set.errorLine = lines_.Number();
        set.isAboutLayout = isAboutLayout;
    }

    void Drop(ErrorCode error, bool isAboutLayout = false) {
        Note(error, isAboutLayout);
        Current().set = nullptr;
    }

    // ---- The name of a set

    void BeginSet(SetLine& set) {
        const std::string_view line = lines_.Line();
        set.firstLine = lines_.Number();
        std::size_t markers = 0;
        while (StartsWithMarker(line.substr(markers))) ++markers;
        const std::string_view name = NameAt(line.substr(markers));
        set.identifier = line.substr(0, markers + name.size());
        lines_.Pass(set.identifier.size());
        if (CountCharacters(name) > kLongestIdentifier) {
            set.identifier = SubCharacters(set.identifier, 0, kLongestIdentifier);
            const bool isField = lines_.Line().starts_with(class_.field_marker);
            return Drop(isField ? ErrorCode::UnknownSet : ErrorCode::TextBehindSet);
        }
        if (name.empty()) return Drop(ErrorCode::TextBehindSet, true);

        const bool isCut = IsRestBlank() && JoinName(set);
        set.identifier = Ascii::TrimRight(set.identifier);
        set.set = message_.FindSet(set.identifier);
        if (!set.set) {
            if (!options_.keepUnrecognised) {
                return Drop(markers > 0 ? ErrorCode::TextBehindSet : ErrorCode::SetNotInMessage);
            }
            set.set = message_.FindSet(kUnrecognisedSetName);
            Note(ErrorCode::UnrecognisedSet);
        }
        if (!set.set->grammar) return Drop(ErrorCode::TextBehindSet);
        if (isCut) Note(ErrorCode::NoFieldMarker, true);
        if (class_.max_lines != 0 && lines_.Number() > class_.max_lines && !hasTooManyLines_) {
            hasTooManyLines_ = true;
            Note(ErrorCode::TooManyLines);
        }
    }

    bool IsRestBlank() const { return Ascii::TrimLeft(lines_.Line()).empty(); }

    /// Goes to the next line when the name goes on there.
    bool JoinName(SetLine& set) {
        const std::string_view rest = RestOfName(set.identifier, lines_.Rest());
        if (rest.empty() || !GoToText()) return false;
        set.identifier = result_.joined.emplace_back(set.identifier).append(rest);
        lines_.Pass(rest.size());
        return true;
    }

    // ---- Its lines

    /// Adds lines to the set, from what follows its name up to its end.
    void ReadSet(SetLine& set) {
        type_ = set.set->grammar->Definition().type;
        if (endOfSet_.empty() && IsUnrecognised()) type_ = 'f';
        if (!set.set->rows.empty()) row_ = set.set->rows.front();
        const bool goesOnWithFields =
            class_.class_type == kOthGold && lines_.Line().ends_with(class_.field_marker);
        headerFollows_ = type_ == 'C' && !goesOnWithFields && (IsRestBlank() || !endOfSet_.empty());
        hasMarkers_ = false;
        const int text = set.set->grammar->FreeTextPosition();
        markersBeforeText_ = text > 0 ? text : -1;
        set.start = lines_.Place();
        begin_ = lines_.Begin();

        bool isOver = TakeLine(set);
        while (!isOver && GoToText()) {
            isOver = BeginsNextSet();
            if (isOver) {
                NoteMissingEnd(set);
                lines_.Cut(0);
            } else {
                NoteMissingMark(set);
                isOver = TakeLine(set);
            }
        }
        if (!isOver) NoteMissingEnd(set);
        // Every set counts, whatever is wrong with its lines.
        if (set.set) set.ordinal = ++count_;
    }

    bool IsFirstLine() const { return lines_.Begin() == begin_; }
    bool IsUnrecognised() const { return Current().set->specialNumber == kUnrecognisedSet; }

    bool BeginsNextSet() const {
        if (endOfSet_.empty() && (type_ == 'F' || type_ == 'O'))
            return IsLaterSet(FindSetAt(lines_.FromHere()));
        // Words between two sets are no free text.
        const bool isText = !endOfSet_.empty() && (IsUnrecognised() ? hasMarkers_ : IsFreeTextSet(type_));
        if (isText || IsMarked(lines_.Line())) return false;
        const bool joinsUnknown = options_.joinsUnknown && !options_.keepUnrecognised && type_ != 'C';
        if (endOfSet_.empty() && !headerFollows_ && !joinsUnknown) return true;
        return FindSetAt(lines_.FromHere()) && !IsValueCutAtBlank();
    }

    /// In front of a blank: then this line begins with that one, and the line above with none. What follows
    /// the blank may look like a set.
    bool IsValueCutAtBlank() const {
        const std::string_view before = Ascii::TrimRight(Current().text);
        const bool hasValue = !before.empty() && before.back() != class_.field_marker;
        return hasValue && type_ != 'C' && lines_.Column() == 1 && !isBelowIndented_;
    }

    /// The marker, or half of it, is missing in the last line that has text.
    void NoteMissingEnd(SetLine& set) {
        if (endOfSet_.empty() || IsUnrecognised()) return;
        Note(ErrorCode::SetNotTerminated);
        set.errorLine = set.lastLine;
        const std::string_view text = Ascii::TrimRight(set.text);
        if (const std::size_t half = HalfMarkerBehind(text)) set.text = text.substr(0, text.size() - half);
    }

    void NoteMissingMark(const SetLine& set) {
        const std::string_view line = lines_.Line();
        if (!IsFreeTextSet(type_) && !IsContinuation(line)) {
            const bool hasFields = line.starts_with(class_.field_marker) || !set.text.empty();
            Note(ErrorCode::NoFieldMarker, type_ == 'C' ? IsRowWithoutMarker(line) : hasFields);
        }
        headerFollows_ = false;
        // Text can begin there without a marker.
        if (markersBeforeText_ == 1) markersBeforeText_ = 0;
    }

    /// Whether the first cell of the line stands below its head. Else the row above may have been cut.
    bool IsRowWithoutMarker(std::string_view line) const {
        if (line.starts_with(continuation_)) line.remove_prefix(continuation_.size());
        const std::vector<std::string_view>& heads = Current().set->grammar->ColumnHeads();
        const std::size_t marker = line.find(class_.field_marker);
        if (heads.empty() || marker == line.npos || line.substr(marker).starts_with(endOfSet_)) return false;
        return CountCharacters(line.substr(0, marker)) == CountCharacters(heads.front());
    }

    bool IsContinuation(std::string_view line) const {
        return IsMarked(line) || (headerFollows_ && line.starts_with(continuation_));
    }

    // ---- Where a set ends

    /// Adds the line to the set. True when that ends there; the next set may begin in the same line.
    bool TakeLine(SetLine& set) {
        const std::string_view line = lines_.Line();
        hasMarkers_ |= line.find(class_.field_marker) != line.npos;
        const std::optional<SetEnd> end = FindEnd(line);
        set.text = lines_.From(begin_, end ? end->marker : line.size());
        set.lastLine = lines_.Number();
        const std::string_view own = Ascii::TrimRight(line.substr(0, end ? end->next : line.size()));
        if (!IsFirstLine() && type_ == 'F' && static_cast<int>(CountCharacters(own)) > class_.max_line_length)
            Note(ErrorCode::LineTooLong);
        if (!end) return PassCutEnd(set);
        if (end->isDoubtful) {
            Drop(ErrorCode::TextBehindSet);
            return true;
        }
        const std::string_view behind = line.substr(end->marker + endOfSet_.size());
        // Without a sign for no data, markers too many are those of empty fields.
        const bool isRight = behind.empty() || (end->next == line.size() && !class_.no_data_marker);
        if (end->hasWords)
            Note(ErrorCode::TextBehindSet);
        else if (!behind.empty() && Ascii::TrimLeft(behind).empty())
            Note(ErrorCode::BlanksBehindSet, true);
        else if (!isRight)
            Note(ErrorCode::TextBehindSet, true);
        if (end->next < line.size()) lines_.Cut(end->next);
        return true;
    }

    /// A "//" ends the set, or is two field markers with an empty value between them. What follows decides,
    /// and where that says nothing, the class.
    std::optional<SetEnd> FindEnd(std::string_view line) {
        std::optional<SetEnd> doubtful;  // counts when nothing better comes
        if (endOfSet_.empty()) return doubtful;
        const std::size_t text = FindFreeText(line), lastCell = FindLastCell(line);
        const std::size_t lineEnd = lines_.Begin() + line.size();
        for (std::size_t from = 0, marker; (marker = line.find(endOfSet_, from)) != line.npos;) {
            const std::size_t behind = marker + endOfSet_.size();
            const bool isInText = marker >= text;
            if (isInText && lineEnd == endOfLineWithoutSets_) break;
            const std::string_view passed = isInText ? std::string_view(kBlanks) : surplus_;
            const std::size_t next = std::min(line.find_first_not_of(passed, behind), line.size());
            if (next == line.size() || FindSetAt(lines_.FromHere().substr(next))) return SetEnd{marker, next};
            if (isInText) {
                from = marker + 1;
                continue;
            }
            from = next - endOfSet_.size() + 1;
            if (marker < lastCell) continue;  // there is an empty cell
            // No value begins with a blank: such words leave the set whole.
            const bool isOver = line.substr(behind, next - behind).find_first_of(kBlanks) != line.npos;
            // What nobody knows becomes a set, too.
            const bool keepsText = options_.keepUnrecognised;
            if (keepsText && (!options_.joinsUnknown || isOver)) return SetEnd{marker, next};
            if (isOver && behind < text && !IsEmptyField(line.substr(next)))
                return SetEnd{.marker = marker, .next = PassWords(line, next), .hasWords = true};
            // Else it is two field markers with an empty value between them, where the set may go on so.
            const bool isEnd = class_.no_data_marker && (IsFirstLine() || type_ == 'C');
            if (isEnd) doubtful = SetEnd{marker, keepsText ? next : line.size(), !keepsText};
        }
        endOfLineWithoutSets_ = lineEnd;
        return doubtful;
    }

    /// Whether the marker in front of these words is an empty field, as a class without a sign for no data
    /// writes it. Then the set ends behind them, or goes on in the next line.
    bool IsEmptyField(std::string_view words) const {
        if (class_.no_data_marker || type_ == 'C' || endOfSet_.front() != class_.field_marker) return false;
        if (words.find(endOfSet_) != words.npos) return true;
        const std::string_view below = Ascii::TrimLeft(lines_.Rest());
        const std::string_view line = below.substr(0, below.find('\n'));
        return IsMarked(line) || (line.find(endOfSet_) != line.npos && !FindSetAt(below));
    }

    /// Up to the next set that stands behind a marker, or to the end of the line.
    std::size_t PassWords(std::string_view line, std::size_t from) const {
        while ((from = line.find(endOfSet_, from)) != line.npos) {
            from = std::min(line.find_first_not_of(surplus_, from + endOfSet_.size()), line.size());
            if (FindSetAt(lines_.FromHere().substr(from))) return from;
        }
        return line.size();
    }

    /// Where the last cell of a row begins, in a table that unknown text does not end.
    std::size_t FindLastCell(std::string_view line) const {
        if (type_ != 'C' || IsFirstLine() || !options_.joinsUnknown) return 0;
        int columns = static_cast<int>(
            std::ranges::count(Current().set->grammar->Definition().columnHeader, class_.field_marker));
        return PassMarkers(line, IsContinuation(line) ? continuation_.size() : 0, columns);
    }

    /// Where free text begins in the line, if it does or has done so before.
    std::size_t FindFreeText(std::string_view line) {
        const std::size_t begin = PassMarkers(line, 0, markersBeforeText_);
        return markersBeforeText_ < 0 ? line.npos : begin;
    }

    /// Behind so many field markers. Those that the line lacks are left of `count`.
    std::size_t PassMarkers(std::string_view line, std::size_t begin, int& count) const {
        for (; count > 0; --count) {
            begin = line.find(class_.field_marker, begin);
            if (begin++ == line.npos) return line.npos;
        }
        return begin;
    }

    /// How much of the end-of-set marker the text ends with, when it lacks the rest.
    std::size_t HalfMarkerBehind(std::string_view text) const {
        std::size_t half = endOfSet_.empty() ? 0 : endOfSet_.size() - 1;
        while (half > 0 && !text.ends_with(endOfSet_.substr(0, half))) --half;
        return half;
    }

    /// The first half of the marker may end the line. Behind the second one, a set or nothing follows.
    bool PassCutEnd(SetLine& set) {
        const std::string_view line = Ascii::TrimRight(lines_.Line());
        const std::size_t half = HalfMarkerBehind(line);
        if (half == 0) return false;
        const std::string_view second = endOfSet_.substr(half);
        const std::string_view rest = Ascii::TrimLeft(lines_.Rest());
        if (!rest.starts_with(second)) return false;
        if (!IsSetOrEnd(rest.substr(second.size()))) return false;
        set.text = lines_.From(begin_, line.size() - half);
        GoToText();
        Note(ErrorCode::NoFieldMarker, true);
        lines_.Cut(second.size());
        return true;
    }

    // ---- What stands at a place of the text?

    /// As a further line of a set.
    bool IsMarked(std::string_view text) const {
        return text.starts_with(continuation_) && StartsWithMarker(text.substr(continuation_.size()));
    }

    bool StartsWithMarker(std::string_view text) const {
        if (text.empty()) return false;
        return text.front() == class_.field_marker ||
               (!endOfSet_.empty() && text.front() == endOfSet_.front() && text.starts_with(endOfSet_));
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
        const std::string_view rest = NameAt(Ascii::TrimLeft(nextLine).substr(0, kLongestIdentifier));
        if (rest.empty() || (FindSet(name) && FindSet(rest))) return {};
        return FindSet(std::string(name).append(rest)) ? rest : std::string_view();
    }

    /// The set that begins there: its name, perhaps cut, and behind that a marker, perhaps on the next line.
    const KnownSet* FindSetAt(std::string_view text) const {
        text = Ascii::TrimLeft(text);
        const std::string_view name = NameAt(text.substr(0, kLongestIdentifier));
        const KnownSet* const set = FindSet(Ascii::TrimRight(name));
        text.remove_prefix(name.size());
        if (name.empty() || StartsWithMarker(text)) return set;
        const std::size_t lineEnd = text.find_first_not_of(kBlanks);
        if (lineEnd == text.npos || text[lineEnd] != '\n') return endOfSet_.empty() ? set : nullptr;
        text.remove_prefix(lineEnd + 1);
        const std::string_view rest = RestOfName(name, text);
        if (!rest.empty()) return FindSet(std::string(name).append(rest));
        if (endOfSet_.empty()) return set;
        text = Ascii::TrimLeft(text);
        return StartsWithMarker(text) || IsMarked(text) ? set : nullptr;
    }

    bool IsSetOrEnd(std::string_view text) const { return Ascii::TrimLeft(text).empty() || FindSetAt(text); }

    /// Without a marker at its end, free text goes on until a set that may stand behind it.
    bool IsLaterSet(const KnownSet* set) const {
        return set && (set->specialNumber != 0 || set->rows.back() >= message_.FirstRowBehind(row_));
    }

    const MessageGrammar& message_;
    const CLASS_DEFINITION_T& class_;
    const std::string_view endOfSet_, continuation_;
    /// What is passed behind a set.
    const std::string surplus_ = kBlanks + std::string(1, class_.field_marker);
    Lines lines_;
    const SetLineOptions options_;
    ParsedMessage& result_;

    int count_ = 0;
    int row_ = 0;  ///< the first one of the last set that has rows

    // Of the current set.
    std::size_t begin_ = 0;  ///< in the text
    char type_ = 0;
    int markersBeforeText_ = 0;   ///< so many come before its free text; -1 when it has none
    bool hasMarkers_ = false;     ///< in its lines
    bool headerFollows_ = false;  ///< the next line is that behind the name of a columnar set

    std::size_t endOfLineWithoutSets_ = 0;  ///< no marker in what was left of that one has a set behind it
    bool isIndented_ = false, isBelowIndented_ = false;  ///< the line, and the one above it
    bool hasTooManyLines_ = false;
};

}  // namespace

void ReadSetLines(const MessageGrammar& message, std::string_view text, const SetLineOptions& options,
                  ParsedMessage& result) {
    SetLineReader(message, WithPlainBlanks(text, result.joined.emplace_back()), options, result).Read();
}

}  // namespace Legacy
