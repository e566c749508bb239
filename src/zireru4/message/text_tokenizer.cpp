/*
 * Walks through the text of a message as a state machine. The scanner holds the current token and
 * the state says what that token means, so a handler looks at the token, moves the scanner on
 * where needed and names the next state. Some handlers leave the token where it is, for the
 * following step to judge. Damage goes to the shared error list, and the walk mostly goes on
 * behind the damaged set or line. A step returns false once the state is Done.
 */
#include "zireru4/message/text_tokenizer.h"

#include <algorithm>

#include "api/plain/error_codes.h"
#include "runtime/ascii.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {
namespace {

using Definition::Standard;

std::uint32_t Length(std::string_view text) {
    return static_cast<std::uint32_t>(text.size());
}

}  // namespace

bool TextTokenizer::Step() {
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

bool TextTokenizer::SkipToNextSet() {
    while (!IsAtSetEnd()) {
        // Nothing left behind the token counts as no other set, and this is asked before each
        // step.
        if (AtEnd() || !Step()) return false;
    }
    // Passes the rest of the line behind the set, so it is false when the message ends there.
    return Step();
}

NodeLocation TextTokenizer::Location() const {
    // A line end gets length 0, and of a joined token only the first line counts.
    const bool isLineEnd = scanner_.Kind() == TokenKind::LineEnd;
    return {.line = TokenStart().line,
            .column = TokenStart().column,
            .length = isLineEnd ? 0 : Length(scanner_.FirstLineOfToken())};
}

bool TextTokenizer::GoTo(State state) {
    state_ = state;
    return state != State::Done;
}

bool TextTokenizer::GoToSetStart() {
    isBehindOpenSet_ = false;
    SkipLineEnd();
    return scanner_.Kind() == TokenKind::End ? GoTo(State::Done) : BeginSet();
}

bool TextTokenizer::BeginSet() {
    setName_ = Ascii::Trim(TokenText());
    if (scanner_.JoinSetName()) {
        ReportJoinedLine();
        // The joined word still contains the line end, so a copy without white space is kept:
        // "MSG", a line end and "ID" give "MSGID". The set name then views this copy, which the
        // next cut identifier overwrites.
        cutName_ = TokenText();
        std::erase_if(cutName_, &Ascii::IsSpace);
        setName_ = cutName_;
    }
    return GoTo(State::SetStart);
}

/// True when there is one.
bool TextTokenizer::SkipLineEnd() {
    return scanner_.Kind() == TokenKind::LineEnd && scanner_.Next();
}

bool TextTokenizer::PassIdentifier() {
    const std::string_view identifier = TokenText();
    const NodeLocation location = Location();

    // The mode chosen for the first field must not apply to the marker in front of it, which free
    // text could swallow. It is put back before GoToField() reads the field.
    const ScanMode modeOfField = scanner_.SetMode(ScanMode::Normal);
    scanner_.Next();
    const bool lineHasEnded = SkipLineEnd();
    if (scanner_.Kind() == TokenKind::FieldMarker) {
        scanner_.SetMode(modeOfField);
        return GoToField();
    }
    if (scanner_.Kind() == TokenKind::SetEnd) return PassSetEnd();
    // The first row of a table may lack its marker, but the identifier of another set there means
    // that this set has ended.
    if (lineHasEnded && columnar_ && !scanner_.IsAtSetName()) return BeginRowWithoutMarker();
    if (lineHasEnded) {
        // In the line that has ended, as long as what stands in place of the marker.
        Report(ErrorCode::EmptyField, {.line = location.line, .length = Length(TokenText())});
        return GoTo(State::AfterSetEnd);
    }
    AddTextError(errors_, ErrorCode::SetNotTerminated, location, std::string(identifier));
    return GoTo(State::Done);
}

bool TextTokenizer::PassLineWithoutIdentifier() {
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
bool TextTokenizer::GoToField() {
    // A marker token longer than one separator encloses a field without a value.
    const bool isDoubled = TokenText().size() > Standard::kFieldSeparator.size();
    if (isDoubled) Report(ErrorCode::EmptyField, {.line = TokenStart().line});
    scanner_.Next();
    if (!columnar_ && IsAtText() && IsBeforeLineEnd() && Ascii::Trim(TokenText()).empty()) {
        scanner_.Next();  // no value, but blanks in front of the line end
    }
    while (!columnar_ && scanner_.JoinField()) ReportJoinedLine();
    return GoTo(State::FieldStart);
}

bool TextTokenizer::BeginField() {
    // Any other token means an empty field. It is not consumed, so that PassMarker() can still act
    // on it.
    if (scanner_.Kind() == TokenKind::Text) return GoTo(State::FieldValue);
    // A marker before the next set is a half of the "//", which is missed there.
    if (!scanner_.IsBeforeSetOrEnd()) Report(ErrorCode::EmptyField, {.line = TokenStart().line});
    return EndField();
}

bool TextTokenizer::EndField() {
    // Outside tables a line end behind a value means nothing. In a table it stays the token and
    // leads to RowEnd.
    if (!columnar_) SkipLineEnd();
    return GoTo(State::AfterFieldValue);
}

bool TextTokenizer::PassMarker() {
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
        // The token already lies in a later line, so the error names the line where the open set
        // stopped. The token is kept, as it opens the next set.
        Report(ErrorCode::SetNotTerminated, {.line = scanner_.LineOfTextBefore()});
        scanner_.SetMode(ScanMode::Normal);
        return GoTo(State::AfterSetEnd);
    }
}

bool TextTokenizer::PassSetEnd() {
    // A "//" that was cut by a line end is longer than its two characters.
    if (TokenText().size() != Standard::kSetTerminator.size()) ReportJoinedLine();
    scanner_.SetMode(ScanMode::Normal);  // what follows is no part of a free text
    scanner_.Next();
    return GoTo(State::AfterSetEnd);
}

bool TextTokenizer::EndSetBeforeField() {
    const bool isBehindFirstMarker = PlaceInLine() == Standard::kFieldSeparator.size();
    if (!isBehindFirstMarker || !scanner_.IsAtSet()) return false;
    Report(ErrorCode::SetNotTerminated, {.line = scanner_.LineOfTextBefore()});
    return GoTo(State::AfterSetEnd);
}

bool TextTokenizer::BeginRow() {
    scanner_.Next();
    // A marker, a set end, the next set or the end of the message is handled as it would be behind
    // a field.
    const bool isRow = scanner_.Kind() == TokenKind::Text && !scanner_.IsAtSetName();
    return isRow ? BeginRowWithoutMarker() : PassMarker();
}

bool TextTokenizer::BeginRowWithoutMarker() {
    Report(ErrorCode::NoFieldMarker, {.line = TokenStart().line});
    return GoTo(State::FieldStart);
}

bool TextTokenizer::PassRestOfLine() {
    switch (scanner_.Kind()) {
    case TokenKind::End:
        return GoTo(State::Done);
    case TokenKind::LineEnd:
        return GoToSetStart();
    default:
        break;
    }
    // Behind a set without "//" the next line has begun already.
    isBehindOpenSet_ = PlaceInLine() == 0;
    if (isBehindOpenSet_) return BeginSet();
    // Without KeepUnrecognised() only a known set is accepted here; otherwise any text opens one.
    if (!(keepsUnrecognised_ ? scanner_.SkipToText() : scanner_.SkipToSet())) return PassStrayLine();
    ReportLayout(
        ErrorCode::TextBehindSet,
        {.line = TokenStart().line, .column = TokenStart().column + 1, .length = Length(TokenText())});
    return BeginSet();
}

bool TextTokenizer::PassStrayLine() {
    scanner_.SkipToEndOfLine();
    std::string_view line = TokenText();
    // A line of nothing but "//" is passed without a report, and no lines are taken as its
    // continuation.
    const bool isText = line != Standard::kSetTerminator && ReportBehindSet(line, TokenStart());
    scanner_.Next();
    for (std::uint32_t empty = TokenStart().line + 1; empty < scanner_.TokenEnd().line; ++empty) {
        ReportLayout(ErrorCode::EmptyLine, {.line = empty, .column = 1});
    }
    SkipLineEnd();
    // A set that nobody knows goes on in lines that begin with a marker.
    while (isText && !line.ends_with(Standard::kSetTerminator) && scanner_.Kind() != TokenKind::Text &&
           scanner_.Kind() != TokenKind::End) {
        // These lines get no report of their own. Behind "ZZZ/1" the line "/2/3//" is taken too,
        // and its "//" stops the loop.
        scanner_.SkipToEndOfLine();
        line = TokenText();
        scanner_.Next();
        SkipLineEnd();
    }
    return GoToSetStart();
}

/// True for more than blanks and markers.
bool TextTokenizer::ReportBehindSet(std::string_view text, TextPoint start) {
    const NodeLocation location{.line = start.line, .column = start.column + 1, .length = Length(text)};
    const bool isText = std::any_of(text.begin(), text.end(), [](char c) {
        return c != Standard::kFieldSeparator.front() && !Ascii::IsSpace(c);
    });
    if (isText) {
        Report(ErrorCode::TextBehindSet, location);
    } else {
        // Blanks or lone markers are only a matter of layout: "  " counts as blanks, while " / "
        // keeps the code for text.
        const bool isBlank = Ascii::Trim(text).empty();
        ReportLayout(isBlank ? ErrorCode::BlanksBehindSet : ErrorCode::TextBehindSet, location);
    }
    return isText;
}

}  // namespace Zireru4
