#include "legacy/message/text/set_lines.h"

#include <algorithm>

#include "api/plain/class_type.h"
#include "api/plain/error_codes.h"
#include "legacy/message/text/lines.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"

namespace Legacy {

namespace {

constexpr std::size_t kLongestIdentifier = 99;

class SetLineReader {
public:
    SetLineReader(const MessageGrammar& message, std::string_view text, bool keepUnrecognised,
                  ParsedMessage& result)
        : message_(message), class_(message.Index().classDefinition), markers_(class_), lines_(text),
          keepUnrecognised_(keepUnrecognised), result_(result) {}

    void Read() {
        while (lines_.Next()) {
            if (isOpen_)
                ContinueSet();
            else
                BeginSet();
        }
        if (!isOpen_) return;
        Note(ErrorCode::SetNotTerminated);
        Close();
    }

private:
    SetLine& Current() const { return result_.sets.back(); }

    void Note(ErrorCode error) {
        Current().error = error;
        Current().errorLine = lines_.Number();
    }

    /// The set ends with this line. Every set counts, whatever is wrong with its lines.
    void Close() {
        EndText();
        Current().ordinal = ++count_;
        isOpen_ = false;
    }

    void Drop(ErrorCode error) {
        Note(error);
        EndText();
        Current().set = nullptr;
    }

    void EndText() {
        Current().lastLine = lines_.Number();
        Current().text = lines_.From(begin_);
    }

    // ---- The first line of a set

    void BeginSet() {
        const std::string_view line = WithoutDeletes(lines_.Line(), result_.joined);
        if (line.empty()) return;
        begin_ = lines_.Begin();
        SetLine& set = result_.sets.emplace_back();
        set.firstLine = lines_.Number();

        const bool hasMarker = line.front() == class_.field_marker;
        const std::string_view name = line.substr(hasMarker);
        const std::size_t length =
            std::min(name.find_first_of(std::string{'\r', class_.field_marker}), markers_.FindEnd(name));
        const std::string_view token = name.substr(0, length);
        set.identifier = line.substr(0, token.size() + hasMarker);
        if (CountCharacters(token) > kLongestIdentifier) {
            set.identifier = SubCharacters(set.identifier, 0, kLongestIdentifier);
            const bool isField = name.size() > token.size() && name[token.size()] == class_.field_marker;
            return Drop(isField ? ErrorCode::UnknownSet : ErrorCode::TextBehindSet);
        }
        if (name.empty() || (!markers_.endOfSet.empty() && name.starts_with(markers_.endOfSet))) {
            return Drop(ErrorCode::TextBehindSet);
        }

        set.set = message_.FindSet(set.identifier);
        if (!set.set) {
            if (!keepUnrecognised_) {
                return Drop(hasMarker ? ErrorCode::TextBehindSet : ErrorCode::SetNotInMessage);
            }
            set.set = message_.SetOf(kUnrecognisedSet);
            Note(ErrorCode::UnrecognisedSet);
        }
        if (!set.set->grammar) return Drop(ErrorCode::TextBehindSet);
        type_ = set.set->grammar->Definition().type;
        if (!set.set->rows.empty()) row_ = set.set->rows.front();
        FinishFirstLine(line);
    }

    void FinishFirstLine(std::string_view line) {
        if (markers_.endOfSet.empty()) {
            if (Current().set->specialNumber == kUnrecognisedSet) type_ = 'f';
        } else if (const std::size_t end = line.rfind(markers_.endOfSet);
                   end != 0 && end != std::string_view::npos) {
            const std::string_view behind = line.substr(end + markers_.endOfSet.size());
            if (!Ascii::Trim(behind).empty()) return Drop(ErrorCode::TextBehindSet);
            if (!behind.empty()) {
                Note(ErrorCode::BlanksBehindSet);
                return Close();
            }
        }
        if (class_.max_lines != 0 && lines_.Number() > class_.max_lines && !hasTooManyLines_) {
            hasTooManyLines_ = true;
            Note(ErrorCode::TooManyLines);
        }
        if (EndsHere(line)) return Close();
        isOpen_ = true;
        const bool goesOnWithFields =
            class_.class_type == kOthGold && line.back() == class_.field_marker && !IsFreeTextSet(type_);
        headerFollows_ = type_ == 'C' && !goesOnWithFields;
    }

    // ---- Its other lines

    void ContinueSet() {
        // Free text keeps its blank lines, and the marks of places where lines were joined.
        cleaned_.clear();
        const std::string_view line = type_ == 'F' ? lines_.Line() : WithoutDeletes(lines_.Line(), cleaned_);
        if (type_ != 'F' && line.empty()) return;

        const bool isTooLong =
            type_ == 'F' && static_cast<int>(CountCharacters(line)) > class_.max_line_length;
        const bool goesOn = IsFreeTextSet(type_) || IsContinuation(line);
        if (isTooLong) Note(ErrorCode::LineTooLong);
        if (!goesOn) Note(ErrorCode::NoFieldMarker);
        headerFollows_ = false;
        if (!EndsHere(line)) return;
        if (goesOn && !isTooLong && !line.empty() && Ascii::IsSpace(line.back()))
            Note(ErrorCode::BlanksBehindSet);
        Close();
    }

    bool IsContinuation(std::string_view line) const {
        if (!line.starts_with(markers_.continuation)) return false;
        if (headerFollows_) return true;
        line.remove_prefix(markers_.continuation.size());
        return line.starts_with(class_.field_marker) || line.starts_with(markers_.endOfSet);
    }

    // ---- Where a set ends

    bool EndsHere(std::string_view line) const {
        if (!markers_.endOfSet.empty()) return Ascii::TrimRight(line).ends_with(markers_.endOfSet);
        std::string_view next = lines_.Rest();
        if (type_ != 'F' && type_ != 'O')
            next.remove_prefix(std::min(next.find_first_not_of("\r\n"), next.size()));
        if (next.empty()) return true;
        if (type_ == 'F' || type_ == 'O') return BeginsLaterSet(next);
        const bool isNameAlone = type_ == 'C' && line == Current().identifier;
        if (!next.starts_with(markers_.continuation)) return true;
        return !isNameAlone && !next.substr(markers_.continuation.size()).starts_with(class_.field_marker);
    }

    /// Without a marker at its end, free text goes on until a set that may stand behind it.
    bool BeginsLaterSet(std::string_view next) const {
        const std::string_view token =
            next.substr(0, next.find_first_of(std::string{'\r', '\n', class_.field_marker}));
        const KnownSet* const set =
            CountCharacters(token) > kLongestIdentifier ? nullptr : message_.FindSet(token);
        if (!set) return false;
        if (set->specialNumber != 0) return set->specialNumber != kUnrecognisedSet;
        return set->rows.back() >= message_.FirstRowBehind(row_);
    }

    const MessageGrammar& message_;
    const CLASS_DEFINITION_T& class_;
    const Markers markers_;
    Lines lines_;
    const bool keepUnrecognised_;
    ParsedMessage& result_;
    std::deque<std::string> cleaned_;

    std::size_t begin_ = 0;  ///< of the current set in the text
    int count_ = 0;
    char type_ = 0;  ///< of the current set
    int row_ = 0;    ///< the first one of the last set that has rows
    bool isOpen_ = false;
    bool headerFollows_ = false;  ///< the next line is that behind the name of a columnar set
    bool hasTooManyLines_ = false;
};

}  // namespace

void ReadSetLines(const MessageGrammar& message, std::string_view text, bool keepUnrecognised,
                  ParsedMessage& result) {
    SetLineReader(message, text, keepUnrecognised, result).Read();
}

}  // namespace Legacy
