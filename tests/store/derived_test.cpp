#include "store/derived.h"

#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "store/heap_fixture.h"

using namespace Store;

namespace {

struct Page {
    explicit Page(Heap* heap) : title(heap) {}

    Text title;
};

std::vector<std::string>& Ended() {
    static std::vector<std::string> ended;
    return ended;
}

struct Length {
    explicit Length(const Page& page) : value(page.title.View().size()) {}
    ~Length() { Ended().push_back("length"); }

    std::size_t value;
};

/// Refers to the other index, which is made first.
struct Heading {
    Heading(int number, const Page& page)
        : length(DerivedFrom<Length>(page)), text(std::to_string(number) + " " + std::string(page.title)) {}
    ~Heading() { Ended().push_back("heading of " + std::to_string(length.value)); }

    const Length& length;
    std::string text;
};

TEST(DerivedFrom, KeepsEachTypeOfIndexUntilTheStoreOfItsObjectGoes) {
    HeapFixture first, second;
    auto* const page = first.Make<Page>();
    page->title = "Weather";
    auto* const other = second.Make<Page>();

    const Heading& heading = DerivedFrom<Heading>(*page, 7);
    EXPECT_EQ(heading.text, "7 Weather");
    EXPECT_EQ(&DerivedFrom<Heading>(*page, 8), &heading);
    EXPECT_EQ(&DerivedFrom<Length>(*page), &heading.length);
    const Length& kept = DerivedFrom<Length>(*other);
    EXPECT_EQ(kept.value, 0u);

    page->title = "Tides";
    first.Forget();
    EXPECT_EQ(Ended(), (std::vector<std::string>{"heading of 7", "length"}));
    EXPECT_EQ(DerivedFrom<Length>(*page).value, 5u);
    EXPECT_EQ(&DerivedFrom<Length>(*other), &kept);
}

}  // namespace
