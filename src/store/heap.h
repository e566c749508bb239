#pragma once

#include <cstddef>
#include <functional>
#include <new>
#include <string>
#include <string_view>
#include <utility>

#include <boost/container/map.hpp>
#include <boost/container/string.hpp>
#include <boost/container/vector.hpp>
#include <boost/interprocess/indexes/iset_index.hpp>
#include <boost/interprocess/managed_external_buffer.hpp>
#include <boost/interprocess/mem_algo/rbtree_best_fit.hpp>
#include <boost/interprocess/offset_ptr.hpp>
#include <boost/interprocess/sync/mutex_family.hpp>

namespace Store {

namespace bip = boost::interprocess;

using HeapBuffer =
    bip::basic_managed_external_buffer<char, bip::rbtree_best_fit<bip::null_mutex_family>, bip::iset_index>;
/// The heap inside a store file. Every object of a store gets it as the first argument of its constructor.
using Heap = HeapBuffer::segment_manager;

/// Memory of a heap. The heap of a store that is open for writing grows when it is full, also while a list
/// grows.
void* Allocate(Heap* heap, std::size_t bytes);
void Free(Heap* heap, void* memory);

/// Makes an object in a heap: Make<SetFormat>(heap), Make<SegmentStructure>(heap, alternative).
template <class T, class... Args> T* Make(Heap* heap, Args&&... args) {
    return new (Allocate(heap, sizeof(T))) T(heap, std::forward<Args>(args)...);
}

/// Ends an object that lies in a heap by itself, as those that Make makes.
template <class T> void Destroy(Heap* heap, T* object) {
    object->~T();
    Free(heap, object);
}

/// How Allocate gets more room for a heap: `grow` makes it larger by that many bytes at least, at its place.
/// An empty function ends that.
void SetGrowth(Heap* heap, std::function<void(std::size_t bytes)> grow);

/// Not bip::allocator: that one compiles Boost's whole memory management into every source file.
template <class T> class HeapAllocator {
public:
    using value_type = T;
    using pointer = bip::offset_ptr<T>;

    HeapAllocator(Heap* heap) : heap_(heap) {}
    template <class U> HeapAllocator(const HeapAllocator<U>& other) : heap_(other.get_segment_manager()) {}

    pointer allocate(std::size_t count) { return static_cast<T*>(Allocate(heap_.get(), count * sizeof(T))); }
    void deallocate(const pointer& memory, std::size_t) { Free(heap_.get(), memory.get()); }
    Heap* get_segment_manager() const { return heap_.get(); }

    friend bool operator==(const HeapAllocator& a, const HeapAllocator& b) { return a.heap_ == b.heap_; }
    friend bool operator!=(const HeapAllocator& a, const HeapAllocator& b) { return a.heap_ != b.heap_; }

private:
    bip::offset_ptr<Heap> heap_;
};

/// A link between two objects of one store; holds in every process, at every address.
template <class T> using Ref = bip::offset_ptr<T>;
template <class T> using List = boost::container::vector<T, HeapAllocator<T>>;

/// A text in a store: written from std::string_view, read as std::string_view.
class Text {
public:
    // Boost takes an empty text without an address only as a range.
    explicit Text(Heap* heap, std::string_view text = {}) : characters_(text.begin(), text.end(), heap) {}
    Text& operator=(std::string_view text) {
        characters_.assign(text.begin(), text.end());
        return *this;
    }
    std::string_view View() const { return {characters_.data(), characters_.size()}; }
    operator std::string_view() const { return View(); }
    bool empty() const { return characters_.empty(); }
    friend bool operator==(const Text& text, std::string_view other) { return text.View() == other; }

private:
    boost::container::basic_string<char, std::char_traits<char>, HeapAllocator<char>> characters_;
};

/// Orders keys by their bytes; finds them by std::string_view, without making a text in the store.
struct TextLess {
    using is_transparent = void;
    bool operator()(std::string_view left, std::string_view right) const { return left < right; }
};
template <class K, class V, class Less = std::less<K>>
using Map = boost::container::map<K, V, Less, HeapAllocator<std::pair<const K, V>>>;
template <class V> using TextMap = Map<Text, V, TextLess>;

/// Of the structs of a store. A static_assert beside their root compares it, so that whoever changes one of
/// them thinks of the layout number. It does not see everything: a `bool` that fits into a gap between
/// members, or two that change places, leave the sum as it is, and need another layout number all the same.
template <class... Stored> inline constexpr std::size_t kTotalSize = (sizeof(Stored) + ...);

/// The heap in which a container lies, for adding to it.
template <class Container> Heap* HeapOf(const Container& container) {
    return container.get_allocator().get_segment_manager();
}

}  // namespace Store
