#include "zireru4/store/definition/character_patterns.h"

#include <string>

#include <gtest/gtest.h>

#include "store/heap_fixture.h"

using namespace Zireru4;

namespace {

TEST(CharacterPatterns, AnXsdPatternBecomesAPatternForItsCharacters) {
    const struct {
        std::string xsdPattern, characterPattern;
    } cases[] = {
        {"", "."},
        {"[A-Z0-9 ]{1,12}", "[A-Z0-9 ]"},
        {"[A-Z]{2}[0-9]", "[A-Z]|[0-9]"},
        {"AB(C|D)", "[ABCD]"},
        {"X-Y", "[X\\-Y]"},
        {"-?[0-9]{1,2}\\.[0-9]", "[0-9]|[0-9]|[\\-]|[\\.]"},
        {"[\\]A]\\[+", "[\\]A]|[\\[]"},
        {"[\\\\]", "[\\\\]"},
        {"A\\\\*", "[A\\\\]"},
        {"^A", "[\\^A]"},
        {"[0-9]{1,2}.[0-9]", "[0-9]|[0-9]|[.]"},
        {"[A-Z", ""},
        {"A]", ""},
        {"[A]{2", ""},
        {"[]", ""},
    };
    for (const auto& c : cases) {
        const std::string adapted = AdaptRegularExpression(c.xsdPattern);
        EXPECT_EQ(adapted, c.characterPattern) << c.xsdPattern;
        // Fields that are derived from others get these patterns once more.
        if (adapted.empty() || adapted == ".") continue;
        EXPECT_EQ(AdaptRegularExpression(adapted), adapted);
    }
}

TEST(CharacterPatterns, IllegalCharactersAreListedOnceAndWhole) {
    HeapFixture heap;
    List<Text> patterns(heap.Get());
    for (const std::string_view pattern : {"[B-Z]", "[A]", "[B-Z]"})
        patterns.emplace_back(heap.Get(), pattern);
    EXPECT_EQ(JoinPatterns(patterns), "[A]|[B-Z]");
    EXPECT_EQ(IllegalCharactersText("A B1", patterns), "[space] 1");
    EXPECT_EQ(IllegalCharactersText("BABY", patterns), "");
    EXPECT_EQ(IllegalCharactersText("\xC3\x84-\xE2\x82\xAC-\xC3\x84", patterns), "- \xC3\x84 \xE2\x82\xAC");
}

}  // namespace
