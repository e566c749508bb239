#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string_view>
#include <utility>

// Characters become tokens:
//
//     MSGID/HUT REPORT//     MSGID  /  HUT REPORT  //
//
// What a character means depends on where it stands. "//" ends a set, but in free text only at the end of a
// line; a line end is a part of a value, ends the row of a table, or means nothing.
//
// People indent messages, mail programs and old terminals cut lines anywhere, and join them. So blanks around
// a line and empty lines mean nothing, and what follows a line end or a "//" decides what it means: a marker,
// a set of the message, or something else.
//
//     MSGID/HUT REP      one field, as nothing begins behind the line end
//       ORT// BEDS/9/    a set behind the "//", which has been cut itself
//     /

namespace Zireru4 {

enum class TokenKind { None, End, LineEnd, FieldMarker, SetEnd, Text };

/// How far a text goes.
enum class ScanMode {
    Normal,     ///< to the next marker or line end
    MultiLine,  ///< over line ends, too, unless a marker follows them
    FreeText,   ///< to a "//" that a line end or a set follows; behind a ':' that is text, like other markers
};

/// Whether a word is the identifier of a set. It has no blanks around it.
using SetNames = std::function<bool(std::string_view word)>;

/// A place in the text of a message. Free text of several lines begins in the last of them, with the column
/// that it has in its first one.
struct TextPoint {
    std::uint32_t line = 1;    ///< from 1
    std::uint32_t column = 0;  ///< from 0
};

/// Cuts the text of a message into markers, line ends and the texts between them. A line end is one token
/// with the blanks and empty lines that follow it.
class TextScanner {
public:
    TextScanner(std::string_view text, SetNames isSet);

    bool Next();             ///< false behind the end
    void SkipToEndOfLine();  ///< adds the rest of the line to the token
    bool SkipToSet();        ///< to one that only blanks and markers separate from the token, in its line
    bool SkipToText();       ///< the same, whatever begins there
    bool JoinField();        ///< adds the next line, unless a marker or a set begins there
    bool JoinSetName();      ///< adds the next line when its first word completes the identifier of a set
    ScanMode SetMode(ScanMode mode) { return std::exchange(mode_, mode); }
    /// Of a table, whose rows are lines; 0 for other sets. While a row lacks cells, "//" with text behind it
    /// does not end the set.
    void SetColumns(std::size_t columns) { columns_ = columns, cells_ = 0; }

    ScanMode Mode() const { return mode_; }
    TokenKind Kind() const { return kind_; }
    bool AtEnd() const { return position_ >= text_.size(); }  ///< nothing is left behind the token
    std::string_view TokenText() const { return text_.substr(start_, position_ - start_); }
    std::string_view Rest() const { return text_.substr(start_); }  ///< from the token on
    TextPoint TokenStart() const { return tokenStart_; }
    TextPoint TokenEnd() const;
    /// How much of its line stands in front of the token, without blanks at the beginning.
    std::size_t PlaceInLine() const { return start_ - lineText_; }
    std::string_view FirstLineOfToken() const;  ///< of one that was joined; else all of it
    bool IsBeforeLineEnd() const { return !AtEnd() && IsLineEndAt(position_); }
    bool IsBeforeSetOrEnd() const { return IsSetOrEndAt(position_); }
    std::uint32_t LineOfTextBefore() const { return lineOfTextBefore_; }
    bool IsAtSet() const { return IsSetAt(start_); }
    bool IsAtSetName() const;

private:
    TokenKind ReadToken();
    TokenKind ReadText();
    TokenKind ReadFreeText();
    TokenKind ReadSetEnd();
    std::size_t FindLineEnd();
    std::size_t FindEndOfFreeText(std::size_t lineEnd) const;
    bool EndsFreeText(std::size_t behindMarkers) const;
    bool EndsLineAndText(std::size_t behindMarkers) const;
    void JoinLine();
    void PassLineEnds();
    void PassLineEnd();

    std::size_t BehindMarkers(std::size_t place) const;

    // What stands at a place of the text?
    bool IsLineEndAt(std::size_t place) const;  ///< or the end of the text
    bool IsMarkerAt(std::size_t place) const;
    bool IsSetAt(std::size_t place) const;
    bool IsSetNameCut(std::string_view word, std::size_t nextLine) const;
    bool IsValueCutAtBlank(std::size_t nextLine) const;
    bool IsSetOrEndAt(std::size_t place) const { return place == text_.size() || IsSetAt(place); }
    bool IsCutSetEndAt(std::size_t place, bool mayBeAddress = false) const;
    bool GoesOnInRow(std::size_t markers) const;
    std::size_t BehindRepeatedMarker(std::size_t marker) const;
    std::string_view WordAt(std::size_t place) const;
    std::size_t PassBlanks(std::size_t place) const;
    std::size_t PassSpace(std::size_t place) const;  ///< blanks and line ends

    std::string_view text_;
    SetNames isSet_;
    ScanMode mode_ = ScanMode::Normal;
    TokenKind kind_ = TokenKind::None;
    std::size_t start_ = 0;         ///< of the token
    std::size_t position_ = 0;      ///< behind the token
    std::size_t firstLineEnd_ = 0;  ///< the one over which the token was joined; npos when it was not
    TextPoint tokenStart_;
    std::uint32_t lineOfTextBefore_ = 1;
    std::uint32_t line_ = 1;     ///< the line in which `position_` lies
    std::size_t lineStart_ = 0;  ///< where columns are counted from
    std::size_t lineText_ = 0;   ///< behind the blanks there
    std::size_t columns_ = 0;
    std::size_t cells_ = 0;  ///< that have begun in the row
    // The next ones of both kinds, npos for none. A text without one of them is not searched for it again.
    std::size_t nextFeed_, nextReturn_;
};

}  // namespace Zireru4
