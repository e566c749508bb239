#pragma once

#include <cstddef>
#include <string_view>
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

}  // namespace Dunex::Engine
