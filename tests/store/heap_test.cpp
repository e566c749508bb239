#include "store/heap.h"

#include <cstring>

#include <gtest/gtest.h>

#include "store/heap_fixture.h"

using namespace Store;

namespace {

struct Page {
    explicit Page(Heap* heap) : title(heap), lines(heap), next(nullptr), notes(heap) {}

    Text title;
    List<Text> lines;
    Ref<Page> next;
    TextMap<Text> notes;
};

TEST(Heap, AnObjectWithTextsListsLinksAndMapsHoldsAtAnotherAddress) {
    constexpr std::size_t kSize = 100'000;
    HeapFixture heap(kSize);
    auto* first = heap.Make<Page>();
    first->title = "The first page";
    for (int line = 0; line < 100; ++line) {
        first->lines.emplace_back(HeapOf(first->lines), "line " + std::to_string(line));
    }
    first->next = heap.Make<Page>();
    first->next->title = "The second page, with a title too long to lie in the text itself";
    first->notes.emplace(Text(heap.Get(), "author"), Text(heap.Get(), "nobody"));

    const std::size_t offset =
        static_cast<std::size_t>(reinterpret_cast<char*>(first) - reinterpret_cast<char*>(heap.Get()));
    const std::unique_ptr<std::byte[]> elsewhere(new std::byte[kSize]);
    std::memcpy(elsewhere.get(), heap.Get(), kSize);
    std::memset(static_cast<void*>(heap.Get()), 0xAA, kSize);

    const auto* copy = reinterpret_cast<const Page*>(elsewhere.get() + offset);
    EXPECT_EQ(copy->title, "The first page");
    ASSERT_EQ(copy->lines.size(), 100u);
    EXPECT_EQ(copy->lines[99], "line 99");
    EXPECT_EQ(copy->next->title, "The second page, with a title too long to lie in the text itself");
    ASSERT_NE(copy->notes.find(std::string_view("author")), copy->notes.end());
    EXPECT_EQ(copy->notes.find(std::string_view("author"))->second, "nobody");
}

TEST(Heap, AFullHeapThatCannotGrowThrows) {
    HeapFixture heap(10'000);
    EXPECT_THROW(Allocate(heap.Get(), 20'000), bip::bad_alloc);
    EXPECT_NO_THROW(Allocate(heap.Get(), 5'000));
}

}  // namespace
