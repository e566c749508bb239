#include "zireru4/message/text_scanner.h"

#include <algorithm>
#include <string>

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

constexpr bool EndsWord(char c) {
    return c == kMarker || IsLineEnd(c);
}

/// Most characters of a message are neither markers nor line ends, and sort behind them.
constexpr bool IsPlain(char c) {
    return static_cast<unsigned char>(c) > kMarker;
}

}  // namespace

TextScanner::TextScanner(std::string_view text, SetNames isSet)
    : text_(Ascii::TrimBufferEnd(text)), isSet_(std::move(isSet)), nextFeed_(text_.find('\n')),
      nextReturn_(text_.find('\r')) {
    PassLineEnds();
}

bool TextScanner::Next() {
    if (kind_ == TokenKind::End) return false;
    if (kind_ == TokenKind::Text) lineOfTextBefore_ = line_;
    start_ = position_;
    firstLineEnd_ = text_.npos;
    tokenStart_ = TokenEnd();
    kind_ = ReadToken();
    if (kind_ == TokenKind::Text) tokenStart_.line = line_;
    return true;
}

TextPoint TextScanner::TokenEnd() const {
    return {.line = line_, .column = static_cast<std::uint32_t>(position_ - lineStart_)};
}

std::string_view TextScanner::FirstLineOfToken() const {
    return text_.substr(start_, std::min(firstLineEnd_, position_) - start_);
}

bool TextScanner::IsAtSetName() const {
    return isSet_(Ascii::Trim(TokenText()));
}

void TextScanner::SkipToEndOfLine() {
    while (!AtEnd() && !IsLineEnd(text_[position_])) ++position_;
}

bool TextScanner::SkipToSet() {
    return IsSetAt(BehindMarkers(start_)) && SkipToText();
}

bool TextScanner::SkipToText() {
    const std::size_t text = BehindMarkers(start_);
    if (IsLineEndAt(text)) return false;
    position_ = text;
    return Next();
}

std::size_t TextScanner::BehindMarkers(std::size_t place) const {
    while (IsMarkerAt(place) || (place < text_.size() && IsBlank(text_[place]))) ++place;
    return place;
}

bool TextScanner::JoinField() {
    const bool endsLine = kind_ == TokenKind::Text && IsBeforeLineEnd();
    if (!endsLine && kind_ != TokenKind::LineEnd) return false;
    const std::size_t next = PassSpace(position_);
    if (IsMarkerAt(next) || (IsSetAt(next) && !(endsLine && IsValueCutAtBlank(next)))) return false;
    if (!endsLine) return Next();
    JoinLine();
    return true;
}

bool TextScanner::JoinSetName() {
    if (!IsBeforeLineEnd() || !IsSetNameCut(TokenText(), PassSpace(position_))) return false;
    JoinLine();
    return true;
}

void TextScanner::JoinLine() {
    firstLineEnd_ = std::min(firstLineEnd_, position_);
    PassLineEnds();
    position_ += WordAt(position_).size();
}

TokenKind TextScanner::ReadToken() {
    if (AtEnd()) return TokenKind::End;
    if (mode_ == ScanMode::FreeText) return ReadFreeText();
    if (!IsMarkerAt(position_)) return ReadText();
    const bool isDoubled = IsMarkerAt(position_ + 1);
    if (isDoubled ? !GoesOnInRow(position_) : IsCutSetEndAt(position_)) return ReadSetEnd();
    position_ = isDoubled ? BehindRepeatedMarker(position_) : position_ + 1;
    ++cells_;
    return TokenKind::FieldMarker;
}

TokenKind TextScanner::ReadText() {
    while (true) {
        position_ += WordAt(position_).size();
        if (AtEnd() || IsMarkerAt(position_)) return TokenKind::Text;
        if (mode_ != ScanMode::MultiLine || IsMarkerAt(PassSpace(position_))) break;
        PassLineEnds();
    }
    if (position_ != start_) return TokenKind::Text;
    PassLineEnds();
    cells_ = 0;
    return TokenKind::LineEnd;
}

/// Line by line, which keeps the number of the line.
TokenKind TextScanner::ReadFreeText() {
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
TokenKind TextScanner::ReadSetEnd() {
    position_ = PassBlanks(position_ + 1);
    if (IsBeforeLineEnd()) PassLineEnds();
    ++position_;
    return TokenKind::SetEnd;
}

std::size_t TextScanner::FindLineEnd() {
    if (nextFeed_ < position_) nextFeed_ = text_.find('\n', position_);
    if (nextReturn_ < position_) nextReturn_ = text_.find('\r', position_);
    return std::min({nextFeed_, nextReturn_, text_.size()});
}

/// Where the "//" stands that ends the text in this line; npos when there is none.
std::size_t TextScanner::FindEndOfFreeText(std::size_t lineEnd) const {
    const std::string_view line = text_.substr(0, lineEnd);
    const auto mayBeAddress = [&](std::size_t end) { return end > 0 && line[end - 1] == ':'; };
    std::size_t place = position_;
    while ((place = line.find(Standard::kSetTerminator, place)) != line.npos) {
        place = std::min(line.find_first_not_of(kMarker, place), line.size());
        const std::size_t end = place - Standard::kSetTerminator.size();  // of many markers the last two
        if (mayBeAddress(end) ? EndsLineAndText(place) : EndsFreeText(place)) return end;
    }
    // The last marker of the line may be the first half of a "//".
    const std::size_t last = line.find_last_not_of(" \t");
    const bool isMarker = last != line.npos && last >= position_ && line[last] == kMarker;
    return isMarker && IsCutSetEndAt(last, mayBeAddress(last)) ? last : text_.npos;
}

bool TextScanner::EndsFreeText(std::size_t behindMarkers) const {
    return IsLineEndAt(PassBlanks(behindMarkers)) || IsSetAt(behindMarkers);
}

/// Whether the line ends there, and a set or nothing follows.
bool TextScanner::EndsLineAndText(std::size_t behindMarkers) const {
    const std::size_t lineEnd = PassBlanks(behindMarkers);
    return IsLineEndAt(lineEnd) && IsSetOrEndAt(PassSpace(lineEnd));
}

/// To the first character of the next line that has one.
void TextScanner::PassLineEnds() {
    for (const std::size_t next = PassSpace(position_); position_ < next;) {
        if (IsLineEnd(text_[position_])) {
            PassLineEnd();
        } else {
            ++position_;
        }
    }
    lineText_ = position_;
}

/// CR, LF, CR LF, or CR CR LF, which some programs make of that.
void TextScanner::PassLineEnd() {
    const std::string_view rest = text_.substr(position_);
    position_ += rest.starts_with("\r\r\n") ? 3 : rest.starts_with("\r\n") ? 2 : 1;
    ++line_;
    lineStart_ = lineText_ = position_;
}

// ---- What stands at a place of the text?

bool TextScanner::IsLineEndAt(std::size_t place) const {
    return place >= text_.size() || IsLineEnd(text_[place]);
}

bool TextScanner::IsMarkerAt(std::size_t place) const {
    return place < text_.size() && text_[place] == kMarker;
}

/// The identifier may be cut, or alone on its line.
bool TextScanner::IsSetAt(std::size_t place) const {
    place = PassBlanks(place);
    const std::string_view word = WordAt(place);
    const std::size_t end = place + word.size();
    if (word.empty() || end == text_.size()) return false;
    const std::size_t next = PassSpace(end);
    return IsMarkerAt(next) ? isSet_(Ascii::TrimRight(word)) : IsSetNameCut(word, next);
}

bool TextScanner::IsSetNameCut(std::string_view word, std::size_t nextLine) const {
    const std::string_view rest = WordAt(nextLine);
    return !rest.empty() && IsMarkerAt(PassSpace(nextLine + rest.size())) &&
           isSet_(std::string(Ascii::TrimRight(word)).append(Ascii::TrimRight(rest)));
}

/// In front of a blank: then the next line begins with that one, and the line above with none. What follows
/// the blank may look like a set.
bool TextScanner::IsValueCutAtBlank(std::size_t nextLine) const {
    return IsBlank(text_[nextLine - 1]) && IsLineEnd(text_[nextLine - 2]) && lineText_ == lineStart_;
}

/// One marker ends the line, the other one begins the next, and a set or nothing follows. What may be an
/// address goes on when the set follows in that line.
bool TextScanner::IsCutSetEndAt(std::size_t place, bool mayBeAddress) const {
    const std::size_t lineEnd = PassBlanks(place + 1);
    if (lineEnd >= text_.size() || !IsLineEnd(text_[lineEnd])) return false;
    const std::size_t second = PassSpace(lineEnd);
    if (!IsMarkerAt(second)) return false;
    return EndsLineAndText(second + 1) || (!mayBeAddress && IsSetAt(second + 1));
}

/// Whether the row of a table lacks cells, and has text behind the two markers.
bool TextScanner::GoesOnInRow(std::size_t markers) const {
    if (cells_ >= columns_) return false;
    const std::size_t next = BehindMarkers(markers);
    return !IsLineEndAt(next) && !IsSetAt(next);
}

/// Of several markers each one but the last has an empty cell behind it. When the row has no column for them,
/// the marker was typed too often: all are one.
std::size_t TextScanner::BehindRepeatedMarker(std::size_t marker) const {
    const std::size_t end = std::min(text_.find_first_not_of(kMarker, marker), text_.size());
    std::size_t cells = cells_ + end - marker;
    for (std::size_t place = end;; ++place, ++cells) {
        place += WordAt(place).size();
        if (!IsMarkerAt(place) || IsMarkerAt(place + 1)) return cells <= columns_ ? marker + 1 : end;
    }
}

/// Up to the next marker or line end.
std::string_view TextScanner::WordAt(std::size_t place) const {
    std::size_t end = place;
    while (end < text_.size() && (IsPlain(text_[end]) || !EndsWord(text_[end]))) ++end;
    return text_.substr(place, end - place);
}

std::size_t TextScanner::PassBlanks(std::size_t place) const {
    while (place < text_.size() && IsBlank(text_[place])) ++place;
    return place;
}

std::size_t TextScanner::PassSpace(std::size_t place) const {
    while (place < text_.size() && (IsBlank(text_[place]) || IsLineEnd(text_[place]))) ++place;
    return place;
}

}  // namespace Zireru4
