#include "legacy/catalogue/model/catalogue.h"

#include <gtest/gtest.h>

#include "store/heap_fixture.h"

using namespace Legacy::Model;

namespace {

constexpr std::time_t kDay = 86'400;

TEST(Table, FindsTheFirstOfAnIdOrTheOneOfTheClassThatWasAskedFor) {
    HeapFixture heap;
    auto& messages = heap.Make<Catalogue>()->messages;
    messages.Add("TIDES", "HARBOR");
    messages.Add("TIDES", "RIVER");
    messages.Add("TIDES", "RIVER").name = "second";
    messages.Add("WEATHER", "");
    messages.Add("A NAME THAT IS TOO LONG FOR IT", "HARBOR");

    const auto find = [&](std::string_view id, std::string_view className) -> std::string {
        const Message* found = messages.Find(id, className);
        return found ? std::string(found->id) + "/" + std::string(found->className) + std::string(found->name)
                     : "-";
    };
    const struct {
        std::string_view id, className, found;
    } cases[] = {
        {"TIDES", "", "TIDES/HARBOR"},
        {"TIDES", "  ", "TIDES/HARBOR"},
        {"TIDES", "RIVER", "TIDES/RIVER"},
        {"TIDES  ", "RIVER   ", "TIDES/RIVER"},
        {"TIDES", "SEA", "-"},
        {"tides", "", "-"},
        {"WEATHER", "SEA", "WEATHER/"},
        {"A NAME THAT IS TOO LONG FOR IT", "HARBOR", "A NAME THAT IS TOO L/HARBOR"},
    };
    for (const auto& c : cases) EXPECT_EQ(find(c.id, c.className), c.found) << c.id << " " << c.className;
    EXPECT_EQ(messages.all.size(), 5u);
    EXPECT_EQ(messages.all.back()->id, "A NAME THAT IS TOO L");
}

TEST(ShortText, IsCutAtTheStartOfACharacter) {
    EXPECT_EQ(ShortText<4>("ab\u00E9d"), "ab\u00E9");
    EXPECT_EQ(ShortText<4>("abc\u00E9"), "abc");
    EXPECT_EQ((ShortText<8, 4>("abc\u00E9\u00E9")), "abc\u00E9");
    EXPECT_TRUE(ShortText<4>("").empty());
}

TEST(Message, IsValidOnWholeDaysAndWhileItIsActive) {
    constexpr std::time_t kNow = 1'700'000'000;
    const auto at = [&](int days) { return static_cast<std::uint32_t>(kNow + days * kDay); };
    const struct {
        std::uint32_t start, expiry;
        bool covered;
    } cases[] = {
        {0, 0, true},          {at(0) + 60, 0, true},  {at(2), 0, false},       {0, at(-2), false},
        {0, at(0) - 60, true}, {at(-2), at(-4), true}, {at(-4), at(-2), false},
    };
    for (const auto& [start, expiry, covered] : cases) {
        EXPECT_EQ(DatesCover({.startDate = start, .expiryDate = expiry}, kNow), covered)
            << start << " " << expiry;
    }
    EXPECT_TRUE(IsValidNow({.state = 1}));
    EXPECT_FALSE(IsValidNow({.state = 2}));
    EXPECT_FALSE(IsValidNow({.state = 0}));
}

}  // namespace
