#pragma once

#include <algorithm>
#include <deque>
#include <string>
#include <string_view>

#include <dunex/plain_types.h>

namespace Legacy {

/// The texts of a class that mark where sets end and lines go on.
struct Markers {
    explicit Markers(const CLASS_DEFINITION_T& messageClass)
        : endOfSet(messageClass.end_of_set_marker), continuation(messageClass.set_continuation),
          freeTextContinuation(messageClass.free_text_continuation) {}

    /// Where the set ends in a line: at the marker, or at the end of the line.
    std::size_t FindEnd(std::string_view line) const {
        return endOfSet.empty() ? line.size() : std::min(line.find(endOfSet), line.size());
    }

    std::string_view endOfSet, continuation, freeTextContinuation;
};

/// Walks through the lines of a text. They end with a line feed, with or without a carriage return in front.
class Lines {
public:
    explicit Lines(std::string_view text, int firstNumber = 1) : text_(text), number_(firstNumber - 1) {}

    bool Next() {
        begin_ = next_;
        if (begin_ >= text_.size()) return false;
        const std::size_t feed = std::min(text_.find('\n', begin_), text_.size());
        next_ = std::min(feed + 1, text_.size());
        line_ = text_.substr(begin_, feed - begin_);
        if (feed < text_.size() && line_.ends_with('\r')) line_.remove_suffix(1);
        ++number_;
        return true;
    }

    std::string_view Line() const { return line_; }
    int Number() const { return number_; }
    std::size_t Begin() const { return begin_; }
    /// The text from a place to the end of the line.
    std::string_view From(std::size_t begin) const {
        return text_.substr(begin, begin_ + line_.size() - begin);
    }
    /// What stands behind the line.
    std::string_view Rest() const { return text_.substr(next_); }

private:
    std::string_view text_;
    std::string_view line_;
    std::size_t begin_ = 0, next_ = 0;
    int number_;
};

/// Marks the places where lines were joined before the text came here.
inline constexpr char kDelete = 127;

/// The line without these marks. It is kept in `joined` when it has any.
inline std::string_view WithoutDeletes(std::string_view line, std::deque<std::string>& joined) {
    if (line.find(kDelete) == std::string_view::npos) return line;
    std::string& text = joined.emplace_back(line);
    std::erase(text, kDelete);
    return text;
}

}  // namespace Legacy
