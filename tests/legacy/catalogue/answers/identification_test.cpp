#include "legacy/catalogue/answers/identification.h"

#include <sstream>

#include <gmock/gmock.h>

#include "support/opened_catalogue.h"

namespace Legacy {
namespace {

using testing::ElementsAre;
using testing::Key;

/// "A B* [C] (D)": a set that repeats, one that may be missing, and a segment.
std::vector<Mission::Row> Rows(const std::string& sets) {
    std::vector<Mission::Row> rows;
    std::istringstream words(sets);
    for (std::string word; words >> word;) {
        const char first = word.front(), last = word.back();
        const auto isLetter = [](char c) { return 'A' <= c && c <= 'Z'; };
        std::string id = word;
        std::erase_if(id, [&](char c) { return !isLetter(c); });
        if (first == '(') rows.push_back({.id = "(START)", .occurrence = 'M', .repetition = '-'});
        rows.push_back(
            {.id = id, .occurrence = first == '[' ? 'O' : 'M', .repetition = last == '*' ? '*' : '-'});
        if (last == ')') rows.push_back({.id = "(END)", .occurrence = 'M', .repetition = '-'});
    }
    return rows;
}

TEST(Identification, KnowsClassesByMsgidTheirOwnSetsAndThoseOfAllMessages) {
    Mission::File file;
    file.classes = {{.name = "TEXT", .type = "USMTF", .rows = Rows("DRILL EXER DRILL")},
                    {.name = "BITS", .type = "VMF"}};
    file.messages = {{.id = "A", .className = "TEXT", .rows = Rows("(TIME) SHIP")},
                     {.id = "B", .className = "BITS", .rows = Rows("(TIME)")}};
    const OpenedCatalogue catalogue(file);
    const auto& classes = catalogue->Get<ClassIndex>(catalogue->Root()).Classes();
    ASSERT_EQ(classes.size(), 2u);
    EXPECT_TRUE(classes[0].binary);
    EXPECT_THAT(classes[0].identifyingSets, ElementsAre(Key("MSGID"), Key("TIME")));
    EXPECT_FALSE(classes[1].binary);
    EXPECT_THAT(classes[1].identifyingSets,
                ElementsAre(Key("DRILL"), Key("EXER"), Key("MSGID"), Key("TIME")));
}

TEST(Identification, TakesOtherSetsInPlaceOfMsgidWhereNoMessageHasOne) {
    const auto setsOf = [](const std::string& one, const std::string& other) {
        Mission::File file;
        file.classes = {{.name = "TEXT", .type = "USMTF", .rows = Rows("[EXER] TITLE")}};
        file.messages = {{.id = "A", .className = "TEXT", .rows = Rows(one)},
                         {.id = "B", .className = "TEXT", .rows = Rows(other)}};
        const OpenedCatalogue catalogue(file);
        std::string names;
        for (const auto& [name, set] :
             catalogue->Get<ClassIndex>(catalogue->Root()).Classes().front().setsInPlaceOfMsgid)
            names.append(name) += ' ';
        return names;
    };
    EXPECT_EQ(setsOf("HEADER SHIP REF* [RMKS] (LOAD)", "HEADER PILOT REF* [RMKS] (LOAD)"), "HEADER TITLE ");
    EXPECT_EQ(setsOf("MSGID SHIP", "HEADER SHIP"), "");
}

TEST(Identification, LooksForMessagesThatAreValidToday) {
    Mission::File file;
    file.classes = {{.name = "ANY"}};
    file.messages = {{.id = "OLD", .className = "ANY", .startDate = 1, .expiryDate = 100'000},
                     {.id = "NOW", .className = "ANY", .name = "NOW"},
                     {.id = "LATER", .className = "ANY", .startDate = 4'000'000'000},
                     // Of several forms one counts.
                     {.id = "FORMS", .className = "ANY", .startDate = 1, .expiryDate = 100'000},
                     {.id = "FORMS", .className = "ANY", .name = "NOW", .startDate = 100'000},
                     {.id = "FORMS", .className = "ANY", .startDate = 200'000}};
    const OpenedCatalogue catalogue(file);
    for (const auto& message : catalogue->Root().messages.all)
        EXPECT_EQ(IsCurrent(*catalogue, *message), message->name == "NOW") << message->id.View();
}

}  // namespace
}  // namespace Legacy
