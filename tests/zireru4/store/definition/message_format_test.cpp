#include "zireru4/store/definition/message_format.h"

#include <cstring>
#include <ctime>
#include <sstream>
#include <string>

#include <sys/mman.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "runtime/log_file.h"
#include "zireru4/store/definition/message_automata.h"
#include "zireru4/store/definition/sample_message.h"

namespace Zireru4::Definition {
namespace {

/// The names of the components by number: "1 A, 2 S, 3 B".
std::string Numbers(const MessageFormat& format) {
    std::ostringstream text;
    for (const auto& [number, component] : format.components) {
        text << (text.tellp() > 0 ? ", " : "") << number << " " << component->xmlName.View();
    }
    return text.str();
}

TEST(MessageFormat, NumbersItsComponentsInTheOrderOfTheDefinition) {
    const SampleMessage sample;
    const MessageFormat& format = sample.format;

    EXPECT_EQ(
        Numbers(format),
        "1 MessageIdentifier, 2 Vehicles, 3 Vehicle, 4 Stops, 5 Stop, 6 Load, 9 Road, 10 Ferry, 11 Remarks, "
        "995 Unrecognised, 996 Amplification, 997 Narrative");
    EXPECT_EQ(format.FindSegmentComponent(4)->GetLastAutomatNumber(), 7);
    EXPECT_EQ(format.FindSegmentComponent(2)->GetLastAutomatNumber(), 8);
    EXPECT_EQ(format.GetLastAutomatNumber(), 11);
}

TEST(MessageFormat, FindsItsPartsByEachOfTheirNumbers) {
    const SampleMessage sample;
    const MessageFormat& format = sample.format;

    EXPECT_EQ(format.FindSegmentComponent(5)->name, "STOP");
    EXPECT_EQ(format.FindSegmentComponent(7), nullptr);  // the end of a segment
    EXPECT_EQ(format.FindSegmentComponent(995), nullptr);
    EXPECT_EQ(format.FindSegmentComponent(996)->name, "AMPLIFICATION");

    EXPECT_EQ(format.FindComponentSetFormatPosition(5), format.FindSegmentComponent(5));
    EXPECT_EQ(format.FindComponentSetFormatPosition(4), nullptr);  // a segment
    EXPECT_EQ(format.FindComponentSetFormatPosition(995)->name, "UNRECOGNISED");

    EXPECT_EQ(format.FindSetFormatPosition(4)->name, "LOAD");
    EXPECT_EQ(format.FindSetFormatPosition(7), nullptr);
    EXPECT_EQ(format.FindSegmentStructure(2)->name, "Vehicles");
    EXPECT_EQ(format.FindSegmentStructure(3)->name, "Stops");
    EXPECT_EQ(format.FindSegmentStructure(4), nullptr);  // not the first set of its segment
}

/// The sample as another process has it: at another address, read-only, without the original.
class MappedSample {
public:
    MappedSample() {
        SampleMessage sample;
        const auto& heap = sample.build.heap.Buffer();
        size_ = heap.get_size();
        memory_ = ::mmap(nullptr, size_, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        std::memcpy(memory_, heap.get_address(), size_);
        ::mprotect(memory_, size_, PROT_READ);
        const auto offset =
            reinterpret_cast<const char*>(&sample.format) - static_cast<const char*>(heap.get_address());
        format_ = reinterpret_cast<const MessageFormat*>(static_cast<const char*>(memory_) + offset);
    }
    MappedSample(const MappedSample&) = delete;
    MappedSample& operator=(const MappedSample&) = delete;
    ~MappedSample() {
        ForgetDerived(memory_, size_);
        ::munmap(memory_, size_);
    }

    const MessageFormat& Format() const { return *format_; }

private:
    void* memory_;
    std::size_t size_;
    const MessageFormat* format_;
};

TEST(MessageFormat, IsReadInPlaceWhereverItsStoreIsMapped) {
    const MappedSample sample;
    const MessageFormat& format = sample.Format();
    const Standard& standard = *format.standard;

    EXPECT_EQ(standard.FindMessageFormat("TRIP", Report::No), &format);
    EXPECT_EQ(standard.Find(kSetById, "STOP", Report::No), format.FindSetFormatById("STOP"));
    EXPECT_EQ(standard.Find(kCompositeByName, "DayTimeType", Report::No)->Validate("121400"),
              ErrorCode::None);
    EXPECT_EQ(format.FindSetFormatPosition(1)->GetAssignedValue(1), "TRIP");
    EXPECT_EQ(format.FindComponentSetFormatPosition(5)->setFormat.get(), format.FindSetFormatById("STOP"));
    EXPECT_EQ(format.GetAutomaton().GetStates().size(),
              SampleMessage().format.GetAutomaton().GetStates().size());
}

/// Rules about a message of "1 [2 [3 4]*]* 5". Set 2 has two fields, set 4 those of a group.
TEST(MessageFormat, LeavesOutRulesThatNoMessageCouldKeep) {
    const struct {
        const char* rule;
        bool isKept;
    } cases[] = {
        {"[5]R", true},
        {"[99]R", false},
        {"[99]RP([1]@)", false},
        {"[99]R([1]@)", false},
        {"[99]P", true},
        {"[5]R([99]@)", true},
        {"[3]R", false},  // only in a segment
        {"[2S],A[3S],B[3]R", true},
        {"[3S],A[3]R", false},
        {"[2S],A[1]R", false},
        {"[1..2S],ZR", true},
        {"[1,2S],ZR", true},
        {"[3..8S],ZR", false},  // not in the message itself
        {"[2S],A[3..8S],ZR", true},
        {"[2S],A[4..8S],ZR", false},  // set 3 opens the segment
        {"[2S],A[2]F2R", true},
        {"[2S],A[2]F3R", false},
        {"[2S],A[2]F3EQ/X/", true},  // where there is none, there is nothing to compare
        {"[2S],A[3S],B[4]FG,ZR", true},
        {"[2S],A[3S],B[3]FG,ZR", false},
        {"[99]@=2", false},
        {"[99]@=2|0", true},
        {"[99]@=[5],Z", true},
        {"[99]@>1", false},
        {"[99]@<5", true},
        {"[996]R", true},  // an amplification may stand anywhere
    };
    DefinitionBuilder build;
    FieldFormat* const name = build.DefineField("NameType", build.fields.Pattern("[A-Z]", 1, 1));
    build.DefineSet("B", "B", {{"One", {name}}, {"Two", {name}}});
    build.DefineSet("D", "D", {{.name = "One", .formats = {name}, .inGroup = true}});
    for (const auto& [rule, isKept] : cases) {
        const auto set = [&](const char* id, int number) {
            return build.Set(id, {.number = number, .required = true});
        };
        SegmentStructure* const inner = build.Segment("T", {set("C", 3), set("D", 4)});
        MessageFormat* const format =
            build.Message("M", {set("A", 1), build.Segment("S", {set("B", 2), inner}), set("E", 5)}, {rule});
        EXPECT_EQ(format->rules.size(), isKept ? 1u : 0u) << rule;
    }
}

TEST(MessageFormat, LeavesOutManyRulesAsQuicklyAsItKeepsThem) {
    const auto measure = [](const std::string& rule) {
        DefinitionBuilder build;
        const std::clock_t begin = std::clock();
        const MessageFormat* const format =
            build.Message("M", {build.Set("A", {.number = 1})}, std::vector<std::string>(30'000, rule));
        return std::pair(std::clock() - begin, format->rules.size());
    };
    const auto [timeOfKept, kept] = measure("[1]R");
    const auto [timeOfOthers, others] = measure("[9]R");
    EXPECT_EQ(kept, 30'000u);
    EXPECT_EQ(others, 0u);
    EXPECT_LT(timeOfOthers, 10 * timeOfKept);
}

TEST(MessageFormat, OfSetsWithoutSequenceNumberFindsTheLast) {
    DefinitionBuilder build;
    const MessageFormat* format = build.Message("M", {build.Set("A"), build.Set("B")});
    EXPECT_EQ(format->FindSetFormatPosition(-1)->name, "B");
}

TEST(MessageFormat, ThatEndsWithASegmentEndsWithTheLastSetInIt) {
    DefinitionBuilder build;
    const auto set = [&](const char* name, int number) { return build.Set(name, {.number = number}); };
    const MessageFormat* format = build.Message(
        "M", {set("A", 1), build.Segment("S", {set("B", 2), build.Segment("T", {set("C", 3)})})});
    EXPECT_EQ(format->GetLastAutomatNumber(), 7);

    EXPECT_EQ(build.Message("Empty", {})->GetLastAutomatNumber(), 0);
}

TEST(MessageFormat, FindsSetFormatsByIdentifierAndFormatIdentifier) {
    DefinitionBuilder build;
    SetFormat* set = build.DefineSet("A", "SetA", {});
    set->formatIdentifier = "A-1";
    const MessageFormat* format = build.Message("M", {build.Set("A")});
    EXPECT_EQ(format->FindSetFormatById("A"), set);
    EXPECT_EQ(format->FindSetFormatById("A-1"), set);
    EXPECT_EQ(format->FindSetFormatById("a"), nullptr);
    EXPECT_EQ(format->FindSetFormatById("UNRECOG")->specialSetNumber, 995);
}

TEST(MessageFormat, TakesTheValuesThatItsRulesAssign) {
    DefinitionBuilder build;
    SetFormatPosition* first = build.Set("A", {.number = 4});
    SetFormatPosition* second = build.Set("A", {.number = 4});
    build.Message("M", {build.Segment("S", {first}), second},
                  {"[4]F2A/OLD/", "this is no rule", "[9]F1A/NOWHERE/", "[4]F2A/NEW/"});
    EXPECT_EQ(first->GetAssignedValue(2), "NEW");
    EXPECT_EQ(first->assignedValues.size(), 1u);
    EXPECT_EQ(first->GetAssignedValue(1), "");
    EXPECT_TRUE(second->assignedValues.empty());
}

TEST(MessageFormat, HasRoomForAsManyComponentsAsAMessageTreeCanNumber) {
    const LogFile log;
    DefinitionBuilder build;
    SegmentStructure* segment = build.Segment("S", {});
    const auto addSets = [&](int count) {
        for (int i = 0; i < count; ++i) {
            auto* alternative = build.heap.Make<Alternative>();
            alternative->components.push_back(build.Set("A", {.number = 998}));
            segment->alternatives.push_back(alternative);
        }
    };
    addSets(992);  // and two numbers for the segment
    EXPECT_EQ(build.Message("M", {segment})->GetLastAutomatNumber(), 994);
    addSets(1);
    try {
        build.Message("LARGE", {segment});
        FAIL();
    } catch (const ZOLT::Exception& error) {
        EXPECT_THAT(error.what(), testing::HasSubstr("LARGE"));
    }
}

}  // namespace
}  // namespace Zireru4::Definition
