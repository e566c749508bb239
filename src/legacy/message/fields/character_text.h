#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "runtime/characters.h"

namespace Legacy {

/// A text whose characters can be counted and cut out.
class CharacterText {
public:
    explicit CharacterText(std::string_view text) : text_(text) {
        if (CountCharacters(text) == text.size()) return;
        for (std::size_t i = 0; i < text.size(); ++i) {
            if (BeginsCharacter(text[i])) begins_.push_back(i);
        }
        begins_.push_back(text.size());
    }

    std::size_t Length() const { return begins_.empty() ? text_.size() : begins_.size() - 1; }
    std::string_view Part(std::size_t begin, std::size_t end) const {
        if (!begins_.empty()) {
            begin = begins_[begin];
            end = begins_[end];
        }
        return text_.substr(begin, end - begin);
    }

private:
    std::string_view text_;
    std::vector<std::size_t> begins_;  ///< empty when each character is a byte
};

}  // namespace Legacy
