#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "zireru4/message/text_scanner.h"
#include "zireru4/message/validation_error.h"

// The first stage of reading a text: it becomes steps through sets and fields. The scanner cuts tokens and
// knows only how far a text goes, the tokenizer knows what may follow what. It reports damaged lines and goes
// on with the next one, so that they cost a host no more than their own sets.

namespace Zireru4 {

/// Reads a message set by set and field by field, and reports what is wrong with its lines and markers.
///
///     TextTokenizer tokenizer(text, isSet, errors);
///     tokenizer.Step();  // to the word that opens the first set
///
/// Whoever reads a field of free text sets the scan mode before the step that leads to it. White space around
/// the message and zeros behind it are no part of it.
class TextTokenizer {
public:
    TextTokenizer(std::string_view text, SetNames isSet, ValidationErrors& errors)
        : scanner_(text, std::move(isSet)), errors_(errors) {}

    bool Step();           ///< false when there is no way on
    bool SkipToNextSet();  ///< from anywhere in a set; false when there is no other
    bool PassStrayLine();  ///< reports the line of the token as part of no set
    /// At a field too many: false unless it opens the next set, since its marker is all that a "//" has left.
    bool EndSetBeforeField();

    ScanMode SetScanMode(ScanMode mode) { return scanner_.SetMode(mode); }
    ScanMode GetScanMode() const { return scanner_.Mode(); }
    /// In columnar sets a line end ends the row; elsewhere, where there are 0 columns, fields go on behind
    /// it.
    void SetColumns(std::size_t columns) {
        columnar_ = columns != 0;
        scanner_.SetColumns(columns);
    }
    /// What stands behind a set in its line is another one, also when no set is known by its name.
    void KeepUnrecognised() { keepsUnrecognised_ = true; }

    bool AtEnd() const { return scanner_.AtEnd(); }
    bool IsAtSetStart() const { return state_ == State::SetStart; }
    bool IsAtSetEnd() const { return state_ == State::AfterSetEnd; }
    /// A field may follow: also true at the word that opens a set.
    bool IsAtFieldStart() const { return state_ == State::SetStart || state_ == State::FieldStart; }
    bool IsAfterField() const { return state_ == State::AfterFieldValue; }
    bool IsAtText() const { return scanner_.Kind() == TokenKind::Text; }
    bool IsAtEmptyCell() const { return scanner_.Kind() == TokenKind::FieldMarker; }
    bool IsAtFieldValue() const { return state_ == State::FieldValue; }
    /// Blanks there belong to the line and not to the value.
    bool IsBeforeLineEnd() const { return scanner_.IsBeforeLineEnd(); }
    bool IsAtRowEnd() const { return state_ == State::RowEnd; }
    /// The line before is a set without its end: this one opens another set, or is stray.
    bool IsBehindOpenSet() const { return isBehindOpenSet_; }

    std::string_view TokenText() const { return scanner_.TokenText(); }
    std::string_view Rest() const { return scanner_.Rest(); }  ///< of the message, with the token
    std::string_view SetName() const { return setName_; }      ///< the word that opens a set, also a cut one
    TextPoint TokenStart() const { return scanner_.TokenStart(); }
    TextPoint TokenEnd() const { return scanner_.TokenEnd(); }
    std::size_t PlaceInLine() const { return scanner_.PlaceInLine(); }
    NodeLocation Location() const;  ///< of the token; the column is counted from 0

private:
    enum class State {
        Start,            ///< nothing is read yet
        SetStart,         ///< at the first token of a line that should open a set
        FieldStart,       ///< behind a field marker
        FieldValue,       ///< at the text of a field
        AfterFieldValue,  ///< behind it
        RowEnd,           ///< at the line end behind a row of a columnar set
        AfterSetEnd,      ///< behind the set
        Done,
    };

    bool GoTo(State state);
    bool GoToSetStart();
    bool BeginSet();
    bool SkipLineEnd();
    bool PassIdentifier();
    bool PassLineWithoutIdentifier();
    bool GoToField();
    bool BeginField();
    bool EndField();
    bool PassMarker();
    bool PassSetEnd();
    bool BeginRow();
    bool BeginRowWithoutMarker();
    bool PassRestOfLine();
    bool ReportBehindSet(std::string_view text, TextPoint start);
    void ReportJoinedLine() { ReportLayout(ErrorCode::NoFieldMarker, {.line = TokenEnd().line}); }
    void ReportLayout(ErrorCode code, NodeLocation location) { AddLayoutError(errors_, code, location); }
    void Report(ErrorCode code, NodeLocation location) { AddLineError(errors_, code, location); }

    TextScanner scanner_;
    ValidationErrors& errors_;
    State state_ = State::Start;
    bool columnar_ = false;
    bool keepsUnrecognised_ = false;
    bool isBehindOpenSet_ = false;
    std::string_view setName_;
    std::string cutName_;
};

}  // namespace Zireru4
