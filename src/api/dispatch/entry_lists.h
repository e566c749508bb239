#pragma once

#include <memory>

namespace Dunex::Engine {

/// Moves the entries of a list behind those of another.
template <class Entry> void MoveBehind(std::unique_ptr<Entry>& list, std::unique_ptr<Entry> more) {
    std::unique_ptr<Entry>* end = &list;
    while (*end) end = &(*end)->next;
    *end = std::move(more);
}

}  // namespace Dunex::Engine
