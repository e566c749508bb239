#pragma once

#include <utility>

#include <dunex/shared_resource.h>

namespace Dunex::Engine {

/// Moves the entries of a list behind those of another.
template <class Entry> void MoveBehind(ObjectHandle<Entry>& list, ObjectHandle<Entry>& more) {
    Entry* const moved = std::exchange(more.slot(), nullptr);
    if (!list) {
        list.slot() = moved;
        return;
    }
    Entry* last = list.get();
    while (last->next) last = last->next.get();
    last->next.reset(moved);
}

}  // namespace Dunex::Engine
