#include <charconv>
#include <string>
#include <string_view>

#include <gtest/gtest.h>

#include "zireru4/message/processing.h"
#include "zireru4/store/definition/sample_message.h"

using namespace Zireru4;
using namespace Zireru4::Definition;
using Dunex::Engine::MtfNode;
using Dunex::Engine::OwnedTree;

namespace {

/// Reads "1 2{3 4{5}} 9": sets by their numbers, and segments with what they hold.
MtfNode* ReadLevel(std::string_view& text) {
    const OwnedTree holder(Dunex::Engine::CreateSegmentNode(0));
    while (!text.empty() && text.front() != '}') {
        int number = 0;
        const char* const end = std::from_chars(text.data(), text.data() + text.size(), number).ptr;
        text.remove_prefix(static_cast<std::size_t>(end - text.data()));
        if (text.starts_with('{')) {
            text.remove_prefix(1);
            MtfNode* const segment = holder->AddChild(Dunex::Engine::CreateSegmentNode(number));
            if (MtfNode* const inside = ReadLevel(text)) segment->AddChild(inside);
            text.remove_prefix(1);
        } else {
            holder->AddChild(Dunex::Engine::CreateSetNode(number));
        }
        if (text.starts_with(' ')) text.remove_prefix(1);
    }
    MtfNode* const first = holder->GetFirstChild();
    for (MtfNode* node = first; node; node = node->next) node->SetParent(nullptr);
    holder->firstChild = nullptr;
    return first;
}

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
    const OwnedTree tree(ReadLevel(message));
    return TakeText(ListGhosts(format, tree.get()));
}

struct Case {
    std::string_view message, ghosts;
};

TEST(Ghosts, StandWhereTheMessageCouldHoldMore) {
    const SampleMessage sample;
    const Case cases[] = {
        {"", "0:1-11"},
        {"1 9", "1:2-8 2:11-11"},
        {"1 2{3 4{5}} 9", "1:2-8 2:2-8[1:4-7 2:4-7[1:6-6]] 3:11-11"},
        {"1 2{3} 2{3} 9 11", "1:2-8 2:2-8[1:4-7] 3:2-8[1:4-7]"},
        {"1 11", "1:2-10"},
    };
    for (const auto& [message, ghosts] : cases) EXPECT_EQ(Ghosts(sample.format, message), ghosts) << message;
}

TEST(Ghosts, NeverComeBetweenASetOrSegmentAndItsRemarks) {
    const SampleMessage sample;
    const Case cases[] = {
        {"1 996 997 9 996", "3:2-8 5:11-11"},
        {"1 2{3} 996 997 9", "1:2-8 2:2-0[1:4-7] 4:2-8 5:11-11"},
        {"1 2{3 996 4{5}} 9", "1:2-8 2:2-8[2:4-7 3:4-7[1:6-6]] 3:11-11"},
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
        {"1 2{3} 7", "2:2-0[1:4-4] 2:6-6"},
        {"1 2{3} 996 7", "2:2-0[1:4-4] 3:2-0 3:6-6"},
        {"1 2{3 4} 6 7", "2:2-0 2:6-6 3:6-6"},
        {"1 2{3 4} 6 6 7", "2:2-0"},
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
    EXPECT_EQ(Ghosts(format, "1 5"), "1:3-4") << "a seat without its segment";
}

TEST(Ghosts, OfATreeThatIsNoSuchMessageAreListedAllTheSame) {
    const SampleMessage sample;
    for (const std::string_view message :
         {"11 1", "500 1", "500{3} 2 1{3} 9{} 996{}", "2{2{2{}}} 3 3 995 5"}) {
        EXPECT_NO_THROW(Ghosts(sample.format, message)) << message;
    }
}

}  // namespace
