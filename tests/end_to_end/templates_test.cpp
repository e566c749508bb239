#include "end_to_end/host_folder.h"

#include <gmock/gmock.h>

#include "end_to_end/message_trips.h"
#include "runtime/files.h"

// Templates and long versions, as a host sees them: with one piece of code for both kinds of catalogues.

namespace {

using namespace Dunex::Engine;
using testing::HasSubstr;

struct Sample {
    MsgId message;
    std::string text;
};

class Templates : public HostFolder {
protected:
    Templates() {
        ImportSampleStandard();
        ImportMissionFile(nullptr, DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID", true);
    }

    static std::string List(const MsgId& message) {
        MessageIdList wanted;
        wanted.id = message;
        const TemplateListHandle list = GetMtfTemplateList('A', &wanted, 0);
        std::string names;
        for (const MtfTemplateList* entry = list.get(); entry; entry = entry->next.get())
            names +=
                entry->name + (entry->custom ? " own " : " default ") + std::to_string(entry->useCount) + '|';
        return names;
    }

    static std::string LongVersionOf(const Sample& sample) {
        const TextHandle text = BuildLongVers(&sample.message, AsRaw(sample.text));
        return text ? std::string(text->buffer, text->length) : std::string();
    }

    const Sample samples_[2] = {
        {{"2024061501", "HARBOR", "ARRIVAL"},
         ReadFileContents(DUNEX_SOURCE_DIR "/examples/catalogue/messages/arrival.txt")},
        {{"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"},
         ReadFileContents(DUNEX_SOURCE_DIR "/examples/standard/messages/hut-report.txt")}};
};

TEST_F(Templates, AreMadeFilledUsedListedAndDeletedAlikeInBothKindsOfCatalogues) {
    for (const auto& [message, text] : samples_) {
        SCOPED_TRACE(message.mtfId);
        const MessageTrips trips(message);
        const TreeHandle tree = trips.Read(text).tree;
        ASSERT_TRUE(tree);
        EXPECT_EQ(List(message), message.mtfId + " default 0|");

        const TemplateId id{message, CreateBookEntry(message, "Mine", "About it")};
        MtfTemplate content;
        content.SetMessage(message);
        content.SetTree(tree.get());
        SaveMtfTemplate(id, &content, "Mine");
        SaveBookEntry(id, "Ours & <theirs>", "");
        UpdateMtfTemplateUsage(&id);
        EXPECT_EQ(List(message), "Ours & <theirs> own 1|");

        const TemplateHandle stored = GetMtfTemplate(id);
        EXPECT_TRUE(stored->IsCustom());
        MtfNode* const read = stored->GetTree();
        const std::string written = trips.Write(TreeHandle(read), 't');
        EXPECT_EQ(written, trips.Write(tree, 't'));

        const MtfTemplateFile file("A & <B>", "\xC3\x84", *stored);
        const TextHandle fileText = FormatTemplate(&file);
        const TemplateFileHandle parsed = ParseTemplate(*fileText);
        EXPECT_EQ(parsed->name + parsed->description, "A & <B>\xC3\x84");
        EXPECT_EQ(parsed->content.GetMessage().mtfId, message.mtfId);
        EXPECT_FALSE(parsed->next);

        DeleteMtfTemplate(id);
        EXPECT_EQ(List(message), message.mtfId + " default 0|");
    }
}

TEST_F(Templates, OfACatalogueOutliveItsNextImport) {
    const MsgId& message = samples_[0].message;
    const TemplateId id{message, CreateBookEntry(message, "Mine", "About it")};
    MtfTemplate content;
    content.SetMessage(message);
    content.SetFlags(5);
    SaveMtfTemplate(id, &content, "Mine");
    ImportMissionFile(nullptr, DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID", true);
    EXPECT_EQ(List(message), "Mine own 0|");
    EXPECT_EQ(GetMtfTemplate(id)->GetFlags(), 5U);
}

TEST_F(Templates, AndMessagesHaveALongVersion) {
    EXPECT_THAT(LongVersionOf(samples_[0]), HasSubstr("...ARRIVAL\n"));
    EXPECT_THAT(LongVersionOf(samples_[1]), HasSubstr("...HUT REPORT\n"));
    EXPECT_THAT(LongVersionOf(samples_[1]), HasSubstr("\n        TAKE SPIKES ALONG TOMORROW.\n"));
}

class LostStores : public HostFolder {};

TEST_F(LostStores, GetTheirTemplatesBackFromTheFiles) {
    const MsgId messages[] = {{"2024061501", "HARBOR", "ARRIVAL"},
                              {"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"}};
    RunHost([&] {
        ImportSampleStandard();
        ImportMissionFile(nullptr, DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID", true);
        for (const MsgId& message : messages) {
            MtfTemplate content;
            content.SetMessage(message);
            content.SetFlags(5);
            SaveMtfTemplate({message, CreateBookEntry(message, "Mine", "About it")}, &content, "Mine");
        }
    });
    int damaged = 0;
    for (const auto& entry : boost::filesystem::recursive_directory_iterator(folder_)) {
        const std::string name = entry.path().filename().string();
        if (name != "settings.store" && name != "schemadata.bin2") continue;
        WriteWholeFile(entry.path(), "damaged");
        ++damaged;
    }
    EXPECT_EQ(damaged, 2);
    RunHost([&] {
        UpdateSchemasIfNeeded(nullptr);
        for (const MsgId& message : messages) {
            MessageIdList wanted;
            wanted.id = message;
            const TemplateListHandle list = GetMtfTemplateList('A', &wanted, 0);
            ASSERT_TRUE(list) << message.mtfId;
            EXPECT_EQ(list->name + list->description, "MineAbout it");
            EXPECT_EQ(GetMtfTemplate(list->id)->GetFlags(), 5U);
        }
    });
}

}  // namespace
