#include <algorithm>
#include <set>
#include <sstream>

#include <gmock/gmock.h>

#include "legacy/message/random_definition.h"
#include "legacy/message/short_message.h"
#include "legacy/message/text/set_placement.h"

namespace {

using namespace Legacy;
using ::testing::ElementsAre;

/// Names of sets, some with the value of their first field: "UNIT TIME=A". An unknown name is an unrecognised
/// set.
ParsedMessage Parsed(const MessageGrammar& grammar, std::string_view text) {
    ParsedMessage message;
    std::istringstream names{std::string(text)};
    for (std::string name; names >> name;) {
        const std::string_view word = message.joined.emplace_back(name);
        const std::size_t length = std::min(word.find('='), word.size());
        SetLine& set = message.sets.emplace_back();
        set.identifier = word.substr(0, length);
        set.set = grammar.FindSet(set.identifier);
        if (!set.set) set.set = grammar.FindSet("UNRECOG");
        set.ordinal = set.firstLine = static_cast<int>(message.sets.size());
        if (length < word.size()) set.fields.emplace_back().value = word.substr(length + 1);
    }
    return message;
}

/// The rows of the sets with their segments, as "1 (4 5) (4 6 996)". A "?" stands behind sets that are not
/// accepted, errors follow as "34:SET@segment".
std::string Describe(const ParsedMessage& message, const std::vector<Finding>& found) {
    std::ostringstream text;
    std::vector<const Segment*> open;
    const char* blank = "";
    for (const SetLine& set : message.sets) {
        std::vector<const Segment*> around;
        for (const Segment* s = set.place.segment; s; s = s->parent) around.insert(around.begin(), s);
        const auto common = std::ranges::mismatch(open, around);
        for (auto closed = common.in1; closed != open.end(); ++closed) text << ')';
        text << blank;
        for (auto opened = common.in2; opened != around.end(); ++opened) text << '(';
        text << set.place.row << (set.place.accepted ? "" : "?");
        open = around;
        blank = " ";
    }
    text << std::string(open.size(), ')');
    for (const Finding& finding : found) {
        text << ' ' << static_cast<int>(finding.code) << ':' << finding.set_name;
        if (!finding.segment_name.empty()) text << '@' << finding.segment_name << finding.segment;
    }
    return text.str();
}

std::string Place(const ShortMessage& definition, std::string_view sets, int first = 0, int last = 0) {
    const MessageGrammar grammar = definition.Grammar();
    ParsedMessage message = Parsed(grammar, sets);
    std::vector<Finding> found;
    SetPlacement(grammar, message, PartOf(grammar, first, last)).Place(true, found);
    return Describe(message, found);
}

TEST(SetPlacement, PutsEachSetWhereAReaderOfTheDefinitionWouldPutIt) {
    struct Case {
        const char *definition, *sets, *places;
    };
    const Case cases[] = {
        {"A B? C*", "A C C", "1 3 3"},
        {"A B? C? B (D B?)* B?", "A B", "1 4"},
        {"A B? C? B (D B?)* B?", "A B B", "1 2 4"},
        {"A B? C? B (D B?)* B?", "A B D B D", "1 4 (6 7) (6)"},
        // rows 2 to 5
        {"A (B C?)* C", "A B B C C", "1 (3) (3 4) 6"},
        {"A (B C?)* C", "A B C", "1 (3) 6"},
        {"A ((B C?)+ D?)* E", "A B C B D B E", "1 ((4 5) (4) 7) ((4)) 9"},
        // the first set of a segment opens it, also when it is optional; alternatives exclude each other
        {"(A? B)+", "A B", "(2 3)"},
        {"((A)? B? (C D)? E)+", "C D E A E", "((7 8) 10) ((3) 10)"},
        {"((A) B?|C? D?)* B?", "A D B", "((3) 7) 9"},
        {"(A?|B? C?)*", "A C B C", "(2 4) (3 4)"},
        {"(A?|B? C?)*", "A B", "(2) (3)"},
        {"(A|B C?)*", "A C B C", "(2 4) (3 4)"},
        // choices of their own, of which one must come
        {"X A|B Y? C?|D? Z", "X B D Z", "1 3 6 7"},
        {"X A|B Y? C?|D? Z", "X A Y Z", "1 2 4 7"},
        // free order: mandatory members change places, and segments are members
        {"X {A B C?} Y", "X B A Y", "1 3 2 5"},
        {"X {A B C?} Y", "X C B A Y", "1 4 3 2 5"},
        {"{A? (B C?)* D?} E?", "D B C B A E", "6 (3 4) (3) 1 7"},
        {"(H {A B})*", "H B A H A B", "(2 4 3) (2 3 4)"},
        // a member that repeats can also begin the next segment
        {"({A* B?})*", "A B A B", "(2 3 2) (3)"},
        {"({A+ B})*", "A A B A B", "(2 2 3) (2 3)"},
        // one name at many rows
        {"A T? B? T? C? T", "A T C T", "1 2 5 6"},
        {"A T? B? T? C? T", "A T", "1 6"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(Place(ShortMessage(c.definition), c.sets), c.places) << c.definition;
}

TEST(SetPlacement, SaysWhatIsMissingOrOutOfOrder) {
    struct Case {
        const char *definition, *sets, *places;
    };
    const Case cases[] = {
        {"A B C?", "A C", "1 3? 30:B"},
        {"A B C?", "A", "1 30:B"},
        {"A (B C)+ D", "A D", "1 6? 32:B"},
        {"A (B C D?)* E", "A B E", "1 (3) 7? 30:C@B2"},
        {"A (B C D?)* E", "A B C B D E", "1 (3 4) (3 5?) 7? 30:C@B4"},
        {"A (B C D)* E", "A B C B C D E", "1 (3 4) (3? 4? 5?) 7? 30:D@B2"},
        // wrong order is one error, and nothing is missing then
        {"A B C D", "A C B D", "1 3 2? 4? 34:B"},
        {"A B C D", "B A C D", "2 1? 3? 4? 34:A"},
        {"A B? C", "A B B C", "1 2 2? 3? 34:B"},
        {"X {A B C?} Y", "X B Y", "1 3 5? 30:A"},
        {"X A|B Y", "X Y", "1 4? 30:A"},
        {"X A|B Y", "X A B Y", "1 2 3? 4? 34:B"},
        {"X {A B} Y", "X B Y", "1 3 4? 30:A"},
        {"({A B?})*", "B A B", "(3 2) (3) 30:A@A3"},
        {"X Y {Z (W)?} V", "X W Z V", "1 (5?) 3? 7? 30:Y"},
        {"X {(A B? C D?)* E?}", "X A D", "1 (3 6?) 30:C@A2"},
        {"X {A (B C)*} Y", "X B A Y", "1 (4) 2? 7? 30:C@B2"},
        {"X {(B C) A} Y", "X A C Y", "1 6 (4?) 7? 30:B@B3"},
        {"X (B C)|A Y", "X B Y", "1 (3) 7? 30:C@B2"},
        // what stands behind keeps its place: a set that opens a segment begins the next one
        {"A B (C)* D", "A C C D", "1 (4?) (4?) 6? 30:B"},
        {"A B (C|D E?)*", "A C D E D", "1 (4?) (5? 6?) (5?) 30:B"},
        {"A B ((C D?) E?)*", "A C D E C", "1 ((5? 6?) 8?) ((5?)) 30:B"},
        {"A B (C D E)*", "A C E D C D D E", "1 (4? 6?) (5?) (4? 5? 5? 6?) 30:B"},
        {"A B (C D E)*", "A C D E D E", "1 (4? 5? 6?) (5? 6?) 30:B"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(Place(ShortMessage(c.definition), c.sets), c.places) << c.definition;
}

TEST(SetPlacement, LeavesInformationOutsideTheRows) {
    const InformationSets information{"AMPN", "NARR", "RMKS", 1};
    const ShortMessage message("A (B C?)* D? (E)*", information);
    struct Case {
        const char *sets, *places;
    };
    const Case cases[] = {
        {"A AMPN B AMPN C NARR B D", "1 996 (3 996 4 997) (3) 6"},
        {"A WHAT B", "1 995 (3)"},
        {"A RMKS B", "1 998 (3)"},
        {"A B RMKS", "1 (3) 998? 34:RMKS"},
        {"AMPN A", "996? 1? 34:AMPN"},
        {"A AMPN AMPN", "1 996 996? 34:AMPN"},
    };
    for (const Case& c : cases) EXPECT_EQ(Place(message, c.sets), c.places) << c.sets;
    // Remarks belong to the segments that go on behind them.
    const ShortMessage late("A (B (C)* D?)*", {"AMPN", "NARR", "RMKS", 5});
    EXPECT_EQ(Place(late, "A B C RMKS D"), "1 (3 (5) 998 7)");
    EXPECT_EQ(Place(late, "A B C RMKS"), "1 (3 (5)) 998");
    // A class needs no set for remarks to have the others, and lines that are no set.
    EXPECT_EQ(Place(ShortMessage("A (B C?)*", {"AMPN", "NARR"}), "A AMPN WHAT B NARR C"),
              "1 996 995 (3 997 4)");
    // With a row of their own they stand only there, and are to blame for what comes behind.
    EXPECT_EQ(Place(ShortMessage("A B? RMKS?", {"AMPN", "", "RMKS", 1}), "A RMKS B"), "1 3? 2? 34:RMKS");
}

TEST(SetPlacement, ReadsAPartOfAMessage) {
    const ShortMessage message("A (B C (D E)* F?)* G H? A?");
    EXPECT_EQ(Place(message, "D E D E", 5, 8), "((6 7) (6 7))");
    EXPECT_EQ(Place(message, "C D E", 4, 9), "(4 (6 7))");
    EXPECT_EQ(Place(message, "G H A", 11, 11), "11 12 13");
    EXPECT_EQ(Place(message, "A G", 2, 0), "13 11? 34:G");
    EXPECT_EQ(Place(message, "A B C", 1, 2), "1 (3 4) 30:G");
    EXPECT_EQ(Place(ShortMessage("A B|C|D E"), "D E", 4, 5), "4 5");
    // Of sets in any order, those before the part have come.
    const ShortMessage anyOrder("X {A B (C D E)+ F} Y");
    EXPECT_EQ(Place(anyOrder, "F C D E B Y", 3, 10), "9 (5 6 7) 3 10");
    EXPECT_EQ(Place(anyOrder, "C D E F Y", 5, 10), "(5 6 7) 9 10");
    EXPECT_EQ(Place(anyOrder, "D E F Y", 6, 10), "(6 7) 9 10");
}

TEST(SetPlacement, ChoosesTheRowWhoseForcedValuesAgree) {
    Shared::SetDefinition time{.sfi = "T", .positionCount = 1, .alternatives = {{.position = 1}}};
    ShortMessage message("A T? B? T? (C T)*", {}, {time});
    message.index.defaults = {{2, 1, '!', "DAWN"}, {4, 1, '!', "NOON"}, {7, 1, '!', "DUSK"}};
    EXPECT_EQ(Place(message, "A T=DAWN"), "1 2");
    EXPECT_EQ(Place(message, "A T=NOON"), "1 4");
    EXPECT_EQ(Place(message, "A T=DAWN T=NOON C T=DUSK"), "1 2 4 (6 7)");
    // What agrees nowhere is an error at the row where the fewest sets disagree before it.
    EXPECT_EQ(Place(message, "A T=NIGHT"), "1 2 20:T");
    EXPECT_EQ(Place(message, "A T=DAWN C T=NOON"), "1 2 (6 7) 20:T@C3");
    // Also behind a set that is missing or out of place, and before one.
    EXPECT_EQ(Place(message, "T=NOON B T=DAWN"), "4? 3? 2? 30:A");
    EXPECT_EQ(Place(message, "A T=NOON A"), "1 4 1? 34:A");
    ShortMessage unfinished("A T? B? T? D", {}, {time});
    unfinished.index.defaults = {{2, 1, '!', "DAWN"}, {4, 1, '!', "NOON"}};
    EXPECT_EQ(Place(unfinished, "A T=NOON"), "1 4 30:D");
    ShortMessage once("A T T?", {}, {time});  // the other row forces nothing
    once.index.defaults = {{2, 1, '!', "DAWN"}};
    EXPECT_EQ(Place(once, "A T=NOON"), "1 2 20:T");
    // Next to a wrong value, what is right stays where it is.
    ShortMessage begun("A T? T T T?", {}, {time});
    begun.index.defaults = {{3, 1, '!', "DAWN"}, {4, 1, '!', "NOON"}, {5, 1, '!', "DUSK"}};
    EXPECT_EQ(Place(begun, "A T=DAWN T=DUSK"), "1 3 5 20:T");
}

TEST(SetPlacement, TellsAMissingSetFromAWrongValue) {
    struct Case {
        const char *definition, *sets, *places;
    };
    // Each T has the number of its row.
    const Case cases[] = {
        {"A T B? T? C?", "A T=4", "1 4 20:T"},
        {"A T B? T? C?", "A T=4 C", "1 4 5 20:T"},
        {"A T B? T? C?", "A T=4 A", "1 4 1? 34:A"},
        {"A T T? T?", "A T=3 T=4", "1 3 4 20:T"},
        {"A T? T? T T", "A T=2 T=3", "1 2 3 20:T"},
        // others stay where the definition wants them, also when one of them is missing
        {"A T T? R? R", "A T=3 R", "1 3 5 20:T"},
        {"A R? R T T?", "A R T=5", "1 3 5 20:T"},
        {"A T T? (H H C?)+", "A T=3 H H", "1 3 (5 6) 20:T"},
        {"A B T T?", "A T=4", "1 4? 30:B"},
        {"A T? T T B", "A T=3 T=4", "1 3 4 30:T 30:B"},
        // the value is wrong where another set is in the way, or has the value for the row
        {"A T B? T? C?", "A T=4 B", "1 2 3 20:T"},
        {"A T B? T? C?", "A T=4 A B", "1 2 1? 3? 34:A"},
        {"A T B? T? C?", "A T=4 T=4", "1 2 4 20:T"},
        {"A T T*", "A T=3 T=3", "1 3 3 20:T"},
        {"A T T*", "A T=3 T=2", "1 2 3 20:T"},
        {"A T T?|B?", "A T=3 B", "1 2 4 20:T"},
        {"A {T T?}", "A T=3 T=3", "1 3 2 20:T"},
        // into segments and out of them
        {"A (B T)* T?", "A B T=6", "1 (3) 6 20:T@B2"},
        {"A (B T)* T?", "A B T=6 B T=4", "1 (3 4) (3 4) 20:T@B2"},
        {"A (B T?)* T", "A B T=4", "1 (3 4) 20:T"},
        {"A T (T B)*", "A T=4 B", "1 (4 5?) 30:T@T3"},
        {"A T (T B?)*", "A T=4", "1 (4) 20:T"},
    };
    for (const Case& c : cases) {
        ShortMessage message(c.definition, {},
                             {{.sfi = "T", .positionCount = 1, .alternatives = {{.position = 1}}}});
        std::deque<std::string> values;
        for (int row = 1; row <= message.index.RowCount(); ++row)
            message.index.defaults.push_back({row, 1, '!', values.emplace_back(std::to_string(row))});
        EXPECT_EQ(Place(message, c.sets), c.places) << c.definition;
    }
}

/// A word for each of some rows, each behind a blank.
template <class Word> std::string ForRows(int first, int last, Word wordOf) {
    std::string text;
    for (int row = first; row <= last; ++row) text += ' ' + wordOf(row);
    return text;
}

// A search that tells all selections of the rows apart would not end.
TEST(SetPlacement, PlacesOneSetAtManyRowsInAnyOrder) {
    const auto number = [](int row) { return std::to_string(row); };
    const auto set = [](int) { return std::string("T"); };
    const auto optional = [](int) { return std::string("T?"); };
    const auto withTopic = [](int row) { return "T=" + std::to_string(row); };

    const std::string definition = "X {" + ForRows(2, 41, set) + "} Y";
    EXPECT_EQ(Place(ShortMessage(definition), 'X' + ForRows(2, 41, set) + " Y"),
              '1' + ForRows(2, 42, number));
    EXPECT_EQ(Place(ShortMessage(definition), 'X' + ForRows(2, 40, set) + " Y"),
              '1' + ForRows(2, 40, number) + " 42? 30:T");
    const std::string later = "X {" + ForRows(2, 21, optional) + ForRows(22, 41, set) + "} Y";
    EXPECT_EQ(Place(ShortMessage(later), 'X' + ForRows(22, 41, set) + " Y"), '1' + ForRows(22, 42, number));

    ShortMessage topics(definition, {},
                        {{.sfi = "T", .positionCount = 1, .alternatives = {{.position = 1}}}});
    std::deque<std::string> values;
    for (int row = 2; row <= 41; ++row)
        topics.index.defaults.push_back({row, 1, '!', values.emplace_back(number(row))});
    EXPECT_EQ(Place(topics, "X T=41" + ForRows(2, 40, withTopic) + " Y"),
              "1 41" + ForRows(2, 40, number) + " 42");
    EXPECT_EQ(Place(topics, 'X' + ForRows(3, 41, withTopic) + " Y"),
              '1' + ForRows(3, 41, number) + " 42? 30:T");
    EXPECT_EQ(Place(topics, 'X' + ForRows(2, 40, withTopic) + " T=NONE Y"),
              '1' + ForRows(2, 42, number) + " 20:T");
}

// A search that goes the same ways again for each set would take minutes.
TEST(SetPlacement, PlacesALongTextWhoseSegmentsBeginAlike) {
    const auto unit = [](int) { return std::string("UNIT"); };
    const auto segment = [](int) { return std::string("(3)"); };
    EXPECT_EQ(Place(ShortMessage("MSGID (UNIT (UNIT POSN?)*)+"), "MSGID" + ForRows(1, 100'000, unit)),
              '1' + ForRows(1, 100'000, segment));
}

// ---- Against a plain search, which tries all rows and remembers nothing

using Rows = std::vector<int>;

/// Finds all placements that begin with these rows.
void PlainSearch(const MessageGrammar& grammar, const ParsedMessage& message, const Rows& rows,
                 const Stand& stand, long& tries, std::vector<Rows>& found) {
    if (rows.size() == message.sets.size()) {
        Stand end = stand;
        if (grammar.GoTo(0, end)) found.push_back(rows);
        return;
    }
    for (const int row : message.sets[rows.size()].set->rows) {
        for (int leave = 0; --tries >= 0;) {
            Stand next = stand;
            const std::optional<Step> step = grammar.GoTo(row, next, leave);
            if (!step) break;
            Rows longer = rows;
            longer.push_back(row);
            PlainSearch(grammar, message, longer, next, tries, found);
            leave = step->leave + 1;
        }
    }
}

TEST(SetPlacement, FindsWhatAPlainSearchFindsAndAcceptsEveryLegalMessage) {
    std::vector<Shared::SetDefinition> known;
    for (const char* const name : {"A", "B", "C", "D"})
        known.push_back({.sfi = name, .positionCount = 1, .alternatives = {{.position = 1}}});
    int right = 0, wrong = 0, wrongValue = 0;
    for (unsigned seed = 0; seed < 4000; ++seed) {
        RandomDefinition chance(seed);
        const std::string text = chance.Text();
        ShortMessage definition(text, {}, known);
        const auto value = [&] { return chance.Number(0, 1) ? "X" : "Y"; };
        for (int row = 1; row <= definition.index.RowCount(); ++row)
            if (chance.Number(0, 3) == 0) definition.index.defaults.push_back({row, 1, '!', value()});
        const MessageGrammar grammar = definition.Grammar();
        std::string sets;
        chance.Message(definition.index, 0, sets);
        const bool isLegal = chance.Number(0, 2) > 0;
        if (!isLegal && sets.size() > 2)
            sets.erase(2 * chance.Number(0, static_cast<int>(sets.size()) / 2 - 1), 2);

        ParsedMessage message = Parsed(grammar, sets);
        if (message.sets.empty()) continue;
        for (SetLine& set : message.sets) set.fields.emplace_back().value = value();
        std::vector<Finding> found;
        SetPlacement placement(grammar, message, PartOf(grammar, 0, 0));
        const bool isPlaced = placement.Place(true, found);
        ASSERT_TRUE(isPlaced || !isLegal) << text << ": " << sets << " seed " << seed;
        ASSERT_EQ(placement.IsRight(), found.empty());

        long tries = 5'000;
        std::vector<Rows> expected;
        PlainSearch(grammar, message, {}, {}, tries, expected);
        if (tries < 0) continue;
        ASSERT_EQ(isPlaced, !expected.empty()) << text << ": " << sets;
        std::erase_if(expected, [&](const Rows& rows) {
            return !std::ranges::equal(rows, message.sets, [&](int row, const SetLine& set) {
                const std::vector<ForcedValue>& forced = grammar.ForcedAt(row);
                return forced.empty() || forced.front().value == set.fields.front().value;
            });
        });
        ASSERT_EQ(placement.IsRight(), !expected.empty()) << text << ": " << sets << " seed " << seed;
        ++(placement.IsRight() ? right : isPlaced ? wrongValue : wrong);
        if (!placement.IsRight()) continue;
        // Rules may ask for each placement.
        std::vector<Rows> all;
        do {
            Rows& rows = all.emplace_back();
            for (const SetLine& set : message.sets) rows.push_back(set.place.row);
        } while (placement.PlaceAnew());
        ASSERT_EQ(all.front(), expected.front()) << text << ": " << sets;
        ASSERT_EQ(std::set(all.begin(), all.end()), std::set(expected.begin(), expected.end()))
            << text << ": " << sets;
    }
    EXPECT_GT(right, 1000);
    EXPECT_GT(wrong, 100);
    EXPECT_GT(wrongValue, 100);
}

}  // namespace
