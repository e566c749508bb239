#include <boost/algorithm/string.hpp>
#include <gmock/gmock.h>

#include "api/tree/tree_text.h"
#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

namespace fs = boost::filesystem;

const fs::path kMessages = fs::path(DUNEX_SOURCE_DIR) / "examples" / "standard" / "messages";

/// The lines of sets that nobody knows.
std::string UnknownLines(const MtfNode* first) {
    std::string lines;
    for (const MtfNode* node = first; node; node = node->next) {
        if (node->GetKind() == MtfNodeKind::Set) lines += node->GetText() + '|';
        if (node->GetKind() == MtfNodeKind::Segment) lines += UnknownLines(node->GetFirstChild());
    }
    return lines;
}

/// The text, and what a user may have made of it so far.
std::vector<std::string> DraftsOf(const std::string& text) {
    std::vector<std::string> lines;
    boost::split(lines, text, boost::is_any_of("\n"));
    std::vector<std::string> turned(lines.rbegin(), lines.rend());
    std::vector<std::string> doubled;
    for (const std::string& line : lines) doubled.insert(doubled.end(), {line, line});
    return {text,
            text.substr(0, text.size() / 2),
            boost::join(turned, "\n"),
            boost::join(doubled, "\n"),
            boost::replace_all_copy(text, "/", "/-/"),
            text + "\nXYZ/A & <B>/C//"};
}

TEST(StandardTemplates, ComeBackWithAllThatADraftOfAMessageSays) {
    AcceptedStandard standard;
    Zireru4Delegate& backEnd = standard.BackEnd();
    for (const std::string& name : ListFolder(kMessages)) {
        if (!name.ends_with(".txt")) continue;
        const std::string text = ReadFileContents(kMessages / name);
        const auto identified = backEnd.IdentifyMsg(text);
        ASSERT_TRUE(identified.result) << name;
        const MsgId message = identified.result->id;
        const int number = backEnd.CreateBookEntry(message, "Mine", "About it").result;
        for (const std::string& draft : DraftsOf(text)) {
            const MessageAnswer parsed = backEnd.ParseMsg(&message, draft, 0, 0, 0, true);
            if (!parsed.tree) continue;
            MtfTemplate content;
            content.SetMessage(message);
            content.SetTree(parsed.tree.get());
            ASSERT_EQ(backEnd.SaveMtfTemplate({message, number}, &content, "Mine"), 0) << draft;

            Zireru4Delegate next;
            next.UpdateSchemas(nullptr);
            const auto stored = next.GetMtfTemplate({message, number}).result;
            ASSERT_TRUE(stored) << draft;
            EXPECT_TRUE(stored->IsCustom());
            const OwnedTree tree(stored->GetTree());
            EXPECT_EQ(TreeTextWithoutMarks(tree.get()), TreeTextWithoutMarks(parsed.tree.get())) << draft;
            EXPECT_EQ(UnknownLines(tree.get()), UnknownLines(parsed.tree.get())) << draft;
        }
    }
}

}  // namespace
}  // namespace Dunex::Engine
