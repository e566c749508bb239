#include "zireru4/message/text_tokenizer.h"

#include <algorithm>
#include <string>

#include "api/plain/error_codes.h"
#include "runtime/ascii.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {
namespace {

using Definition::Standard;

constexpr char kMarker = Standard::kFieldSeparator.front();
static_assert(Standard::kFieldSeparator == "/" && Standard::kSetTerminator == "//",
              "a set ends with two field markers");

constexpr bool IsLineEnd(char c) {
    return c == '\n' || c == '\r';
}

constexpr bool IsBlank(char c) {
    return c == ' ' || c == '\t';
}

/// Most characters of a message are neither markers nor line ends, and sort behind them.
constexpr bool IsPlain(char c) {
    return static_cast<unsigned char>(c) > kMarker;
}

std::uint32_t Length(std::string_view text) {
    return static_cast<std::uint32_t>(text.size());
}

}  // namespace

// ---- Tokens

MtfTextScanner::MtfTextScanner(std::string_view text, SetNames isSet)
    : text_(Ascii::TrimBufferEnd(text)), isSet_(std::move(isSet)), nextFeed_(text_.find('\n')),
      nextReturn_(text_.find('\r')) {
    BeginLine();
    position_ = PassBlanks(position_);
}

bool MtfTextScanner::Next() {
    if (kind_ == TokenKind::End) return false;
    start_ = position_;
    firstLineEnd_ = text_.npos;
    tokenStart_ = TokenEnd();
    kind_ = ReadToken();
    if (kind_ == TokenKind::Text) tokenStart_.line = line_;
    return true;
}

TextPoint MtfTextScanner::TokenEnd() const {
    return {.line = line_, .column = static_cast<std::uint32_t>(position_ - lineStart_)};
}

std::string_view MtfTextScanner::FirstLineOfToken() const {
    return text_.substr(start_, std::min(firstLineEnd_, position_) - start_);
}

void MtfTextScanner::SkipToEndOfLine() {
    while (!AtEnd() && !IsLineEnd(text_[position_])) ++position_;
}

bool MtfTextScanner::SkipToSet() {
    std::size_t set = start_;
    while (set < text_.size() && (IsBlank(text_[set]) || IsMarkerAt(set))) ++set;
    if (!IsSetAt(set)) return false;
    position_ = set;
    return Next();
}

bool MtfTextScanner::JoinField() {
    const bool endsLine = kind_ == TokenKind::Text && IsBeforeLineEnd();
    if (!endsLine && kind_ != TokenKind::LineEnd) return false;
    const std::size_t next = NextLine(position_);
    if (IsMarkerAt(next) || IsSetAt(next)) return false;
    if (!endsLine) return Next();
    JoinLine();
    return true;
}

bool MtfTextScanner::JoinSetName() {
    if (!IsBeforeLineEnd() || !IsSetNameCut(TokenText(), NextLine(position_))) return false;
    JoinLine();
    return true;
}

void MtfTextScanner::JoinLine() {
    firstLineEnd_ = std::min(firstLineEnd_, position_);
    BeginLine();
    position_ += WordAt(position_).size();
}

TokenKind MtfTextScanner::ReadToken() {
    if (AtEnd()) return TokenKind::End;
    if (mode_ == ScanMode::FreeText || mode_ == ScanMode::AnySet) return ReadFreeText();
    if (!IsMarkerAt(position_)) return ReadText();
    if (IsMarkerAt(position_ + 1) || IsCutSetEndAt(position_)) return ReadSetEnd();
    ++position_;
    return TokenKind::FieldMarker;
}

TokenKind MtfTextScanner::ReadText() {
    while (!AtEnd()) {
        const char c = text_[position_];
        if (c == kMarker) break;
        if (IsPlain(c) || !IsLineEnd(c)) {
            ++position_;
        } else if (mode_ == ScanMode::MultiLine && !IsMarkerAt(NextLine(position_))) {
            PassLineEnds();
        } else if (position_ == start_) {
            BeginLine();
            return TokenKind::LineEnd;
        } else {
            break;
        }
    }
    return TokenKind::Text;
}

/// Line by line, which keeps the number of the line.
TokenKind MtfTextScanner::ReadFreeText() {
    while (!AtEnd()) {
        const std::size_t lineEnd = FindLineEnd();
        const std::size_t end = FindEndOfFreeText(lineEnd);
        if (end == start_) return ReadSetEnd();
        position_ = std::min(end, lineEnd);
        if (end != text_.npos) break;
        if (!AtEnd()) PassLineEnd();
    }
    return TokenKind::Text;
}

/// Two markers, or one that ends a line and one that is alone on the next.
TokenKind MtfTextScanner::ReadSetEnd() {
    position_ = PassBlanks(position_ + 1);
    if (IsBeforeLineEnd()) BeginLine();
    ++position_;
    return TokenKind::SetEnd;
}

std::size_t MtfTextScanner::FindLineEnd() {
    if (nextFeed_ < position_) nextFeed_ = text_.find('\n', position_);
    if (nextReturn_ < position_) nextReturn_ = text_.find('\r', position_);
    return std::min({nextFeed_, nextReturn_, text_.size()});
}

/// Where the "//" stands that ends the text in this line; npos when there is none.
std::size_t MtfTextScanner::FindEndOfFreeText(std::size_t lineEnd) const {
    const std::string_view line = text_.substr(0, lineEnd);
    std::size_t behind = position_;
    for (std::size_t first; (first = line.find(kMarker, behind)) != line.npos;) {
        behind = std::min(line.find_first_not_of(kMarker, first), lineEnd);
        std::size_t end = behind - 1;  // of many markers the last two end the text
        if (end > first && EndsFreeText(behind)) {
            --end;
        } else if (!IsCutSetEndAt(end)) {
            continue;
        }
        if (end == 0 || text_[end - 1] != ':') return end;
    }
    return text_.npos;
}

bool MtfTextScanner::EndsFreeText(std::size_t behindMarkers) const {
    if (IsLineEndAt(behindMarkers) || IsSetAt(behindMarkers)) return true;
    const std::size_t next = PassBlanks(behindMarkers);
    if (next == behindMarkers) return false;
    if (mode_ == ScanMode::AnySet) return IsLineEndAt(next) || IsSetAt(next);
    return IsLineEndAt(next) && IsSetOrEndAt(NextLine(next));
}

void MtfTextScanner::BeginLine() {
    PassLineEnds();
    lineStart_ = position_;
}

void MtfTextScanner::PassLineEnds() {
    for (const std::size_t next = NextLine(position_); position_ < next;) {
        if (IsLineEnd(text_[position_])) {
            PassLineEnd();
        } else {
            ++position_;
        }
    }
}

void MtfTextScanner::PassLineEnd() {
    if (text_[position_++] == '\r' && !AtEnd() && text_[position_] == '\n') ++position_;
    ++line_;
}

// ---- What stands at a place of the text?

bool MtfTextScanner::IsLineEndAt(std::size_t place) const {
    return place >= text_.size() || IsLineEnd(text_[place]);
}

bool MtfTextScanner::IsMarkerAt(std::size_t place) const {
    return place < text_.size() && text_[place] == kMarker;
}

/// The identifier may be cut, or alone on its line.
bool MtfTextScanner::IsSetAt(std::size_t place) const {
    const std::string_view word = WordAt(place);
    const std::size_t end = place + word.size();
    if (word.empty() || end == text_.size()) return false;
    if (IsMarkerAt(end)) return isSet_(word);
    const std::size_t next = NextLine(end);
    return IsMarkerAt(next) ? isSet_(Ascii::TrimRight(word)) : IsSetNameCut(word, next);
}

bool MtfTextScanner::IsSetNameCut(std::string_view word, std::size_t nextLine) const {
    const std::string_view rest = WordAt(nextLine);
    return !rest.empty() && IsMarkerAt(NextLine(nextLine + rest.size())) &&
           isSet_(std::string(Ascii::TrimRight(word)).append(rest));
}

/// One marker ends the line, the other one is alone on the next, and a set or nothing follows.
bool MtfTextScanner::IsCutSetEndAt(std::size_t place) const {
    const std::size_t lineEnd = PassBlanks(place + 1);
    if (lineEnd >= text_.size() || !IsLineEnd(text_[lineEnd])) return false;
    const std::size_t second = NextLine(lineEnd);
    if (!IsMarkerAt(second)) return false;
    const std::size_t end = PassBlanks(second + 1);
    return IsLineEndAt(end) ? IsSetOrEndAt(NextLine(end)) : IsSetAt(second + 1);
}

/// Up to the next marker or line end.
std::string_view MtfTextScanner::WordAt(std::size_t place) const {
    std::size_t end = place;
    while (!IsLineEndAt(end) && text_[end] != kMarker) ++end;
    return text_.substr(place, end - place);
}

std::size_t MtfTextScanner::PassBlanks(std::size_t place) const {
    while (place < text_.size() && IsBlank(text_[place])) ++place;
    return place;
}

/// From a line end to the next line in which anything stands.
std::size_t MtfTextScanner::NextLine(std::size_t lineEnd) const {
    std::size_t line = lineEnd;
    for (std::size_t next = line; next < text_.size() && IsLineEnd(text_[next]); next = PassBlanks(line))
        line = next + 1;
    return line;
}

// ---- Steps

bool MtfTextTokenizer::Step() {
    switch (state_) {
    case State::Start:
        scanner_.Next();
        return GoToSetStart();
    case State::SetStart:
        return scanner_.Kind() == TokenKind::Text ? PassIdentifier() : PassLineWithoutIdentifier();
    case State::FieldStart:
        return BeginField();
    case State::FieldValue:
        scanner_.Next();
        return EndField();
    case State::AfterFieldValue:
        return PassMarker();
    case State::RowEnd:
        return BeginRow();
    case State::AfterSetEnd:
        return PassRestOfLine();
    case State::Done:
        break;
    }
    return false;
}

bool MtfTextTokenizer::SkipToNextSet() {
    while (!IsAtSetEnd()) {
        if (AtEnd() || !Step()) return false;
    }
    return Step();
}

NodeLocation MtfTextTokenizer::Location() const {
    const bool isLineEnd = scanner_.Kind() == TokenKind::LineEnd;
    return {.line = TokenStart().line,
            .column = TokenStart().column,
            .length = isLineEnd ? 0 : Length(scanner_.FirstLineOfToken())};
}

bool MtfTextTokenizer::GoTo(State state) {
    state_ = state;
    return state != State::Done;
}

bool MtfTextTokenizer::GoToSetStart() {
    isBehindOpenSet_ = false;
    SkipLineEnd();
    return scanner_.Kind() == TokenKind::End ? GoTo(State::Done) : BeginSet();
}

bool MtfTextTokenizer::BeginSet() {
    setName_ = TokenText();
    if (scanner_.IsBeforeLineEnd()) setName_ = Ascii::TrimRight(setName_);
    if (scanner_.JoinSetName()) {
        ReportJoinedLine();
        cutName_ = TokenText();
        std::erase_if(cutName_, &Ascii::IsSpace);
        setName_ = cutName_;
    }
    return GoTo(State::SetStart);
}

/// True when there is one.
bool MtfTextTokenizer::SkipLineEnd() {
    return scanner_.Kind() == TokenKind::LineEnd && scanner_.Next();
}

bool MtfTextTokenizer::PassIdentifier() {
    const std::string_view identifier = TokenText();
    const NodeLocation location = Location();

    const ScanMode modeOfField = scanner_.SetMode(ScanMode::Normal);
    scanner_.Next();
    const bool lineHasEnded = SkipLineEnd();
    if (scanner_.Kind() == TokenKind::FieldMarker) {
        scanner_.SetMode(modeOfField);
        return GoToField();
    }
    if (scanner_.Kind() == TokenKind::SetEnd) return PassSetEnd();
    if (lineHasEnded) {
        // In the line that has ended, as long as what stands in place of the marker.
        Report(ErrorCode::EmptyField, {.line = location.line, .length = Length(TokenText())});
        return GoTo(State::AfterSetEnd);
    }
    AddTextError(errors_, ErrorCode::SetNotTerminated, location, std::string(identifier));
    return GoTo(State::Done);
}

bool MtfTextTokenizer::PassLineWithoutIdentifier() {
    const std::size_t markerLength = TokenText().size();
    const TextPoint behindMarker = scanner_.TokenEnd();
    Report(ErrorCode::NoIdentifier, Location());
    scanner_.SkipToEndOfLine();
    const std::string_view rest = TokenText().substr(markerLength);
    if (!rest.empty()) ReportBehindSet(rest, behindMarker);
    scanner_.SetMode(ScanMode::Normal);
    scanner_.Next();
    return GoTo(State::AfterSetEnd);
}

/// From a field marker to what follows it.
bool MtfTextTokenizer::GoToField() {
    scanner_.Next();
    while (!columnar_ && scanner_.JoinField()) ReportJoinedLine();
    return GoTo(State::FieldStart);
}

bool MtfTextTokenizer::BeginField() {
    if (scanner_.Kind() == TokenKind::Text) return GoTo(State::FieldValue);
    Report(ErrorCode::EmptyField, {.line = TokenStart().line});
    return EndField();
}

bool MtfTextTokenizer::EndField() {
    if (!columnar_) SkipLineEnd();
    return GoTo(State::AfterFieldValue);
}

bool MtfTextTokenizer::PassMarker() {
    switch (scanner_.Kind()) {
    case TokenKind::FieldMarker:
        return GoToField();
    case TokenKind::SetEnd:
        return PassSetEnd();
    case TokenKind::LineEnd:
        return GoTo(State::RowEnd);
    case TokenKind::End:
        Report(ErrorCode::SetNotTerminated, {.line = TokenStart().line});
        return GoTo(State::Done);
    default:  // the next set: this one has no end
        Report(ErrorCode::NoFieldMarker, {.line = TokenStart().line});
        scanner_.SetMode(ScanMode::Normal);
        return GoTo(State::AfterSetEnd);
    }
}

bool MtfTextTokenizer::PassSetEnd() {
    if (TokenText() != Standard::kSetTerminator) ReportJoinedLine();
    scanner_.SetMode(ScanMode::Normal);  // what follows is no part of a free text
    scanner_.Next();
    return GoTo(State::AfterSetEnd);
}

bool MtfTextTokenizer::BeginRow() {
    scanner_.Next();
    if (scanner_.Kind() != TokenKind::Text) return PassMarker();
    Report(ErrorCode::NoFieldMarker, {.line = TokenStart().line});
    return GoTo(State::FieldStart);
}

bool MtfTextTokenizer::PassRestOfLine() {
    switch (scanner_.Kind()) {
    case TokenKind::End:
        return GoTo(State::Done);
    case TokenKind::LineEnd:
        return GoToSetStart();
    default:
        break;
    }
    // Behind a set without "//" the next line has begun already.
    isBehindOpenSet_ = TokenStart().column == 0;
    if (isBehindOpenSet_) return BeginSet();
    if (!scanner_.SkipToSet()) return PassStrayLine();
    ReportLayout(
        ErrorCode::TextBehindSet,
        {.line = TokenStart().line, .column = TokenStart().column + 1, .length = Length(TokenText())});
    return BeginSet();
}

bool MtfTextTokenizer::PassStrayLine() {
    scanner_.SkipToEndOfLine();
    std::string_view line = TokenText();
    const bool isText = line != Standard::kSetTerminator && ReportBehindSet(line, TokenStart());
    scanner_.Next();
    for (std::uint32_t empty = TokenStart().line + 1; empty < scanner_.TokenEnd().line; ++empty) {
        ReportLayout(ErrorCode::EmptyLine, {.line = empty, .column = 1});
    }
    SkipLineEnd();
    // A set that nobody knows goes on in lines that begin with a marker.
    while (isText && !line.ends_with(Standard::kSetTerminator) && scanner_.Kind() != TokenKind::Text &&
           scanner_.Kind() != TokenKind::End) {
        scanner_.SkipToEndOfLine();
        line = TokenText();
        scanner_.Next();
        SkipLineEnd();
    }
    return GoToSetStart();
}

/// True for more than blanks and markers.
bool MtfTextTokenizer::ReportBehindSet(std::string_view text, TextPoint start) {
    const NodeLocation location{.line = start.line, .column = start.column + 1, .length = Length(text)};
    const bool isText =
        std::any_of(text.begin(), text.end(), [](char c) { return c != kMarker && !Ascii::IsSpace(c); });
    if (isText) {
        Report(ErrorCode::TextBehindSet, location);
    } else {
        const bool isBlank = Ascii::Trim(text).empty();
        ReportLayout(isBlank ? ErrorCode::BlanksBehindSet : ErrorCode::TextBehindSet, location);
    }
    return isText;
}

}  // namespace Zireru4
