#include "legacy/catalogue/answers/identification.h"

#include <gmock/gmock.h>

#include "support/opened_catalogue.h"

namespace Legacy {
namespace {

using testing::ElementsAre;
using testing::Key;

TEST(Identification, KnowsClassesByTheirOwnSetsAndThoseOfAllMessages) {
    Mission::File file;
    file.classes = {
        {.name = "TEXT", .type = "USMTF", .rows = {{.id = "MSGID"}, {.id = "DRILL"}, {.id = "MSGID"}}},
        {.name = "BITS", .type = "VMF"}};
    file.messages = {
        {.id = "A",
         .className = "TEXT",
         .rows = {{.id = "(START)"}, {.id = "TIME"}, {.id = "SHIP"}, {.id = "(END)"}}},
        {.id = "B", .className = "BITS", .rows = {{.id = "(START)"}, {.id = "TIME"}, {.id = "(END)"}}}};
    const OpenedCatalogue catalogue(file);
    const auto& classes = catalogue->Get<ClassIndex>(catalogue->Root()).Classes();
    ASSERT_EQ(classes.size(), 2u);
    EXPECT_TRUE(classes[0].binary);
    EXPECT_THAT(classes[0].identifyingSets, ElementsAre(Key("TIME")));
    EXPECT_FALSE(classes[1].binary);
    EXPECT_THAT(classes[1].identifyingSets, ElementsAre(Key("DRILL"), Key("MSGID"), Key("TIME")));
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
