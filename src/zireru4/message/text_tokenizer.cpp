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

/// Of a finding at the end of the text, where the last line end is all there is to point at.
constexpr std::uint32_t kLineEndLength = 1;

std::uint32_t Length(std::string_view text) {
    return static_cast<std::uint32_t>(text.size());
}

}  // namespace

// ---- Tokens

bool MtfTextScanner::Next() {
    if (kind_ == TokenKind::End) return false;
    start_ = position_;
    tokenStart_ = TokenEnd();
    kind_ = ReadToken();
    if (kind_ == TokenKind::Text) tokenStart_.line = line_;
    return true;
}

TextPoint MtfTextScanner::TokenEnd() const {
    return {.line = line_, .column = static_cast<std::uint32_t>(position_ - lineStart_)};
}

void MtfTextScanner::SkipToEndOfLine() {
    while (!AtEnd() && !IsLineEnd(text_[position_])) ++position_;
}

TokenKind MtfTextScanner::ReadToken() {
    if (AtEnd()) return TokenKind::End;
    if (mode_ == ScanMode::FreeText || mode_ == ScanMode::AnySet) return ReadFreeText();
    if (text_.substr(position_).starts_with(Standard::kSetTerminator)) {
        position_ += Standard::kSetTerminator.size();
        return TokenKind::SetEnd;
    }
    if (text_[position_] == kMarker) {
        ++position_;
        return TokenKind::FieldMarker;
    }
    return ReadText();
}

TokenKind MtfTextScanner::ReadText() {
    while (!AtEnd()) {
        const char c = text_[position_];
        if (c == kMarker) break;
        if (IsPlain(c) || !IsLineEnd(c)) {
            ++position_;
        } else if (mode_ == ScanMode::MultiLine && !IsMarkerBehindLineEnds()) {
            PassLineEnds();
        } else if (position_ == start_) {
            PassLineEnds();
            lineStart_ = position_;
            return TokenKind::LineEnd;
        } else {
            break;
        }
    }
    return TokenKind::Text;
}

/// Line by line: only at the end of one can the text end.
TokenKind MtfTextScanner::ReadFreeText() {
    while (!AtEnd()) {
        const std::size_t lineEnd = FindLineEnd();
        const std::size_t end = FindEndOfFreeText(lineEnd);
        if (end == start_) {
            position_ += Standard::kSetTerminator.size();
            return TokenKind::SetEnd;
        }
        position_ = std::min(end, lineEnd);
        if (end != text_.npos) break;
        if (!AtEnd()) PassLineEnd();
    }
    return TokenKind::Text;
}

std::size_t MtfTextScanner::FindLineEnd() {
    if (nextFeed_ < position_) nextFeed_ = text_.find('\n', position_);
    if (nextReturn_ < position_) nextReturn_ = text_.find('\r', position_);
    return std::min({nextFeed_, nextReturn_, text_.size()});
}

/// Where the "//" stands that ends the line and with it the text; npos when there is none.
std::size_t MtfTextScanner::FindEndOfFreeText(std::size_t lineEnd) const {
    std::string_view line = text_.substr(position_, lineEnd - position_);
    while (mode_ == ScanMode::AnySet && !line.empty() && IsBlank(line.back())) line.remove_suffix(1);
    if (!line.ends_with(Standard::kSetTerminator)) return text_.npos;
    const std::size_t end = position_ + line.size() - Standard::kSetTerminator.size();
    return end == 0 || text_[end - 1] != ':' ? end : text_.npos;
}

bool MtfTextScanner::IsMarkerBehindLineEnds() const {
    std::size_t next = position_;
    while (next < text_.size() && IsLineEnd(text_[next])) ++next;
    return next == text_.size() || text_[next] == kMarker;
}

void MtfTextScanner::PassLineEnds() {
    while (!AtEnd() && IsLineEnd(text_[position_])) PassLineEnd();
}

void MtfTextScanner::PassLineEnd() {
    if (text_[position_++] == '\r' && !AtEnd() && text_[position_] == '\n') ++position_;
    ++line_;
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
            .length = isLineEnd ? 0 : Length(TokenText())};
}

bool MtfTextTokenizer::GoTo(State state) {
    state_ = state;
    return state != State::Done;
}

bool MtfTextTokenizer::GoToSetStart() {
    isBehindOpenSet_ = false;
    SkipLineEnd();
    return GoTo(scanner_.Kind() == TokenKind::End ? State::Done : State::SetStart);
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
        scanner_.Next();
        return GoTo(State::FieldStart);
    }
    if (lineHasEnded) {
        // In the line that has ended, as long as what stands in place of the marker.
        const bool isAtEnd = scanner_.Kind() == TokenKind::End;
        Report(ErrorCode::EmptyField,
               {.line = TokenStart().line - 1, .length = isAtEnd ? kLineEndLength : Length(TokenText())});
        return GoTo(State::AfterSetEnd);
    }
    if (scanner_.Kind() == TokenKind::SetEnd) return PassSetEnd();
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

bool MtfTextTokenizer::BeginField() {
    if (scanner_.Kind() == TokenKind::Text) return GoTo(State::FieldValue);
    Report(ErrorCode::EmptyField, {.line = TokenStart().line});
    return EndField();
}

bool MtfTextTokenizer::EndField() {
    if (!columnar_ && SkipLineEnd() && scanner_.Kind() == TokenKind::Text) {
        Report(ErrorCode::NoFieldMarker, {.line = TokenStart().line, .column = TokenStart().column});
    }
    return GoTo(State::AfterFieldValue);
}

bool MtfTextTokenizer::PassMarker() {
    switch (scanner_.Kind()) {
    case TokenKind::FieldMarker:
        scanner_.Next();
        return GoTo(State::FieldStart);
    case TokenKind::SetEnd:
        return PassSetEnd();
    case TokenKind::LineEnd:
        return GoTo(State::RowEnd);
    case TokenKind::End:
        Report(ErrorCode::SetNotTerminated, {.line = TokenStart().line});
        return GoTo(State::Done);
    default:
        return false;
    }
}

bool MtfTextTokenizer::PassSetEnd() {
    scanner_.SetMode(ScanMode::Normal);  // what follows is no part of a free text
    scanner_.Next();
    return GoTo(State::AfterSetEnd);
}

bool MtfTextTokenizer::BeginRow() {
    scanner_.Next();
    if (scanner_.Kind() == TokenKind::End) {
        Report(ErrorCode::SetNotTerminated, {.line = TokenStart().line, .length = kLineEndLength});
        return GoTo(State::Done);
    }
    if (scanner_.Kind() != TokenKind::Text) return PassMarker();
    Report(ErrorCode::NoFieldMarker, {.line = TokenStart().line});
    return GoTo(State::FieldStart);
}

bool MtfTextTokenizer::PassRestOfLine() {
    // Behind a set without "//" the next line has begun already.
    const bool isAtLineStart = TokenStart().column == 0;
    switch (scanner_.Kind()) {
    case TokenKind::LineEnd:
        return GoToSetStart();
    case TokenKind::Text:
        if (!isAtLineStart) break;
        isBehindOpenSet_ = true;
        return GoTo(State::SetStart);
    case TokenKind::End:
        if (isAtLineStart) ReportBehindSet("\n", TokenStart());
        return GoTo(State::Done);
    default:
        break;
    }
    return PassStrayLine();
}

bool MtfTextTokenizer::PassStrayLine() {
    scanner_.SkipToEndOfLine();
    if (TokenText() != Standard::kSetTerminator) ReportBehindSet(TokenText(), TokenStart());
    scanner_.Next();
    for (std::uint32_t line = TokenStart().line + 1; line < scanner_.TokenEnd().line; ++line) {
        Report(ErrorCode::EmptyLine, {.line = line, .column = 1});
    }
    return GoToSetStart();
}

void MtfTextTokenizer::ReportBehindSet(std::string_view text, TextPoint start) {
    Report(Ascii::Trim(text).empty() ? ErrorCode::BlanksBehindSet : ErrorCode::TextBehindSet,
           {.line = start.line, .column = start.column + 1, .length = Length(text)});
}

}  // namespace Zireru4
