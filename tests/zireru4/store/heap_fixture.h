#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <utility>

#include "zireru4/store/heap.h"

/// A heap in ordinary memory, for definitions that a test builds by hand:
///
///     HeapFixture heap;
///     auto* set = heap.Make<Zireru4::Definition::SetFormat>();
///
/// Everything in it goes with it.
class HeapFixture {
public:
    explicit HeapFixture(std::size_t size = 4'000'000)
        : memory_(new std::byte[size]), buffer_(Zireru4::bip::create_only, memory_.get(), size) {}
    HeapFixture(const HeapFixture&) = delete;
    HeapFixture& operator=(const HeapFixture&) = delete;

    Zireru4::HeapBuffer& Buffer() { return buffer_; }
    Zireru4::Heap* Get() { return buffer_.get_segment_manager(); }

    /// Makes an object in the heap, like MappedStore::Make.
    template <class T, class... Args> T* Make(Args&&... args) {
        return new (Zireru4::Allocate(Get(), sizeof(T))) T(Get(), std::forward<Args>(args)...);
    }

private:
    std::unique_ptr<std::byte[]> memory_;
    Zireru4::HeapBuffer buffer_;
};
