#include "shared/templates/edition.h"

#include <algorithm>
#include <list>
#include <locale>
#include <optional>
#include <random>
#include <ranges>
#include <sstream>
#include <tuple>

#include <boost/algorithm/string/join.hpp>
#include <gtest/gtest.h>

#include "api/plain/ownership.h"
#include "api/tree/growing_tree.h"
#include "runtime/log.h"
#include "shared/message_xml/names.h"
#include "shared/templates/template_codec.h"

namespace Shared {
namespace {

using namespace Dunex::Engine;

std::vector<std::string> Split(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);) parts.push_back(part);
    return parts;
}

/// An edition of a message with rows such as "ORDA TEXT:PLAN { TRIP/TIME/PLACE:FROM POS }". The second one
/// has a label, and so has the second field of the third, which begins a segment. Others have one field.
class Edition {
public:
    explicit Edition(const std::string& rows) {
        for (const char* const special : {"UNRECOG", "AMPN", "NARR", "RMKS"}) {
            const int number = kUnrecognisedSet + static_cast<int>(index_.sets.size());
            AddSet(special).setNumber = number;
        }
        int segment = 0;
        for (const std::string& row : Split(rows, ' ')) {
            IndexedSet& set = row == "{" || row == "}" ? index_.sets.emplace_back() : AddSet(row);
            set.position = set.setNumber = set.lastRow = index_.RowCount();
            set.parentSegment = segment;
            if (row == "{") {
                set.sfi = "(START)";
                set.segmentStart = set.repeatable = true;
                segment = set.position;
            } else if (row == "}") {
                set.sfi = "(END)";
                set.segmentEnd = true;
                IndexedSet& start = index_.sets[static_cast<std::size_t>(segment + kSpecialSets - 1)];
                start.lastRow = set.position;
                segment = start.parentSegment;
            }
        }
        names_.emplace(index_);
    }

    MessageView View() const { return {&index_, &*names_, {}}; }

private:
    IndexedSet& AddSet(const std::string& row) {
        const std::vector<std::string> parts = Split(row.find('/') == row.npos ? row + "/TEXT" : row, '/');
        SetDefinition& definition = definitions_.emplace_back();
        for (const std::string& part : parts | std::views::drop(1)) {
            const auto [name, label] = Named(part);
            const int position = ++definition.positionCount;
            definition.alternatives.push_back({.fieldId = name, .name = name, .position = position});
            definition.positions.push_back({.position = position, .name = name, .label = label});
        }
        const auto [sfi, label] = Named(parts.front());
        return index_.sets.emplace_back(
            IndexedSet{.sfi = sfi, .name = sfi, .label = label, .definition = &definition});
    }

    /// The parts of a text such as "TEXT:PLAN".
    std::pair<std::string_view, std::string_view> Named(const std::string& text) {
        const std::string_view kept = texts_.emplace_back(text);
        const std::size_t end = std::min(kept.find(':'), kept.size());
        return {kept.substr(0, end), kept.substr(std::min(end + 1, kept.size()))};
    }

    std::list<std::string> texts_;
    std::list<SetDefinition> definitions_;
    DefinitionIndex index_{.messageId = "ABC"};
    std::optional<XmlNames> names_;
};

/// A draft such as "1=A {2 3=1200/OSLO 4= }": the rows of its sets and segments, and what their fields say.
MtfTemplate DraftOf(const std::string& sets) {
    GrowingTree tree;
    std::vector<GrowingTree::Level> open(1);
    for (const std::string& set : Split(sets, ' ')) {
        if (set.starts_with('{')) {
            open.push_back({tree.Append(open.back(), MtfNodeKind::Segment, std::stoi(set.substr(1)))});
        } else if (set == "}") {
            open.pop_back();
        } else {
            const int row = std::stoi(set);
            GrowingTree::Level fields{tree.Append(open.back(), MtfNodeKind::Set, row)};
            int field = 0;
            for (const std::string& value : Split(set.substr(set.find('=') + 1) + '/', '/')) {
                if (value.empty())
                    tree.Append(fields, MtfNodeKind::ElementalField, row, ++field);
                else
                    tree.AppendValue(fields, MtfNodeKind::ElementalField, row, ++field, value);
            }
        }
    }
    MtfTemplate draft;
    draft.SetTree(tree.Take().get());
    return draft;
}

std::string TextOf(const MtfNode* first) {
    std::string text;
    for (const MtfNode* node = first; node; node = node->next) {
        const std::string number = std::to_string(node->GetProd());
        text += text.empty() ? "" : " ";
        if (node->GetKind() == MtfNodeKind::Segment) {
            text += '{' + number + ' ' + TextOf(node->GetFirstChild()) + " }";
            continue;
        }
        text += number + '=';
        for (const MtfNode* field = node->GetFirstChild(); field; field = field->next)
            text += GetMtfNodeValue(field) + (field->next ? "/" : "");
    }
    return text;
}

/// What a draft says in the next edition.
std::string Moved(const std::string& former, const std::string& draft, const std::string& now) {
    const std::string stored = StoredTemplateText({"", "", DraftOf(draft)}, Edition(former).View()).value();
    return TextOf(OwnedTree(ReadStoredTemplate(stored, Edition(now).View())->GetTree()).get());
}

TEST(Edition, BringsEachValueWhereItsSetStandsNow) {
    Log_Suspend();
    const struct {
        const char *former, *draft, *now, *moved;
    } cases[] = {
        {"MSGID ORDA ORDA", "1=M 2=FIRST", "MSGID ORDA", "1=M 2=FIRST"},
        {"ORDA ORDA", "2=SECOND", "ORDA", "1=SECOND"},
        {"ORDA ORDA", "1= 2=SECOND", "ORDA", "1=SECOND"},
        {"ORDA ORDA", "1=FIRST 2=", "ORDA", "1=FIRST"},
        {"ORDA MAP ORDA", "1=FIRST 3=", "MAP ORDA", "2=FIRST"},
        {"ORDA ORDA", "1=FIRST 2=SECOND", "ORDA", "1=FIRST 1=SECOND"},
        {"ORDA MAP ORDA", "1=FIRST 3=SECOND", "MAP ORDA", "2=FIRST 2=SECOND"},
        {"MAP ORDA ORDA", "2=FIRST 3=SECOND", "SHIP ORDA ORDA:NEW", "2=FIRST 3=SECOND"},
        {"MAP ORDA", "2=ONE", "ORDA ORDA", "1=ONE"},
        {"MAP ORDA ORDA", "1=M 2=FIRST 3=SECOND", "ORDA MAP ORDA", "1=FIRST 2=M 3=SECOND"},
        {"MAP ORDA SHIP", "1=M 2=ONE 3=S", "SHIP MAP ORDA", "1=S 2=M 3=ONE"},
        {"TEXT:SITUATION TEXT:PLAN", "1=S 2=P", "TEXT:PLAN", "1=P"},
        {"TEXT:SITUATION TEXT:PLAN", "1=S 2=P", "TEXT:PLAN TEXT:NEWS", "1=P"},
        {"TEXT:SITUATION TEXT:PLAN", "1=S 2=P", "TEXT:NEWS TEXT:PLAN", "1=S 2=P"},
        {"TEXT:PLAN SHIP MAP", "1=P", "SHIP MAP TEXT:NEWS TEXT:PLAN", "4=P"},
        {"TRIP/TIME/PLACE", "1=1200/OSLO", "TRIP/PLACE/TIME/PLACE", "1=/1200/OSLO"},
        {"TRIP/PLACE/TIME/PLACE", "1=KIEL/1200/OSLO", "TRIP/TIME/PLACE", "1=1200/OSLO"},
        {"TRIP/PLACE/PLACE/TIME", "1=KIEL/OSLO/1200", "TRIP/PLACE:FROM/PLACE/TIME", "1=KIEL/OSLO/1200"},
        {"TRIP/PLACE:P/PLACE:P/TIME", "1=KIEL/OSLO/1200", "TRIP/PLACE:FROM/PLACE:P/TIME", "1=KIEL/OSLO/1200"},
        {"POS { UNIT POS }", "1=HQ {2 3=A 4=NORTH }", "POS { UNIT }", "1=HQ {2 3=A }"},
        {"TEXT { UNIT TEXT }", "1=PLAN {2 3=A 4=READY }", "{ UNIT TEXT }", "{1 2=A 3=READY }"},
        {"UNIT { ROUTE UNIT }", "1=A {2 3=R 4=B }", "UNIT", "1=A"},
        {"MAP TEXT", "1=M 2=PLAN", "MAP { UNIT TEXT } TEXT", "1=M 6=PLAN"},
        {"{ UNIT POS } { ROUTE POS }", "{1 2=A 3=N } {5 6=R 7=S }", "{ ROUTE POS } { UNIT POS }",
         "{1 2=R 3=S } {5 6=A 7=N }"},
        {"MAP UNIT", "1=M 2=A 996=MORE 997=ALL", "MAP", "1=M 997=ALL"},
        {"MAP UNIT", "1=M 2=A 998=END", "UNIT MAP", "1=A 2=M 998=END"},
        {"UNIT POS", "1=A 2=N", "{ UNIT POS }", "{1 2=A 3=N }"},
        {"{ UNIT POS }", "{1 2=A 3=N }", "UNIT POS", "1=A 2=N"},
        {"{ UNIT { ROUTE POS } }", "{1 2=A {3 4=R 5=N } {3 4=Q 5=S } }", "{ MAP { SHIP ROUTE POS } }",
         "{1 {3 5=R 6=N } {3 5=Q 6=S } }"},
        {"UNIT POS UNIT POS", "1=A 2=N 3=B 4=S", "{ UNIT POS }", "{1 2=A 3=N } {1 2=B 3=S }"},
        {"{ UNIT POS POS }", "{1 2=A 3=N 4=S }", "{ UNIT POS }", "{1 2=A 3=N 3=S }"},
        {"{ SHIP CARGO TUG CREW }", "{1 2=ANNA 3=COAL 4=T1 5=C1 } {1 2=BERT 3=IRON 4=T2 5=C2 }",
         "{ SHIP CARGO } { TUG CREW }",
         "{1 2=ANNA 3=COAL } {1 2=BERT 3=IRON } {5 6=T1 7=C1 } {5 6=T2 7=C2 }"},
        {"{ SHIP CARGO TUG CREW }", "{1 2=ANNA 4=T1 5=C1 } {1 2=BERT 4=T2 5=C2 }",
         "{ SHIP CARGO } { CREW TUG }", "{1 2=ANNA } {1 2=BERT } {5 6=C1 7=T1 } {5 6=C2 7=T2 }"},
        {"NOTE { SHIP PORT BERTH }", "1=FOG {2 3=ANNA 4=KIEL 5=B1 }", "NOTE { SHIP PORT } { BERTH }",
         "1=FOG {2 3=ANNA 4=KIEL } {6 7=B1 }"},
        {"{ SHIP CARGO TUG CREW }", "{1 2=ANNA 3=COAL 4=T1 5=C1 } {1 2=BERT 3=IRON 4=T2 5=C2 }",
         "{ SHIP CARGO NOTE } { TUG CREW NOTE }",
         "{1 2=ANNA 3=COAL } {1 2=BERT 3=IRON } {6 7=T1 8=C1 } {6 7=T2 8=C2 }"},
        {"{ SHIP CARGO TUG CREW }", "{1 2=ANNA 3=COAL 4=T1 5=C1 } {1 2=BERT 3=IRON 4=T2 5=C2 }",
         "{ SHIP CARGO } { SHIP TUG CREW }",
         "{1 3=COAL } {1 3=IRON } {5 6=ANNA 7=T1 8=C1 } {5 6=BERT 7=T2 8=C2 }"},
        {"{ SHIP CARGO TUG CREW }", "{1 2=ANNA 4=T1 } {1 2=BERT 5=C2 }", "{ TUG CREW } { SHIP CARGO }",
         "{1 2=T1 } {1 3=C2 } {5 6=ANNA } {5 6=BERT }"},
        {"{ SHIP CARGO TUG }", "{1 2=ANNA 3=COAL 4=T1 } {1 2=BERT 4=T2 }", "{ SHIP CARGO } { CREW TUG }",
         "{1 2=ANNA 3=COAL } {1 2=BERT } {5 7=T1 } {5 7=T2 }"},
        {"{ SHIP PORT NOTE }", "{1 2=ANNA 3=KIEL 4=N }", "{ SHIP NOTE } { TUG PORT NOTE }",
         "{1 2=ANNA 3=N }"},
        {"{ SHIP CARGO NOTE TUG }", "{1 2=ANNA 3=COAL 4=N 5=T 995=ALL }", "{ SHIP CARGO NOTE } { TUG NOTE }",
         "{1 2=ANNA 3=COAL 4=N } {6 7=T 995= }"},
        {"{ SHIP PORT TUG }", "{1 2=ANNA 3=KIEL 4=T } {1 2=BERT } {1 2=CARL 3=OSLO }",
         "{ SHIP CREW NOTE { PORT TUG } }",
         "{1 2=ANNA {5 6=KIEL 7=T } } {1 2=BERT } {1 2=CARL {5 6=OSLO } }"},
        {"{ SHIP PORT TUG }", "{1 2=ANNA 3=KIEL 4=T } {1 2=BERT 3=OSLO }", "{ CREW SHIP NOTE { PORT TUG } }",
         "{1 3=ANNA {5 6=KIEL 7=T } } {1 3=BERT {5 6=OSLO } }"},
        {"{ SHIP PORT NOTE TUG }", "{1 2=ANNA 3=KIEL 4=N 5=T1 } {1 2=BERT 5=T2 }",
         "{ SHIP PORT NOTE } { TUG PORT NOTE }", "{1 2=ANNA 3=KIEL 4=N } {1 2=BERT } {6 7=T1 } {6 7=T2 }"},
        {"{ SHIP CARGO TUG }", "{1 2=ANNA 3=COAL 4=T }", "{ SHIP CARGO } { SHIP NOTE TUG }",
         "{1 2=ANNA 3=COAL } {5 8=T }"},
        {"{ SHIP CARGO TUG }", "{1 2=ANNA 3=COAL 4=T }", "{ SHIP CARGO } { CARGO NOTE CREW TUG }",
         "{1 2=ANNA 3=COAL }"},
        {"{ AREA { SHIP PORT TUG } }", "{1 2=SEA {3 4=ANNA 5=KIEL 6=T } }",
         "{ TUG CREW NOTE } { AREA { SHIP PORT } { TUG } }", "{6 7=SEA {8 9=ANNA 10=KIEL } {12 13=T } }"},
        {"{ AREA { SHIP CARGO TUG } }", "{1 2=SEA {3 4=ANNA 5=COAL 6=T } }",
         "{ AREA { SHIP CARGO } } { TUG }", "{1 2=SEA {3 4=ANNA 5=COAL } } {8 9=T }"},
        {"{ SHIP CARGO TUG } { PORT BERTH }", "{1 2=ANNA 3=COAL 4=T } {6 7=KIEL 8=B }",
         "{ SHIP CARGO } { PORT BERTH { TUG } }", "{1 2=ANNA 3=COAL } {5 6=KIEL 7=B }"},
        {"{ SHIP } PORT", "{1 2=ANNA 4=KIEL }", "{ SHIP } PORT MAP", "{1 2=ANNA 4=KIEL }"},
        {"CARGO/CREW/WEIGHT/P1:PORT", "1=7/12/KIEL", "CARGO/P2:PORT/CREW/WEIGHT", "1=KIEL/7/12"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Moved(c.former, c.draft, c.now), c.moved) << c.former << " to " << c.now;
    }
}

/// A set, a segment with others in it, or a field. A draft has a value in each, and two in a segment, which
/// comes twice.
struct Thing {
    std::string name = {};
    std::vector<std::string> values = {};
    std::vector<Thing> inside = {};
};
using Things = std::vector<Thing>;

/// As the table above writes them.
std::string RowsOf(const Things& things, const char* separator = " ") {
    std::vector<std::string> rows;
    for (const Thing& thing : things)
        rows.push_back(thing.inside.empty() ? thing.name : "{ " + RowsOf(thing.inside) + " }");
    return boost::join(rows, separator);
}

std::string DraftOf(const Things& things, std::size_t occurrence = 0, int row = 0) {
    std::vector<std::string> sets;
    for (const Thing& thing : things) {
        const std::string number = std::to_string(++row);
        if (thing.values.size() > occurrence) sets.push_back(number + '=' + thing.values[occurrence]);
        if (thing.inside.empty()) continue;
        for (const std::size_t next : {0u, 1u}) {
            const std::string inside = DraftOf(thing.inside, next, row);
            if (!inside.empty()) sets.push_back('{' + number + ' ' + inside + " }");
        }
        row += static_cast<int>(thing.inside.size()) + 1;
    }
    return boost::join(sets, " ");
}

std::string DraftOfFields(const Things& things) {
    std::vector<std::string> fields;
    for (const Thing& thing : things) fields.push_back(thing.values.empty() ? "" : thing.values.front());
    return "1=" + boost::join(fields, "/");
}

/// Makes sets or fields, and changes one of them so that there is only one answer to where the others have
/// gone.
class Chance {
public:
    /// Equal ones never stand side by side. A segment begins with a set that no other one has.
    Things Make(bool withSegments, std::size_t valuesOfEach = 1) {
        Things things;
        if (valuesOfEach != 1) things.push_back({Unique("SET"), Values(valuesOfEach)});
        for (int i = UpTo(3) + 2; i > 0; --i) {
            if (withSegments && UpTo(3) == 0) {
                things.push_back({Unique("SEGMENT"), {}, Make(false, 2)});
            } else {
                std::string name = AnyName();
                while (!things.empty() && things.back().name == name) name = AnyName();
                things.push_back({name, Values(valuesOfEach)});
            }
        }
        return things;
    }

    /// What the next edition has; nothing when there would be several answers.
    std::optional<Things> Change(Things things, bool areFields, bool inSegment = false) {
        const auto first = things.begin() + inSegment;
        const auto place = first + UpTo(things.end() - first - 1);
        const Thing thing = *place;
        const bool isSegment = !thing.inside.empty();
        const bool isAlone = std::ranges::count(things, thing.name, &Thing::name) == 1;
        const int change = UpTo(areFields || inSegment ? 3 : 6);
        if (change == 0) {  // one comes
            things.insert(place, {AnyName()});
        } else if (change == 1 && (isAlone || areFields)) {  // goes
            things.erase(place);
        } else if (change == 2 && isAlone) {  // moves
            things.erase(place);
            things.insert(things.begin() + inSegment + UpTo(things.end() - things.begin() - inSegment),
                          thing);
        } else if (change == 3 && !isSegment) {  // gets a name
            place->name += ":NEW";
        } else if (change == 4 && isSegment) {  // changes inside
            const std::optional<Things> inside = Change(thing.inside, areFields, true);
            if (!inside) return {};
            place->inside = *inside;
        } else if (change == 4) {  // a segment comes
            things.insert(place, {Unique("SEGMENT"), {}, Make(false, 0)});
        } else if (change == 5 && !isSegment && isAlone) {  // becomes a segment, with what follows
            const auto end =
                std::find_if(place, things.end(), [&](const Thing& next) { return !next.inside.empty(); });
            const Thing segment{Unique("SEGMENT"), {}, {place, end}};
            things.insert(things.erase(place, end), segment);
        } else if (change == 6 && isSegment) {  // comes apart, perhaps with something new
            const auto middle = place->inside.begin() + 1 + UpTo(std::ssize(place->inside) - 2);
            Thing part{Unique("SEGMENT"), {}, {middle, place->inside.end()}};
            place->inside.erase(middle, place->inside.end());
            if (std::ranges::find_first_of(place->inside, part.inside, {}, &Thing::name, &Thing::name) !=
                place->inside.end())
                return {};
            for (int i = UpTo(3); i > 0; --i) part.inside.push_back({Unique("SET")});
            things.insert(place + 1, part);
        } else {
            return {};
        }
        const bool isClear = std::ranges::adjacent_find(things, {}, &Thing::name) == things.end();
        return isClear && !things.empty() ? std::optional(things) : std::nullopt;
    }

private:
    int UpTo(std::ptrdiff_t most) { return static_cast<int>(random_() % static_cast<unsigned>(most + 1)); }
    std::string AnyName() { return std::vector{"TIME", "PLACE", "TEXT"}[static_cast<std::size_t>(UpTo(2))]; }
    std::string Unique(const std::string& start) { return start + std::to_string(++count_); }
    std::vector<std::string> Values(std::size_t count) {
        std::vector<std::string> values(count);
        for (std::string& value : values) value = Unique("V");
        return values;
    }

    std::mt19937 random_{1};
    int count_ = 0;
};

TEST(Edition, IsReadAlsoWhereABlankSeparatesThousands) {
    struct Thousands : std::numpunct<char> {
        char do_thousands_sep() const override { return ' '; }
        std::string do_grouping() const override { return "\3"; }
    };
    const std::locale previous = std::locale::global(std::locale(std::locale(), new Thousands));
    const std::string moved = Moved("TEXT:SITUATION TRIP/0001/0002", "1=S 2=A/B", "TEXT:NEWS TRIP/0002/0001");
    std::locale::global(previous);
    EXPECT_EQ(moved, "1=S 2=B/A");
}

TEST(Edition, KeepsEachValueInItsSetWhenOneThingChanges) {
    Log_Suspend();
    Chance chance;
    for (int i = 0; i < 1000; ++i) {
        const Things former = chance.Make(true);
        const std::optional<Things> now = chance.Change(former, false);
        if (!now) continue;
        EXPECT_EQ(Moved(RowsOf(former), DraftOf(former), RowsOf(*now)), DraftOf(*now))
            << RowsOf(former) << " to " << RowsOf(*now);
    }
}

TEST(Edition, KeepsEachValueInItsFieldWhenOneChanges) {
    Log_Suspend();
    Chance chance;
    for (int i = 0; i < 1000; ++i) {
        const Things former = chance.Make(false);
        const std::optional<Things> now = chance.Change(former, true);
        if (!now) continue;
        const std::string was = "TRIP/" + RowsOf(former, "/"), is = "TRIP/" + RowsOf(*now, "/");
        EXPECT_EQ(Moved(was, DraftOfFields(former), is), DraftOfFields(*now)) << was << " to " << is;
    }
}

TEST(Edition, BringsSettingsWhereTheirFieldsStandNow) {
    auto* const set = NewZeroed<MTF_TEMPLATE_SETTINGS_T>();
    set->set_prod_no = 1;
    set->fields = NewZeroed<MTF_TEMPLATE_FLD_SETTINGS_T>();
    set->fields->fld_no = 2;
    set->alternatives = NewZeroed<MTF_TEMPLATE_ALT_SETTINGS_T>();
    set->alternatives->fld_pos = 2;
    MtfTemplate draft;
    draft.AddSettings(set);
    const std::string stored = StoredTemplateText({"", "", draft}, Edition("TRIP/TIME/PLACE").View()).value();
    const auto moved = ReadStoredTemplate(stored, Edition("TRIP/PLACE/TIME/PLACE").View());
    ASSERT_TRUE(moved->GetSettings() && moved->GetSettings()->fields && moved->GetSettings()->alternatives);
    EXPECT_EQ(moved->GetSettings()->fields->fld_no, 3u);
    EXPECT_EQ(moved->GetSettings()->alternatives->fld_pos, 3u);
}

TEST(Edition, KeepsTheSettingsOfASetThatIsStillThere) {
    const Edition former("MSGID ORDA ORDA"), now("MSGID ORDA");
    for (const auto& rows : {std::vector<std::uint32_t>{2, 3}, {3, 2}, {3}}) {
        MtfTemplate draft;
        for (const std::uint32_t row : rows) {
            auto* const set = NewZeroed<MTF_TEMPLATE_SETTINGS_T>();
            set->set_prod_no = set->flags = row;
            draft.AddSettings(set);
        }
        const std::string stored = StoredTemplateText({"", "", draft}, former.View()).value();
        const auto moved = ReadStoredTemplate(stored, now.View());
        const auto* const settings = moved->GetSettings();
        ASSERT_TRUE(settings && !settings->next);
        EXPECT_EQ(settings->set_prod_no, 2u);
        EXPECT_EQ(settings->flags, std::ranges::min(rows));  // its own, if it has any
    }
}

}  // namespace
}  // namespace Shared
