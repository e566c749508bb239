#pragma once

#include <algorithm>
#include <string_view>
#include <utility>

#include "runtime/ascii.h"

namespace Legacy {

/// Where something stands in the host's text.
struct TextPlace {
    int line = 1;            ///< from 1
    std::size_t column = 0;  ///< how many bytes of the line stand before it
};

/// Walks through the lines of a text. They end with a line feed, perhaps with carriage returns in front.
class Lines {
public:
    /// `start` is where the text begins in that of the host.
    explicit Lines(std::string_view text, TextPlace start = {}) : text_(text), place_(start) {}

    bool Next() {
        const std::size_t last = std::exchange(begin_, next_);
        if (begin_ >= text_.size()) return false;
        if (begin_ > last && text_[begin_ - 1] == '\n')
            place_ = {place_.line + 1, 0};
        else
            place_.column += begin_ - last;
        // Of a line that was cut, the end is known.
        if (begin_ >= lineEnd_) lineEnd_ = std::min(text_.find('\n', begin_), text_.size() - 1) + 1;
        next_ = lineEnd_;
        line_ = text_.substr(begin_, lineEnd_ - begin_);
        if (line_.ends_with('\n')) line_.remove_suffix(1);
        while (line_.ends_with('\r')) line_.remove_suffix(1);
        return true;
    }

    /// Goes on behind so many bytes of the line.
    void Pass(std::size_t count) {
        line_.remove_prefix(count);
        begin_ += count;
        place_.column += count;
    }
    void PassBlanks() { Pass(line_.size() - Ascii::TrimLeft(line_).size()); }
    /// Cuts the line in two. What stands from `place` on is the next one, with the same number.
    void Cut(std::size_t place) {
        line_ = line_.substr(0, place);
        next_ = begin_ + place;
    }

    std::string_view Line() const { return line_; }
    std::size_t Begin() const { return begin_; }
    /// Where the line begins in the host's text.
    const TextPlace& Place() const { return place_; }
    int Number() const { return place_.line; }
    std::size_t Column() const { return place_.column; }
    /// False where the text ends without one.
    bool HasLineEnd() const { return begin_ + line_.size() < text_.size(); }
    /// The text from a place of it up to one of this line.
    std::string_view From(std::size_t begin, std::size_t place) const {
        return text_.substr(begin, begin_ + place - begin);
    }
    std::string_view FromHere() const { return text_.substr(begin_); }
    /// What stands behind the line.
    std::string_view Rest() const { return text_.substr(next_); }

private:
    std::string_view text_;
    std::string_view line_;
    std::size_t begin_ = 0, next_ = 0, lineEnd_ = 0;
    TextPlace place_;
};

}  // namespace Legacy
