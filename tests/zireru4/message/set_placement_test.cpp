#include "zireru4/message/set_placement.h"

#include <optional>
#include <random>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "zireru4/message/plain_placement.h"
#include "zireru4/message/set_parser.h"
#include "zireru4/store/definition/sample_message.h"

using namespace Zireru4;
using namespace Zireru4::Definition;

namespace {

/// Sets as the parser leaves them: "GENTEXT/NEWS" has a first field. Known are the places of sets that have
/// one only.
void Read(const MessageIndex& index, const std::vector<std::string_view>& lines, ParsedMessage& message) {
    using Dunex::Engine::MtfNodeKind;
    Dunex::Engine::GrowingTree::Level sets;
    for (const std::string_view line : lines) {
        const std::size_t marker = line.find('/');
        const SetEntry* set = index.FindSet(line.substr(0, marker));
        if (!set) throw std::invalid_argument(std::string(line));
        Dunex::Engine::GrowingTree::Level fields{message.tree.Append(sets, MtfNodeKind::Set, 0)};
        message.sets.push_back({set, set->places.size() == 1 ? set->places.front() : nullptr, fields.parent});
        if (marker != line.npos)
            message.tree.AppendValue(fields, MtfNodeKind::ElementalField, 0, 1, line.substr(marker + 1));
    }
}

/// The number of the place of each set; for a special set also that of the set that it may follow.
std::string PlacesText(const MessageIndex& index, const std::vector<const PlaceEntry*>& places) {
    std::string text;
    for (const PlaceEntry* place : places) {
        text += text.empty() ? "" : " ";
        text += std::to_string(place->automatNumber);
        for (const auto& [number, component] : index.Format().components) {
            const SetFormatPosition* set = component->AsSetPosition();
            if (!set || number >= kUnrecognisedSet) continue;
            for (const auto& follower : index.Format().GetAutomaton().FollowersOf(*set)) {
                if (&follower == place->component) text += "@" + std::to_string(number);
            }
        }
    }
    return text;
}

std::string Place(const MessageIndex& index, const std::vector<std::string_view>& lines,
                  SetWindow window = {}) {
    ParsedMessage message;
    Read(index, lines, message);
    std::size_t stopped = 99;
    if (!PlaceSets(index, window, message.sets, stopped)) return "stopped at " + std::to_string(stopped);
    std::vector<const PlaceEntry*> places;
    for (const ParsedSet& set : message.sets) places.push_back(set.place);
    return PlacesText(index, places);
}

/// A message of a few kinds of sets, most of them at several places, and sets to be placed in it.
class RandomMessage {
public:
    explicit RandomMessage(unsigned seed) : random_(seed) {
        FieldFormat* const word = build_.DefineField("WordType", build_.fields.Pattern("[A-Z]+", 1, 9));
        build_.DefineSet("GENTEXT", "GeneralText", {{"Subject", {word}}, {"Text", {build_.freeText}}});
        build_.DefineSet("A", "A", {{"Subject", {word}}});
        format_ = build_.Message("M", {Piece(0), Piece(0), Piece(0)}, {"[2]F1A/NEWS/", "[4]F1A/LOST/"});
        index_.emplace(*format_);
    }

    const MessageIndex& Index() const { return *index_; }

    std::vector<std::string_view> RightLines() {
        std::vector<std::string_view> lines;
        const MessageAutomata::State* state = &format_->GetAutomaton().GetStartState();
        while (!state->IsFinal()) {
            const auto& transition =
                state->transitions[static_cast<std::size_t>(Below(state->transitions.size()))];
            if (transition.label && transition.label->AsSetPosition())
                lines.push_back(LineOf(*transition.label));
            state = transition.target;
        }
        return lines;
    }

    /// Those of a short message, with up to four mistakes.
    std::vector<std::string_view> Lines() {
        std::vector<std::string_view> lines = RightLines();
        if (lines.size() > 8) lines.resize(8);
        for (int mistakes = Below(5); mistakes > 0; --mistakes) {
            const auto place = lines.begin() + Below(lines.size() + 1);
            const int number = Below(4) == 0 ? 995 + Below(3) : 1 + Below(format_->GetLastAutomatNumber());
            const PlaceEntry* other = index_->PlaceAt(number);
            if (place != lines.end() && Below(2) == 0) {
                lines.erase(place);
            } else if (lines.size() < 8 && other && other->setPosition) {
                lines.insert(place, LineOf(*other->component));
            }
        }
        return lines;
    }

    int Below(std::size_t limit) { return static_cast<int>(random_() % limit); }

private:
    /// With a value that is right at this place.
    std::string_view LineOf(const SegmentComponent& component) {
        constexpr std::string_view kLines[][4] = {
            {"GENTEXT/NEWS", "GENTEXT/LOST", "GENTEXT/OTHER", "GENTEXT"},
            {"A/NEWS", "A/LOST", "A/OTHER", "A"}};
        const std::string_view identifier = component.GetSetFormatName();
        if (identifier != "GENTEXT" && identifier != "A") return identifier;
        const std::string_view wanted = component.AsSetPosition()->GetAssignedValue(1);
        const int value = wanted == "NEWS" ? 0 : wanted == "LOST" ? 1 : Below(4);
        return kLines[identifier == "A"][value];
    }

    SegmentComponent* Set() {
        constexpr std::string_view kSets[] = {"A", "A", "B", "C", "D", "E", "GENTEXT"};
        return build_.Set(kSets[Below(7)], {.number = Below(8) == 0 ? -1 : 1 + Below(9),
                                            .required = Below(2) == 0,
                                            .maximum = Below(3) == 0 ? -1 : 1});
    }
    SegmentComponent* Component(int depth) {
        if (depth == 2 || Below(3) != 0) return Set();
        const Occurrence occurrence{.required = Below(2) == 0, .maximum = Below(2) == 0 ? 2147483646 : 1};
        return Below(2) == 0 ? build_.Segment("S", {Piece(depth + 1)}, occurrence)
                             : build_.Segment("S", {Piece(depth + 1), Piece(depth + 1)}, occurrence);
    }
    DefinitionBuilder::Piece Piece(int depth) {
        if (Below(4) != 0) return Component(depth);
        return build_.Choice(static_cast<AlternativeKind>(2 + Below(3)),
                             {Component(depth), Component(depth)});
    }

    std::mt19937 random_;
    int lastNumber_ = 0;
    DefinitionBuilder build_;
    MessageFormat* format_ = nullptr;
    std::optional<MessageIndex> index_;
};

/// False when the plain way takes too long.
bool IsComparedWithAllWays(const MessageIndex& index, const std::vector<std::string_view>& lines,
                           SetWindow window = {}) {
    ParsedMessage read;
    Read(index, lines, read);
    PlainPlacement plain(index, window, read.sets);
    const auto expected = plain.Match();
    if (plain.HasGivenUp()) return false;

    std::string text;
    for (const std::string_view line : lines) text += std::string(line) + " ";
    const std::string places = Place(index, lines, window);
    if (expected.empty() && !lines.empty()) {
        EXPECT_EQ(places.substr(0, 7), "stopped") << text;
    } else {
        EXPECT_EQ(places, PlacesText(index, expected)) << text;
    }
    return true;
}

TEST(MessageIndex, ListsThePlacesOfASetInTheOrderOfTheMessage) {
    DefinitionBuilder build;
    const MessageIndex index(
        *build.Message("M", {build.Set("A"), build.Segment("S", {build.Set("B"), build.Set("A")}),
                             build.Set("TEXT", {.number = kFreeTextNumber})}));
    EXPECT_EQ(PlacesText(index, index.FindSet("A")->places), "1 4");
    EXPECT_EQ(PlacesText(index, index.FindSet("AMPN")->places), "996@1 996@3 996@4 996");
}

TEST(SetPlacement, FindsTheSamePlacesAsTryingAllWays) {
    int compared = 0;
    for (unsigned seed = 0; seed < 200 && !HasFailure(); ++seed) {
        RandomMessage message(seed);
        for (int i = 0; i < 20; ++i) {
            SetWindow window;
            if (message.Below(5) == 0) window = {.first = 1, .last = message.Below(6)};
            if (IsComparedWithAllWays(message.Index(), message.Lines(), window)) ++compared;
        }
    }
    EXPECT_GT(compared, 2000);
}

/// True when each set may follow the one before it, has the value that rules want there, and none is missing.
bool IsRight(const MessageIndex& index, const std::vector<ParsedSet>& sets) {
    AutomatonMoves& moves = index.SetMoves();
    AutomatonMoves::Id states = moves.Closure(moves.Start());
    for (const ParsedSet& set : sets) {
        states = moves.Closure(moves.Step(states, *set.place->component));
        const std::string_view wanted = set.place->setPosition->GetAssignedValue(1);
        const std::string_view value = set.ValueOf(1).value_or("");
        if (states == 0 || (!wanted.empty() && !value.empty() && value != wanted)) return false;
    }
    return moves.HasEnd(states);
}

TEST(SetPlacement, FindsRightPlacesForAllSetsOfARightMessage) {
    for (unsigned seed = 0; seed < 500 && !HasFailure(); ++seed) {
        RandomMessage random(seed);
        for (int i = 0; i < 10; ++i) {
            std::string text;
            for (const std::string_view line : random.RightLines()) text += std::string(line) + "//\n";
            ParsedMessage message;
            ValidationErrors errors;
            std::size_t stopped = 0;
            EXPECT_TRUE(ParseSets(random.Index(), text, false, message, errors)) << text;
            EXPECT_TRUE(PlaceSets(random.Index(), {}, message.sets, stopped)) << text;
            EXPECT_TRUE(IsRight(random.Index(), message.sets)) << seed << ":\n" << text;
        }
    }
}

TEST(SetPlacement, GivesEachSetThePlaceThatFitsItsNeighbours) {
    DefinitionBuilder build;
    FieldFormat* const word = build.DefineField("WordType", build.fields.Pattern("[A-Z]+", 1, 9));
    build.DefineSet("GENTEXT", "GeneralText", {{"Subject", {word}}, {"Text", {build.freeText}}});
    // 1 HEAD; 2 Leg, repeats: 3 FROM, 4 NOTE, 5 TO, 6 its end; 7 NOTE; 8 and 9 GENTEXT; 10 END
    const MessageIndex index(*build.Message(
        "M",
        {build.Set("HEAD", {.number = 1, .required = true}),
         build.Segment("Leg", {build.Set("FROM", {.number = 2, .required = true}),
                               build.Set("NOTE", {.number = 3}), build.Set("TO", {.number = 4})}),
         build.Set("NOTE", {.number = 5}), build.Set("GENTEXT", {.number = 6}),
         build.Set("GENTEXT", {.number = 7}), build.Set("END", {.number = 8})},
        {"[6]F1A/NEWS/", "[7]F1A/LOST/"}));

    const struct {
        std::vector<std::string_view> lines;
        std::string_view places;
    } cases[] = {
        {{}, ""},
        {{"HEAD", "FROM", "NOTE", "TO", "NOTE"}, "1 3 4 5 7"},
        {{"HEAD", "FROM", "NOTE", "NOTE"}, "1 3 4 7"},
        {{"HEAD", "FROM", "NOTE", "FROM", "AMPN", "NOTE", "AMPN"}, "1 3 4 3 996@3 4 996@4"},
        {{"HEAD", "GENTEXT/LOST", "END"}, "1 9 10"},
        {{"HEAD", "GENTEXT/OTHER", "GENTEXT/NEWS", "END"}, "1 8 8 10"},
        {{"END", "HEAD", "NOTE"}, "10 1 7"},
    };
    for (const auto& [lines, places] : cases) EXPECT_EQ(Place(index, lines), places);

    EXPECT_EQ(Place(index, {"NOTE", "END"}, {.first = 5, .last = 8}), "7 10");
    EXPECT_EQ(Place(index, {"NOTE", "END"}, {.first = 6, .last = 8}), "stopped at 0");
}

TEST(SetPlacement, LeavesRequiredSetsAtTheirPlaces) {
    DefinitionBuilder build;
    // 1 HEAD; 2 Leg, repeats: 3 FROM, 4 NOTE, 5 its end; 6 NOTE; 7 TO; 8 NOTE
    const MessageIndex index(
        *build.Message("M", {build.Set("HEAD", {.number = 1, .required = true}),
                             build.Segment("Leg", {build.Set("FROM", {.number = 2, .required = true}),
                                                   build.Set("NOTE", {.number = 3})}),
                             build.Set("NOTE", {.number = 4, .required = true}),
                             build.Set("TO", {.number = 5}), build.Set("NOTE", {.number = 6})}));
    EXPECT_EQ(Place(index, {"HEAD", "FROM", "NOTE"}), "1 3 6");
    EXPECT_EQ(Place(index, {"HEAD", "FROM", "NOTE", "TO"}), "1 3 6 7");
    EXPECT_EQ(Place(index, {"HEAD", "FROM", "NOTE", "NOTE", "TO", "NOTE"}), "1 3 4 6 7 8");
    EXPECT_EQ(Place(index, {"FROM", "NOTE"}, {.first = 2, .last = 3}), "3 4") << "a segment alone";
}

TEST(SetPlacement, LooksPastOptionalPlacesAlsoBehindFreeText) {
    DefinitionBuilder build;
    FieldFormat* const word = build.DefineField("WordType", build.fields.Pattern("[A-Z]+", 1, 9));
    build.DefineSet("GENTEXT", "GeneralText", {{"Subject", {word}}, {"Text", {build.freeText}}});
    const MessageIndex index(*build.Message("M", {build.Set("GENTEXT"), build.Set("NOTE"), build.Set("END"),
                                                  build.Set("NOTE", {.required = true}),
                                                  build.Set("GENTEXT", {.required = true})}));
    EXPECT_EQ(Place(index, {"GENTEXT", "NOTE", "GENTEXT"}), "1 4 5");
}

TEST(SetPlacement, StopsAtASetThatNoMessageHas) {
    DefinitionBuilder build;
    build.DefineSet("TEXT", "Text", {{"Text", {build.freeText}}})->freeText = true;
    const MessageIndex index(*build.Message("M", {build.Set("TEXT")}));
    EXPECT_EQ(Place(index, {"TEXT", "AMPN"}), "stopped at 1") << "free text has no amplification";
}

TEST(SetPlacement, GetsThroughAnyNumberOfSetsThatCouldStandAtTwoLevels) {
    DefinitionBuilder build;
    const MessageIndex index(*build.Message(
        "M",
        {build.Set("A", {.number = 1, .maximum = -1}),
         build.Segment("S", {build.Set("B", {.number = 2}), build.Set("A", {.number = 3, .maximum = -1})})}));
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"A", " 1 1 1 1"}, {"AMPN", " 1 996@1 1 996@1"}, {"B", " 4 3 4 3"}};
    for (const auto& [other, places] : cases) {
        std::vector<std::string_view> lines;
        for (int i = 0; i < 100'000; ++i) lines.push_back(i % 2 == 0 ? "A" : other);
        EXPECT_TRUE(Place(index, lines).ends_with(places)) << other;
    }
}

TEST(SetPlacement, FindsTheRightWayBehindThoseThatWereGivenUp) {
    DefinitionBuilder build;
    // The last place is tried first. Behind it too many sets are out of order.
    const MessageIndex index(*build.Message(
        "M", {build.Set("A", {.number = 2, .required = true, .maximum = -1}), build.Set("A", {.number = 2}),
              build.Set("A", {.number = 1, .required = true})}));
    EXPECT_EQ(Place(index, std::vector<std::string_view>(7, "A")), "1 1 1 1 1 1 3");
}

TEST(SetPlacement, ComparesWaysThatDifferInTheLastSetOnly) {
    DefinitionBuilder build;
    const auto segment = [&](std::string_view name, SetFormatPosition* first, SetFormatPosition* last) {
        return build.Segment(name, {first, last}, {});
    };
    // 1 HEAD; 2 GO, or 3 Detour: 4 MAP, 5 GO; then 7 Out: 8 STOP, 9 END, or 11 Back: 12 STOP, 13 END
    SegmentStructure* const detour =
        segment("Detour", build.Set("MAP", {.required = true}), build.Set("GO", {.number = 1}));
    SegmentStructure* const out =
        segment("Out", build.Set("STOP", {.maximum = -1}), build.Set("END", {.number = 4}));
    SegmentStructure* const back =
        segment("Back", build.Set("STOP", {.maximum = -1}), build.Set("END", {.number = 3}));
    const MessageIndex index(*build.Message(
        "M", {build.Set("HEAD", {.required = true}),
              build.Choice(AlternativeKind::OneRequired, {build.Set("GO", {.number = 2}), detour}),
              build.Choice(AlternativeKind::OneRequired, {out, back})}));

    std::vector<std::string_view> lines(42, "STOP");
    lines.front() = "GO";
    lines.back() = "END";
    EXPECT_TRUE(IsComparedWithAllWays(index, lines));
    // The place of GO that is tried last passes over less. Out and Back have been compared by then.
    const std::string places = Place(index, lines);
    EXPECT_TRUE(places.starts_with("2 12 ") && places.ends_with(" 12 13")) << places;
}

}  // namespace
