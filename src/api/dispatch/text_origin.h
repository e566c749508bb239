#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <dunex/plain_types.h>

namespace Dunex::Engine {

/// Knows where the parts of a changed text come from.
class TextOrigin {
public:
    /// From `changed` on, characters are those from `original` on. Comes in the order of the changed text.
    void Add(std::size_t changed, std::size_t original);

    /// Gives errors of the changed text the lines and columns that they have in the original.
    void FindPlaces(std::string_view original, std::string_view changed, MSG_ERRORCODE_LIST_T* errors) const;

private:
    struct Part {
        std::size_t changed, original;
    };

    std::size_t OriginalOf(std::size_t changed) const;

    std::vector<Part> parts_;
};

/// A host's text and what repairs have made of it, one after the other.
class RepairedText {
public:
    explicit RepairedText(std::string_view text) : original_(text) {}

    /// Until the next repair.
    std::string_view Present() const { return TextBehind(repairs_.size()); }

    void Replace(std::string repaired, TextOrigin origin) {
        repairs_.push_back({std::move(repaired), std::move(origin)});
    }

    /// Gives errors of the present text the lines and columns that they have in the host's.
    void FindPlaces(MSG_ERRORCODE_LIST_T* errors) const {
        for (std::size_t i = repairs_.size(); i-- > 0;)
            repairs_[i].origin.FindPlaces(TextBehind(i), TextBehind(i + 1), errors);
    }

private:
    struct Repair {
        std::string text;
        TextOrigin origin;
    };

    std::string_view TextBehind(std::size_t repairs) const {
        return repairs == 0 ? original_ : std::string_view(repairs_[repairs - 1].text);
    }

    std::string_view original_;
    std::vector<Repair> repairs_;
};

}  // namespace Dunex::Engine
