#include "runtime/mtf_tokenizer.h"

#include <utility>

namespace {

bool StartsWithMarker(std::string_view text, std::string_view marker) {
    return !marker.empty() && text.starts_with(marker);
}

bool IsLineEnd(char c) {
    return c == '\r' || c == '\n';
}

}  // namespace

MtfTokenizer::MtfTokenizer(std::string_view text, std::string fieldMarker, std::string endOfSetMarker,
                           std::string setContinuation)
    : text_(text), fieldMarker_(std::move(fieldMarker)), endOfSetMarker_(std::move(endOfSetMarker)),
      setContinuation_(std::move(setContinuation)), firstOfField_(fieldMarker_.c_str()[0]),
      firstOfEndOfSet_(endOfSetMarker_.c_str()[0]) {}

bool MtfTokenizer::Next() {
    if (kind_ == TokenKind::End) return false;

    const TokenKind previous = kind_;
    const std::string_view rest = text_.substr(position_);
    const auto take = [&](TokenKind kind, std::size_t length) {
        kind_ = kind;
        start_ = position_;
        position_ += length;
        return true;
    };

    if (rest.empty()) return take(TokenKind::End, 0);
    if (previous == TokenKind::LineEnd && StartsWithMarker(rest, setContinuation_)) {
        return take(TokenKind::SetContinuation, setContinuation_.size());
    }
    if (StartsWithMarker(rest, endOfSetMarker_)) return take(TokenKind::EndOfSet, endOfSetMarker_.size());
    if (endOfSetMarker_.empty() && IsLineEnd(rest.front()) && previous != TokenKind::EndOfSet) {
        return take(TokenKind::EndOfSet, 0);
    }
    if (StartsWithMarker(rest, fieldMarker_)) return take(TokenKind::FieldMarker, fieldMarker_.size());
    if (IsLineEnd(rest.front())) return take(TokenKind::LineEnd, rest.starts_with("\r\n") ? 2 : 1);

    std::size_t length = 1;
    while (length < rest.size() && !EndsText(rest.substr(length))) ++length;
    return take(TokenKind::Text, length);
}

bool MtfTokenizer::EndsText(std::string_view rest) const {
    const char c = rest.front();
    if (c != firstOfEndOfSet_ && c != firstOfField_) return IsLineEnd(c);
    return IsLineEnd(c) || StartsWithMarker(rest, endOfSetMarker_) || StartsWithMarker(rest, fieldMarker_);
}

std::string_view MtfTokenizer::TokenText() const {
    return text_.substr(start_, position_ - start_);
}
