#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "end_to_end/host_folder.h"
#include "end_to_end/message_trips.h"
#include "runtime/files.h"

// Drafts of legacy messages with one thing wrong: a set is missing, stands there twice, or behind the next
// one. An operator mends that in the tree, and it is the right message again.

namespace {

using namespace Dunex::Engine;

void AddSets(MtfNode* node, std::vector<MtfNode*>& sets) {
    for (; node; node = node->next) {
        if (node->GetKind() == MtfNodeKind::Set)
            sets.push_back(node);
        else
            AddSets(node->GetFirstChild(), sets);
    }
}

std::vector<MtfNode*> SetsOf(const TreeHandle& tree) {
    std::vector<MtfNode*> sets;
    AddSets(tree.get(), sets);
    return sets;
}

/// The set, or the outermost segment that has nothing else in it.
MtfNode* WithItsSegment(MtfNode* set) {
    while (set->parent && set->parent->GetFirstChild() == set && !set->next) set = set->parent;
    return set;
}

/// A set with others behind it. Without it these could belong to the segment before: nobody can tell.
bool OpensSegment(const MtfNode* set) {
    return set->parent && set->parent->GetFirstChild() == set && set->next;
}

/// What points to a node that is not the first one of the tree.
MtfNode*& LinkTo(const TreeHandle& tree, const MtfNode* node) {
    MtfNode** link = node->parent ? &node->parent->firstChild : &tree->next;
    while (*link != node) link = &(*link)->next;
    return *link;
}

MtfNode* TakeOut(const TreeHandle& tree, MtfNode* node) {
    LinkTo(tree, node) = node->next;
    node->next = nullptr;
    return node;
}

void PutBehind(MtfNode* place, MtfNode* node) {
    node->parent = place->parent;
    node->next = place->next;
    place->next = node;
}

MtfNode* CopyOf(MtfNode* node) {
    MtfNode* const next = std::exchange(node->next, nullptr);
    MtfNode* copy = nullptr;
    Mtf_CopyParseTree(node, &copy);
    node->next = next;
    return copy;
}

enum class Change { LeftOut, Doubled, Exchanged };

/// Whether one step mends the change of set `i`, by the tree of the right message.
bool CanBeMended(const std::vector<MtfNode*>& sets, std::size_t i, Change change) {
    if (change == Change::Doubled) return true;
    const bool isAmongOthers = !OpensSegment(sets[i]);
    if (change == Change::LeftOut) return isAmongOthers;
    return isAmongOthers && i + 1 < sets.size() && sets[i]->parent == sets[i + 1]->parent;
}

void Mend(const TreeHandle& draft, const std::vector<MtfNode*>& right, std::size_t i, Change change) {
    const std::vector<MtfNode*> sets = SetsOf(draft);
    if (change == Change::Doubled) {
        MtfNode* const first = WithItsSegment(sets[i]);
        MtfNode::DeleteMtfNode(TakeOut(draft, first == sets[i] ? sets[i + 1] : first));
    } else if (change == Change::Exchanged) {
        MtfNode* const whole = WithItsSegment(sets[i + 1]);
        MtfNode* const set = TakeOut(draft, sets[i + 1]);
        if (whole != set) MtfNode::DeleteMtfNode(TakeOut(draft, whole));
        set->parent = sets[i]->parent;
        set->next = sets[i];
        LinkTo(draft, sets[i]) = set;
    } else {
        MtfNode* const missing = WithItsSegment(right[i]);
        MtfNode* before = sets[i - 1];
        while (before->parent &&
               (!missing->parent || before->parent->GetProd() != missing->parent->GetProd()))
            before = before->parent;
        PutBehind(before, CopyOf(missing));
    }
}

constexpr int kAllChecks = kCheckStructure | kCheckValues | kCheckRules | kReportAllErrors;

TEST_F(HostFolder, DraftsOfLegacyMessagesAreRightWhenTheOneThingIsMended) {
    ImportSampleCatalogue();
    const struct {
        const char *file, *className, *message;
    } cases[] = {{"arrival", "HARBOR", "ARRIVAL"},    {"berth-order", "HARBOR", "BERTH ORDER"},
                 {"notice", "HARBOR", "NOTICE"},      {"weather", "COAST", "WEATHER"},
                 {"coast-notice", "COAST", "NOTICE"}, {"pilot-form", "FORMS", "PILOT FORM"}};
    for (const auto& [file, className, message] : cases) {
        const MsgId id{"2024061501", className, message};
        const MessageTrips trips(id);
        const std::string text =
            ReadFileContents(DUNEX_SOURCE_DIR "/examples/catalogue/messages/" + std::string(file) + ".txt");
        std::vector<std::string> lines;
        for (std::size_t begin = 0, end; begin < text.size(); begin = end) {
            end = text.find("//\n", begin) + 3;
            lines.push_back(text.substr(begin, end - begin));
        }
        const TreeHandle right = trips.Read(text).tree;
        const std::vector<MtfNode*> sets = SetsOf(right);
        ASSERT_EQ(sets.size(), lines.size());

        for (const Change change : {Change::LeftOut, Change::Doubled, Change::Exchanged}) {
            for (std::size_t i = 1; i < lines.size(); ++i) {
                std::vector<std::string> changed = lines;
                const auto line = changed.begin() + static_cast<std::ptrdiff_t>(i);
                if (change == Change::LeftOut)
                    changed.erase(line);
                else if (change == Change::Doubled)
                    changed.insert(line, lines[i]);
                else if (i + 1 < lines.size())
                    std::iter_swap(line, line + 1);
                std::string draft;
                for (const std::string& each : changed) draft += each;
                SCOPED_TRACE(draft);

                const TreeHandle tree = trips.Read(draft).tree;
                ASSERT_TRUE(tree);
                const TreeHandle ofXml = trips.Read(trips.Write(tree, 'x')).tree;
                ASSERT_EQ(MessageTrips::PlacesOf(ofXml.get()), MessageTrips::PlacesOf(tree.get()));
                ASSERT_EQ(trips.Write(ofXml, 't'), trips.Write(tree, 't'));

                if (!CanBeMended(sets, i, change)) continue;
                Mend(tree, sets, i, change);
                EXPECT_FALSE(ValidateMsg(&id, kAllChecks, 0, 0, 0, tree.get(), false, nullptr));
                EXPECT_EQ(trips.Write(tree, 't'), trips.Write(right, 't'));
                EXPECT_EQ(trips.Write(tree, 'x'), trips.Write(right, 'x'));
            }
        }
    }
}

TEST_F(HostFolder, FixedValuesTellWhichSetADraftLacks) {
    ImportSampleCatalogue();
    const MsgId id{"2024061501", "HARBOR", "ARRIVAL"};
    const MessageTrips trips(id);
    const std::string begin = "MSGID/ARRIVAL/MOEWE/017/JUN//\nSHIP/MOEWE/DKLM7/HAMBURG//\n",
                      arrival = "TIME/ARRIVAL/010800Z/JUL//\n", departure = "TIME/DEPARTURE/020600Z/JUL//\n";
    const TreeHandle right = trips.Read(begin + arrival + departure).tree;
    const TreeHandle draft = trips.Read(begin + departure).tree;
    const TreeHandle ofXml = trips.Read(trips.Write(draft, 'x')).tree;
    for (const TreeHandle& tree : {draft, ofXml}) {
        const ErrorListHandle errors = ValidateMsg(&id, kAllChecks, 0, 0, 0, tree.get(), false, nullptr);
        ASSERT_TRUE(errors && !errors->next);
        EXPECT_EQ(errors->missing_set, 5);
        PutBehind(SetsOf(tree)[1], CopyOf(SetsOf(right)[2]));
        EXPECT_FALSE(ValidateMsg(&id, kAllChecks, 0, 0, 0, tree.get(), false, nullptr));
        EXPECT_EQ(trips.Write(tree, 't'), trips.Write(right, 't'));
    }

    // With other sets between the two it is the word that is wrong.
    std::string text = ReadFileContents(DUNEX_SOURCE_DIR "/examples/catalogue/messages/arrival.txt");
    const TreeHandle whole = trips.Read(text).tree;
    text.replace(text.find("/ARRIVAL/161430Z"), 8, "/DEPARTURE");
    const TreeHandle misspelt = trips.Read(text).tree;
    EXPECT_EQ(MessageTrips::PlacesOf(misspelt.get()), MessageTrips::PlacesOf(whole.get()));
    SetsOf(misspelt)[4]->GetFirstChild()->SetValue("ARRIVAL");
    EXPECT_FALSE(ValidateMsg(&id, kAllChecks, 0, 0, 0, misspelt.get(), false, nullptr));
}

}  // namespace
