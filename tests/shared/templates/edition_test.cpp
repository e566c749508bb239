#include "shared/templates/edition.h"

#include <list>
#include <sstream>

#include <gtest/gtest.h>

#include "api/plain/ownership.h"
#include "api/tree/growing_tree.h"
#include "runtime/log.h"
#include "shared/message_xml/names.h"
#include "shared/templates/template_codec.h"

namespace Shared {
namespace {

using namespace Dunex::Engine;

/// An edition of a message with rows such as "ORDA TEXT:PLAN", of which the second has a label. Each set has
/// one field.
class Edition {
public:
    explicit Edition(const std::string& rows) {
        std::istringstream words(rows);
        for (std::string row; words >> row;) {
            const std::size_t end = std::min(row.find(':'), row.size());
            const std::string_view sfi = texts_.emplace_back(row.substr(0, end));
            const std::string_view label = texts_.emplace_back(row.substr(std::min(end + 1, row.size())));
            const int number = index_.RowCount() + 1;
            index_.sets.push_back({.sfi = sfi,
                                   .name = sfi,
                                   .label = label,
                                   .position = number,
                                   .setNumber = number,
                                   .definition = &set_});
        }
        names_.emplace(index_);
    }

    MessageView View() const { return {&index_, &*names_, {}}; }

private:
    const SetDefinition set_{
        .sfi = "SET", .positionCount = 1, .alternatives = {{.name = "TEXT", .kind = 'E', .position = 1}}};
    std::list<std::string> texts_;
    DefinitionIndex index_{.messageId = "ABC", .sets = std::vector<IndexedSet>(kSpecialSets)};
    std::optional<XmlNames> names_;
};

/// A draft such as "1=A 2=": the rows of its sets, and what they say.
MtfTemplate DraftOf(const std::string& sets) {
    GrowingTree tree;
    GrowingTree::Level top;
    std::istringstream words(sets + ' ');
    int row = 0;
    for (std::string value; words >> row && std::getline(words.ignore(), value, ' ');) {
        GrowingTree::Level fields{tree.Append(top, MtfNodeKind::Set, row)};
        if (value.empty())
            tree.Append(fields, MtfNodeKind::ElementalField, row, 1);
        else
            tree.AppendValue(fields, MtfNodeKind::ElementalField, row, 1, value);
    }
    MtfTemplate draft;
    draft.SetTree(tree.Take().get());
    return draft;
}

std::string TextOf(const MtfTemplate& draft) {
    std::string text;
    const OwnedTree tree(draft.GetTree());
    for (const MtfNode* set = tree.get(); set; set = set->next)
        text += (text.empty() ? "" : " ") + std::to_string(set->GetProd()) + '=' +
                GetMtfNodeValue(set->GetFirstChild());
    return text;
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
        {"TEXT:SITUATION TEXT:PLAN", "1=S 2=P", "TEXT:PLAN TEXT:NEWS", "1=P 2=S"},
        {"TEXT:SITUATION TEXT:PLAN", "1=S 2=P", "TEXT:NEWS TEXT:PLAN", "1=S 2=P"},
        {"TEXT:PLAN SHIP MAP", "1=P", "SHIP MAP TEXT:NEWS TEXT:PLAN", "4=P"},
    };
    for (const auto& c : cases) {
        const Edition former(c.former), now(c.now);
        const std::string stored = StoredTemplateText({"", "", DraftOf(c.draft)}, former.View()).value();
        EXPECT_EQ(TextOf(*ReadStoredTemplate(stored, now.View())), c.moved) << c.former << " to " << c.now;
    }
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
