#include "zireru4/store/definition/message_automata.h"

#include <algorithm>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "runtime/log_file.h"
#include "zireru4/store/definition/sample_message.h"

namespace Zireru4::Definition {
namespace {

using Transition = MessageAutomata::Transition;
using States = std::set<const MessageAutomata::State*>;

/// All states that can be reached without reading a set.
States WithEmptyMoves(States states) {
    std::vector<const MessageAutomata::State*> open(states.begin(), states.end());
    while (!open.empty()) {
        const MessageAutomata::State* state = open.back();
        open.pop_back();
        for (const Transition& move : state->transitions) {
            if (move.label && !move.label->IsSegmentStructure()) continue;
            if (states.insert(move.target).second) open.push_back(move.target);
        }
    }
    return states;
}

/// Whether the sets, in this order, are a whole message.
bool Accepts(const MessageAutomata& automaton, const std::string& sets) {
    States states = WithEmptyMoves({&automaton.GetStartState()});
    std::istringstream words(sets);
    for (std::string word; words >> word;) {
        States next;
        for (const MessageAutomata::State* state : states) {
            for (const Transition& move : state->transitions) {
                if (move.label && move.label->GetSetFormatName() == word) next.insert(move.target);
            }
        }
        states = WithEmptyMoves(std::move(next));
    }
    return std::any_of(states.begin(), states.end(), [](const auto* state) { return state->IsFinal(); });
}

std::string_view NameOf(const SegmentComponent* label) {
    if (!label) return {};
    return label->IsSegmentStructure() ? label->name.View() : label->GetSetFormatName();
}

/// Each state with its moves in their order: ">3" empty, "~3" skip, "A>3" reads A, "/S>3" ends segment S.
std::string Describe(const MessageAutomata& automaton) {
    std::ostringstream text;
    for (const MessageAutomata::State& state : automaton.GetStates()) {
        text << state.serial << ":";
        for (const Transition& move : state.transitions) {
            text << " " << (move.isSegmentEnd ? "/" : "") << NameOf(move.label) << (move.isSkip ? "~" : ">")
                 << move.target->serial;
        }
        text << "\n";
    }
    return text.str();
}

/// The words that open the lines of sets.
std::string SetsOf(std::string_view text) {
    std::string sets;
    while (!text.empty()) {
        sets += std::string(text.substr(0, text.find_first_of("/\n"))) + " ";
        text.remove_prefix(text.find("//\n") + 3);
    }
    return sets;
}

TEST(MessageAutomata, AcceptsTheSequencesOfSetsThatTheDefinitionAllows) {
    const LogFile log;
    DefinitionBuilder build;
    const auto choice = [&](const char* name, AlternativeKind kind) {
        return build.Message(name, {build.Set("A", {.required = true}),
                                    build.Choice(kind, {build.Set("X"), build.Set("Y"), build.Set("Z")}),
                                    build.Set("B", {.required = true})});
    };
    const struct {
        const MessageFormat* format;
        std::vector<std::string> accepted, refused;
    } cases[] = {
        {build.Message("Occurrences", {build.Set("ONE", {.required = true}), build.Set("OPTIONAL"),
                                       build.Set("MANY", {.required = true, .maximum = 2}),
                                       build.Set("ANY", {.maximum = -1})}),
         {"ONE MANY", "ONE OPTIONAL MANY MANY MANY ANY ANY"},
         {"", "ONE", "MANY", "ONE ONE MANY", "ONE OPTIONAL OPTIONAL MANY", "ONE ANY MANY"}},
        {build.Message("Segments",
                       {build.Segment("S", {build.Set("A", {.required = true}),
                                            build.Segment("T", {build.Set("B", {.required = true})},
                                                          {.required = true, .maximum = 1}),
                                            build.Set("C")})}),
         {"", "A B", "A B C A B", "A B A B C"},
         {"A", "B", "A B B", "A C", "A B C C"}},
        {build.Message("Followers", {build.Set("A", {.required = true}), build.Set("B", {.number = 998})}),
         {"A UNRECOG UNRECOG AMPN NARR NARR B", "A NARR"},
         {"UNRECOG A", "A NARR AMPN", "A B AMPN"}},
        {choice("One", AlternativeKind::OneRequired), {"A X B", "A Z B"}, {"A B", "A X Y B", "A X X B"}},
        {choice("AtMostOne", AlternativeKind::NoneRequired), {"A B", "A Y B"}, {"A X Y B", "A Y Y B"}},
        {choice("Unknown", AlternativeKind::Unknown), {"A B", "A Y B"}, {"A X Y B", "A Y Y B"}},
        {choice("AtLeastOne", AlternativeKind::AtLeastOneRequired),
         {"A X B", "A Z B", "A X X Z Z B", "A X Y Z B"},
         {"A B", "A Y X B", "A X Z Y B"}},
        {build.Message("Empty", {build.Set("A", {.required = true}), build.Choice(AlternativeKind::Plain, {}),
                                 build.Choice(AlternativeKind::OneRequired, {}), build.Set("B")}),
         {"A", "A B"},
         {"B"}},
    };
    for (const auto& c : cases) {
        const MessageAutomata automaton(*c.format);
        for (const std::string& sets : c.accepted) {
            EXPECT_TRUE(Accepts(automaton, sets)) << c.format->name.View() << ": " << sets;
        }
        for (const std::string& sets : c.refused) {
            EXPECT_FALSE(Accepts(automaton, sets)) << c.format->name.View() << ": " << sets;
        }
    }
    EXPECT_THAT(log.Messages(), testing::ElementsAre(testing::HasSubstr("unknown kind")));
}

// Which of several readings of a message wins depends on the numbers of the states and the order of the
// moves.
TEST(MessageAutomata, KeepsTheOrderOfStatesAndMoves) {
    DefinitionBuilder build;
    const auto set = [&](const char* name, bool required, int maximum = 1) {
        return build.Set(name, {.number = 998, .required = required, .maximum = maximum});  // no followers
    };
    const struct {
        const MessageFormat* format;
        std::string states;
    } cases[] = {
        {build.Message("Segment", {set("A", true), build.Segment("S", {set("B", true)})}),
         "0:\n1: >3\n2: >5\n3: A>2\n4: >0\n5: >7 ~4\n6: >9\n7: S>6\n8: >11\n9: B>8\n10: >7 >4\n11: /S>10\n"},
        {build.Message("Optional", {set("A", false), set("B", false, 5)}),
         "0:\n1: >3\n2: >7\n3: A>2 ~2\n4: >5 >6\n5: B>4\n6: >0\n7: >5 ~6\n"},
        {build.Message("Followers", {build.Set("P", {.required = true})}),
         "0:\n1: >3\n2: >0\n3: P>5\n4: >2\n5: >9 >2\n"
         "6: >7 >8\n7: UNRECOG>6\n8: >13\n9: >7 ~8\n"
         "10: >11 >12\n11: AMPN>10\n12: >17\n13: >11 ~12\n"
         "14: >15 >16\n15: NARR>14\n16: >4\n17: >15 ~16\n"},
        {build.Message("AtMostOne",
                       {build.Choice(AlternativeKind::NoneRequired, {set("X", false), set("Y", false)})}),
         "0:\n1: >3\n2: >0\n3: >5 >7 ~2\n4: >2\n5: X>4\n6: >2\n7: Y>6\n"},
        {build.Message("AtLeastOne", {build.Choice(AlternativeKind::AtLeastOneRequired,
                                                   {set("X", false), set("Y", false), set("Z", false)})}),
         "0:\n1: >3\n2: >0\n3: >7 >11 >15\n"
         "4: >5 >6\n5: Z>4\n6: >2\n7: >5\n"
         "8: >9 >10\n9: Y>8\n10: >2 >7\n11: >9\n"
         "12: >13 >14\n13: X>12\n14: >2 >7 >11\n15: >13\n"},
    };
    for (const auto& c : cases) {
        const MessageAutomata automaton(*c.format);
        EXPECT_EQ(Describe(automaton), c.states) << c.format->name.View();
        EXPECT_EQ(automaton.GetStartState().serial, 1) << c.format->name.View();
    }
}

TEST(MessageAutomata, AcceptsTheSampleMessage) {
    const SampleMessage sample;
    EXPECT_TRUE(Accepts(sample.format.GetAutomaton(), SetsOf(SampleMessage::kText)));
}

TEST(MessageAutomata, TransitionsAcceptComponentsByTheirNumber) {
    const SampleMessage sample;
    const SampleMessage other;
    const SegmentComponent* vehicles = sample.format.FindSegmentComponent(2);
    const Transition entry{.label = vehicles};
    const Transition end{.label = vehicles, .isSegmentEnd = true};
    const Transition empty;

    EXPECT_TRUE(entry.Accepts(other.format.FindSegmentComponent(2)));
    EXPECT_FALSE(entry.Accepts(sample.format.FindSegmentComponent(3)));
    EXPECT_FALSE(entry.Accepts(nullptr));
    EXPECT_FALSE(end.Accepts(vehicles));
    EXPECT_TRUE(empty.Accepts(nullptr));
    EXPECT_FALSE(empty.Accepts(vehicles));
}

}  // namespace
}  // namespace Zireru4::Definition
