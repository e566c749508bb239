#include "store/heap.h"

#include <map>
#include <utility>

namespace Store {
namespace {

/// Of the stores that are open for writing. A heap without an entry keeps its size.
auto& Growths() {
    static auto& growths = *new std::map<const Heap*, std::function<void(std::size_t)>>;
    return growths;
}

}  // namespace

void* Allocate(Heap* heap, std::size_t bytes) {
    if (void* memory = heap->allocate(bytes, std::nothrow)) return memory;

    const auto growth = Growths().find(heap);
    if (growth != Growths().end()) growth->second(bytes);
    return heap->allocate(bytes);
}

void Free(Heap* heap, void* memory) {
    heap->deallocate(memory);
}

void SetGrowth(Heap* heap, std::function<void(std::size_t)> grow) {
    if (grow) {
        Growths()[heap] = std::move(grow);
    } else {
        Growths().erase(heap);
    }
}

}  // namespace Store
