#include "zireru4/message/set_placement.h"

#include <optional>
#include <random>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "zireru4/message/plain_placement.h"
#include "zireru4/store/definition/sample_message.h"

using namespace Zireru4;
using namespace Zireru4::Definition;

namespace {

/// Sets as the parser leaves them: "GENTEXT/NEWS" has a first field. Known are the places of sets that have
/// one only.
ParsedMessage Read(const MessageIndex& index, const std::vector<std::string_view>& lines) {
    ParsedMessage message;
    for (const std::string_view line : lines) {
        const std::size_t marker = line.find('/');
        const SetEntry* set = index.FindSet(line.substr(0, marker));
        if (!set) throw std::invalid_argument(std::string(line));
        message.sets.push_back({.format = set,
                                .place = set->places.size() == 1 ? set->places.front() : nullptr,
                                .firstField = static_cast<std::uint32_t>(message.fields.size()),
                                .fieldCount = marker == line.npos ? 0u : 1u,
                                .text = {},
                                .location = {}});
        if (marker != line.npos) {
            message.fields.push_back({.position = nullptr,
                                      .value = line.substr(marker + 1),
                                      .format = 0,
                                      .absent = false,
                                      .accepted = false,
                                      .location = {}});
        }
    }
    return message;
}

/// The number of the place of each set; for a special set also that of the set that it may follow.
std::string PlacesText(const MessageIndex& index, const std::vector<const PlaceEntry*>& places) {
    std::string text;
    for (const PlaceEntry* place : places) {
        text += text.empty() ? "" : " ";
        text += std::to_string(place->automatonNumber);
        for (const auto& [number, component] : index.Format().components) {
            const SetFormatPosition* set = component->AsSetPosition();
            if (!set) continue;
            for (const auto& follower : set->followers) {
                if (follower.get() == place->component) text += "@" + std::to_string(number);
            }
        }
    }
    return text;
}

std::string Place(const MessageIndex& index, const std::vector<std::string_view>& lines,
                  SetWindow window = {}) {
    ParsedMessage message = Read(index, lines);
    std::size_t stopped = 99;
    if (!PlaceSets(index, window, message, stopped)) return "stopped at " + std::to_string(stopped);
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
        format_ = build_.Message("M", {Piece(0), Piece(0), Piece(0)}, {"[2]F1A/NEWS/", "[4]F1A/LOST/"});
        index_.emplace(*format_);
    }

    const MessageIndex& Index() const { return *index_; }

    /// A right message, or one with a few mistakes.
    std::vector<std::string_view> Lines() {
        std::vector<std::string_view> lines;
        const MessageAutomata::State* state = &format_->GetAutomaton().GetStartState();
        while (!state->IsFinal() && lines.size() < 8) {
            const auto& transition =
                state->transitions[static_cast<std::size_t>(Below(state->transitions.size()))];
            if (transition.label && transition.label->AsSetPosition())
                lines.push_back(LineOf(*transition.label));
            state = transition.target;
        }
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
    std::string_view LineOf(const SegmentComponent& component) {
        constexpr std::string_view kGentexts[] = {"GENTEXT/NEWS", "GENTEXT/LOST", "GENTEXT/OTHER", "GENTEXT"};
        const std::string_view identifier = component.GetSetFormatName();
        return identifier == "GENTEXT" ? kGentexts[Below(4)] : identifier;
    }

    SegmentComponent* Set() {
        constexpr std::string_view kSets[] = {"A", "B", "C", "GENTEXT"};
        return build_.Set(kSets[Below(4)], {.number = Below(8) == 0 ? -1 : ++lastNumber_,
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

TEST(SetPlacement, FindsTheSamePlacesAsTryingAllWays) {
    int compared = 0;
    for (unsigned seed = 0; seed < 300; ++seed) {
        RandomMessage message(seed);
        for (int i = 0; i < 20; ++i) {
            const std::vector<std::string_view> lines = message.Lines();
            SetWindow window;
            if (message.Below(5) == 0) window = {.first = 1, .last = message.Below(6)};

            const ParsedMessage read = Read(message.Index(), lines);
            PlainPlacement plain(message.Index(), window, read.sets, read.fields);
            const auto expected = plain.Match();
            if (plain.HasGivenUp()) continue;
            ++compared;
            const std::string places = Place(message.Index(), lines, window);
            if (expected.empty() && !lines.empty()) {
                ASSERT_EQ(places.substr(0, 7), "stopped");
                continue;
            }
            std::string text;
            for (const std::string_view line : lines) text += std::string(line) + " ";
            ASSERT_EQ(places, PlacesText(message.Index(), expected)) << "seed " << seed << ": " << text;
        }
    }
    EXPECT_GT(compared, 3000);
}

}  // namespace
