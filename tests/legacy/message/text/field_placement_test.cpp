#include "legacy/message/text/field_placement.h"

#include <algorithm>
#include <ctime>
#include <random>
#include <utility>

#include <gtest/gtest.h>

#include "api/plain/error_codes.h"
#include "examples/catalogue/sample_catalogue.h"
#include "support/opened_catalogue.h"

// Which entry is each field? Compared with a search that tries all ways and remembers nothing.

namespace {

using namespace Legacy;

/// Entries and fields are told apart by nothing but their lengths.
class RandomSet {
public:
    explicit RandomSet(unsigned seed) : chance_(seed) {
        const int positions = Number(1, 5);
        const int groupStart = Number(0, 1) ? Number(1, positions) : 0;
        const int groupEnd = groupStart ? Number(groupStart, positions) : 0;
        int firstOfGroup = 0;
        for (int position = 1; position <= positions; ++position) {
            const char occurrence = "MMOOS"[Number(0, 4)];
            for (int alternatives = Number(1, 2); alternatives > 0; --alternatives) {
                Shared::FieldAlternative& entry = definition_.alternatives.emplace_back();
                entry.occurrence = occurrence;
                entry.position = position;
                entry.minimumLength = entry.maximumLength = Number(1, 3);
                const int number = static_cast<int>(definition_.alternatives.size());
                if (position == groupStart && firstOfGroup == 0) firstOfGroup = number;
                if (groupStart && groupStart <= position && position <= groupEnd) entry.group = firstOfGroup;
            }
        }
        definition_.positionCount = positions;
        definition_.firstRepeated = groupStart;
        definition_.lastRepeated = groupEnd;
        for (int count = Number(1, 7); count > 0; --count) {
            fields_.emplace_back().value =
                std::string_view("XXX").substr(0, static_cast<std::size_t>(Number(1, 3)));
        }
    }

    int Number(int from, int to) { return std::uniform_int_distribution(from, to)(chance_); }

    Shared::SetDefinition definition_;
    std::vector<ParsedField> fields_;

private:
    std::mt19937 chance_;
};

using Way = std::pair<int, std::vector<int>>;  ///< what is wrong, and the position of each field

Way BestWay(const SetGrammar& set, const std::vector<ParsedField>& fields, std::size_t field, int entry) {
    if (field == fields.size()) return {!set.MayEndBehind(entry), {}};
    const int left = static_cast<int>(fields.size() - field);
    Way best{left + 1, std::vector<int>(fields.size() - field)};
    bool isFirst = true;
    for (int next = 1, position = 0; next <= set.EntryCount(); ++next) {
        if (set.Entry(next).position == position || !set.MayFollow(entry, next)) continue;
        position = set.Entry(next).position;
        bool isWrong = true;
        for (int other = next; other <= set.EntryCount() && set.Entry(other).position == position; ++other) {
            isWrong &= set.Entry(other).minimumLength != static_cast<int>(fields[field].value.size());
        }
        Way way = BestWay(set, fields, field + 1, next);
        way.first += isWrong;
        way.second.insert(way.second.begin(), position);
        if (isFirst || way.first < best.first) best = std::move(way);
        isFirst = false;
    }
    return best;
}

TEST(FieldPlacement, FindsTheWayWithTheFewestErrors) {
    const OpenedCatalogue sample(SampleCatalogue());
    const Model::Class& messageClass = *sample->Root().classes.Find("HARBOR");
    for (unsigned seed = 0; seed < 20'000; ++seed) {
        RandomSet random(seed);
        const SetGrammar set(random.definition_);
        const Way expected = BestWay(set, random.fields_, 0, 0);

        std::list<std::string> joined;
        std::vector<Finding> found;
        PlaceFields({*sample, messageClass}, set, random.fields_, 0, joined, found);
        std::vector<int> positions;
        for (const ParsedField& field : random.fields_)
            positions.push_back(field.entry ? set.Entry(field.entry).position : 0);
        ASSERT_EQ(positions, expected.second) << seed;
        ASSERT_EQ(found.empty(), expected.first == 0) << seed;
    }
}

TEST(FieldPlacement, GivesFreeTextTheFieldsBehindIt) {
    const OpenedCatalogue sample(SampleCatalogue());
    Shared::SetDefinition definition;
    definition.positionCount = 3;
    definition.alternatives = {{.kind = 'E', .occurrence = 'M', .position = 1},
                               {.kind = 'E', .occurrence = 'S', .position = 2},
                               {.kind = 'F', .occurrence = 'M', .position = 3}};
    for (Shared::FieldAlternative& entry : definition.alternatives) {
        entry.minimumLength = entry.maximumLength = 2;
        entry.characterMask = 1;
    }
    const SetGrammar set(definition);
    const struct {
        std::vector<std::string_view> values;
        std::vector<std::pair<int, std::string_view>> placed;
    } cases[] = {
        {{"AA", "BB", "TEXT", "MORE"}, {{1, "AA"}, {2, "BB"}, {3, "TEXT/MORE"}}},
        {{"AA", "TEXT", "MORE", "END"}, {{1, "AA"}, {3, "TEXT/MORE/END"}}},
    };
    for (const auto& c : cases) {
        std::vector<ParsedField> fields;
        for (const std::string_view value : c.values) fields.emplace_back().value = value;
        std::list<std::string> joined;
        std::vector<Finding> found;
        PlaceFields({*sample, *sample->Root().classes.Find("HARBOR")}, set, fields, 0, joined, found);
        std::vector<std::pair<int, std::string_view>> placed;
        for (const ParsedField& field : fields) placed.emplace_back(field.entry, field.value);
        EXPECT_EQ(placed, c.placed);
        EXPECT_TRUE(found.empty());
    }
}

TEST(FieldPlacement, PassesOverHundredsOfPositionsQuickly) {
    constexpr int kPositions = 400;
    const OpenedCatalogue sample(SampleCatalogue());
    Shared::SetDefinition definition;
    definition.positionCount = kPositions;
    for (int position = 1; position <= kPositions; ++position) {
        definition.alternatives.push_back(
            {.occurrence = 'S', .position = position, .minimumLength = 1, .maximumLength = 1});
    }
    const SetGrammar set(definition);
    std::vector<ParsedField> fields(kPositions);
    for (ParsedField& field : fields) field.value = "X";
    fields.back().value = "XX";
    std::list<std::string> joined;
    std::vector<Finding> found;
    const std::clock_t begin = std::clock();
    PlaceFields({*sample, *sample->Root().classes.Find("HARBOR")}, set, fields, 0, joined, found);
    EXPECT_LT(std::clock() - begin, 20 * CLOCKS_PER_SEC);
    EXPECT_EQ(fields.back().entry, kPositions);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found.front().field_number, kPositions);
}

TEST(FieldPlacement, LeavesNoRequiredFieldEmpty) {
    Mission::File file = SampleCatalogue();
    std::ranges::find(file.classes, "HARBOR", &Mission::Class::name)->noDataMarker = 0;
    const OpenedCatalogue catalogue(file);
    Shared::SetDefinition definition;
    definition.positionCount = 3;
    definition.alternatives = {{.occurrence = 'S', .position = 1, .maximumLength = 5, .characterMask = 1},
                               {.occurrence = 'M', .position = 2, .maximumLength = 5, .characterMask = 1},
                               {.occurrence = 'O', .position = 3, .maximumLength = 5, .characterMask = 1}};
    const SetGrammar set(definition);
    std::vector<ParsedField> fields(2);
    fields.front().value = "ALPHA";
    std::list<std::string> joined;
    std::vector<Finding> found;
    PlaceFields({*catalogue, *catalogue->Root().classes.Find("HARBOR")}, set, fields, 0, joined, found);
    EXPECT_EQ(fields.front().entry, 2);
    EXPECT_TRUE(found.empty());
}

TEST(FieldPlacement, DoesNotRepeatTheColumnsOfARow) {
    const OpenedCatalogue sample(SampleCatalogue());
    Shared::SetDefinition definition;
    definition.type = 'C';
    definition.positionCount = definition.firstRepeated = definition.lastRepeated = 1;
    definition.alternatives = {{.position = 1, .group = 1}, {.position = 1, .group = 1}};
    const SetGrammar set(definition);
    std::vector<ParsedField> fields(2);
    std::list<std::string> joined;
    std::vector<Finding> found;
    PlaceFields({*sample, *sample->Root().classes.Find("HARBOR")}, set, fields, 0, joined, found);
    EXPECT_EQ(fields.front().entry, 1);
    EXPECT_EQ(fields.back().entry, 0);
    ASSERT_FALSE(found.empty());
    EXPECT_EQ(found.front().code, ErrorCode::TooManyFields);
}

}  // namespace
