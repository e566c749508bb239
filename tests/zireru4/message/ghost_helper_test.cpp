#include <string>
#include <string_view>

#include <gtest/gtest.h>

#include "zireru4/message/processing.h"
#include "zireru4/message/written_tree.h"
#include "zireru4/store/definition/sample_message.h"

using namespace Zireru4;
using namespace Zireru4::Definition;

namespace {

/// "1:2-8[...]": numbers 2 to 8 behind the first node, and what could stand in the segment before that place.
std::string TakeText(GHOST_ITEM_T* item) {
    std::string text;
    while (item) {
        if (!text.empty()) text += ' ';
        text += std::to_string(item->position) + ':' + std::to_string(item->first);
        text += '-' + std::to_string(item->last);
        if (item->children) text += '[' + TakeText(item->children) + ']';
        std::free(std::exchange(item, item->next));
    }
    return text;
}

std::string Ghosts(const MessageFormat& format, std::string_view message) {
    if (message.empty()) return TakeText(ListGhosts(format, nullptr).release());
    return TakeText(ListGhosts(format, WrittenTree(format, message).Root()).release());
}

struct Case {
    std::string_view message, ghosts;
};

TEST(Ghosts, StandWhereTheMessageCouldHoldMore) {
    const SampleMessage sample;
    const Case cases[] = {
        {"", "0:1-11"},
        {"1; 9", "1:2-8 2:11-11"},
        {"1; 2(3; 4(5)); 9", "1:2-8 2:2-8[1:4-7 2:4-7[1:6-6]] 3:11-11"},
        {"1; 2(3); 2(3); 9; 11", "1:2-8 2:2-8[1:4-7] 3:2-8[1:4-7]"},
        {"1; 11", "1:2-10"},
    };
    for (const auto& [message, ghosts] : cases) EXPECT_EQ(Ghosts(sample.format, message), ghosts) << message;
}

TEST(Ghosts, NeverComeBetweenASetOrSegmentAndItsRemarks) {
    const SampleMessage sample;
    const Case cases[] = {
        {"1; 996; 997; 9; 996", "3:2-8 5:11-11"},
        {"1; 2(3); 996; 997; 9", "1:2-8 2:2-0[1:4-7] 4:2-8 5:11-11"},
        {"1; 2(3; 996; 4(5)); 9", "1:2-8 2:2-8[2:4-7 3:4-7[1:6-6]] 3:11-11"},
    };
    for (const auto& [message, ghosts] : cases) EXPECT_EQ(Ghosts(sample.format, message), ghosts) << message;
}

TEST(Ghosts, LeaveOutWhatCannotComeAgain) {
    DefinitionBuilder build;
    FieldFormat* const word = build.DefineField("WordType", build.fields.Pattern("[A-Z]{1,9}", 1, 9));
    build.DefineSet("LIST", "List",
                    {{"Title", {word}}, {.name = "Item", .formats = {word}, .inGroup = true}});
    // 1 HEAD, 2 Crew once: 3 MEMBER, 4 TASK, 5 its end; 6 LIST twice; 7 END
    const MessageFormat& format = *build.Message(
        "M", {build.Set("HEAD"),
              build.Segment("Crew", {build.Set("MEMBER", {.required = true}), build.Set("TASK")}, {}),
              build.Set("LIST", {.maximum = 2}), build.Set("END")});
    const Case cases[] = {
        {"1; 2(3); 7", "2:2-0[1:4-4] 2:6-6"},
        {"1; 2(3); 996; 7", "2:2-0[1:4-4] 3:2-0 3:6-6"},
        {"1; 2(3; 4); 6; 7", "2:2-0 2:6-6 3:6-6"},
        {"1; 2(3; 4); 6; 6; 7", "2:2-0"},
    };
    for (const auto& [message, ghosts] : cases) EXPECT_EQ(Ghosts(format, message), ghosts) << message;
}

TEST(Ghosts, LeaveOutTheOtherChoices) {
    DefinitionBuilder build;
    // 1 HEAD; 2 WALK or 3 Ride: 4 TICKET, 5 SEAT, 6 its end
    const MessageFormat& format = *build.Message(
        "M", {build.Set("HEAD"),
              build.Choice(
                  AlternativeKind::OneRequired,
                  {build.Set("WALK"), build.Segment("Ride", {build.Set("TICKET"), build.Set("SEAT")}, {})})});
    EXPECT_EQ(Ghosts(format, "1"), "1:2-6");
    EXPECT_EQ(Ghosts(format, "1; 5"), "1:3-4") << "a seat without its segment";
}

TEST(Ghosts, OfATreeThatIsNoSuchMessageAreListedAllTheSame) {
    const SampleMessage sample;
    for (const std::string_view message :
         {"11; 1", "500; 1", "500(3); 2; 1(3); 9(); 996()", "2(2(2())); 3; 3; 995; 5"}) {
        EXPECT_NO_THROW(Ghosts(sample.format, message)) << message;
    }
}

}  // namespace
