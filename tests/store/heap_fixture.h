#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <utility>

#include "store/derived.h"
#include "store/heap.h"

/// A heap in ordinary memory, for definitions that a test builds by hand:
///
///     HeapFixture heap;
///     auto* set = heap.Make<Zireru4::Definition::SetFormat>();
///
/// Everything in it goes with it.
class HeapFixture {
public:
    explicit HeapFixture(std::size_t size = 4'000'000)
        : size_(size), memory_(new std::byte[size]), buffer_(Store::bip::create_only, memory_.get(), size) {}
    HeapFixture(const HeapFixture&) = delete;
    HeapFixture& operator=(const HeapFixture&) = delete;
    ~HeapFixture() { Forget(); }

    /// Ends what was derived from the objects.
    void Forget() { Store::ForgetDerived(memory_.get(), size_); }

    Store::HeapBuffer& Buffer() { return buffer_; }
    Store::Heap* Get() { return buffer_.get_segment_manager(); }

    /// Makes an object in the heap, like MappedStore::Make.
    template <class T, class... Args> T* Make(Args&&... args) {
        return new (Store::Allocate(Get(), sizeof(T))) T(Get(), std::forward<Args>(args)...);
    }

private:
    std::size_t size_;
    std::unique_ptr<std::byte[]> memory_;
    Store::HeapBuffer buffer_;
};
