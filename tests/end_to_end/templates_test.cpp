#include "end_to_end/host_folder.h"

#include <chrono>
#include <functional>
#include <set>
#include <sstream>
#include <thread>

#include <boost/algorithm/string.hpp>
#include <boost/filesystem/directory.hpp>
#include <gmock/gmock.h>

#include "end_to_end/message_trips.h"
#include "examples/catalogue/sample_catalogue.h"
#include "runtime/c_memory.h"
#include "runtime/files.h"
#include "support/mission_writer.h"
#include "zireru4/standard_copy.h"

// Templates and long versions, as a host sees them: with one piece of code for both kinds of catalogues.

namespace {

using namespace Dunex::Engine;
using testing::HasSubstr;

struct Sample {
    MsgId message;
    std::string text;
};

constexpr char kStandard[] = DUNEX_SOURCE_DIR "/examples/standard/schema/messages.xsd";
constexpr char kMissionFile[] = DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID";
const MsgId kArrival{"2024061501", "HARBOR", "ARRIVAL"};
const MsgId kHutReport{"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"};

/// The text, and what a user may have made of it so far.
std::vector<std::string> DraftsOf(const std::string& text) {
    std::vector<std::string> lines;
    boost::split(lines, text, boost::is_any_of("\n"));
    const std::vector<std::string> turned(lines.rbegin(), lines.rend());
    std::vector<std::string> doubled;
    for (const std::string& line : lines) doubled.insert(doubled.end(), {line, line});
    return {text,
            text.substr(0, text.size() / 2),
            boost::join(turned, "\n"),
            boost::join(doubled, "\n"),
            boost::replace_all_copy(text, "/", "/-/"),
            boost::replace_all_copy(text, "Z/", "Z "),  // more than the parts of a time
            text + "\nXYZ/A & <B>/C//"};
}

/// All sets and fields with their numbers and values, and the lines of sets that nobody knows. Whether a
/// composite value is in one piece does not count.
std::string ContentOf(const MtfNode* first) {
    std::string content;
    for (const MtfNode* node = first; node; node = node->next) {
        content += std::to_string(node->GetProd()) + "." + std::to_string(node->GetApos());
        if (node->GetKind() > MtfNodeKind::FieldGroup)
            content += "=" + GetMtfNodeValue(node) + " ";
        else
            content += node->GetText() + "(" + ContentOf(node->GetFirstChild()) + ")\n";
    }
    return content;
}

class Templates : public HostFolder {
protected:
    Templates() {
        ImportSampleStandard();
        ImportMissionFile(nullptr, kMissionFile, true);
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
        {kArrival, ReadFileContents(DUNEX_SOURCE_DIR "/examples/catalogue/messages/arrival.txt")},
        {kHutReport, ReadFileContents(DUNEX_SOURCE_DIR "/examples/standard/messages/hut-report.txt")}};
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
        boost::filesystem::path path = GetTemplatePath(&id);
        EXPECT_EQ(path.extension(), ".json");
        EXPECT_TRUE(exists(path.replace_extension("fmt"))) << path;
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
        // Another host may not know yet.
        EXPECT_THROW(SaveMtfTemplate(id, &content, "Mine"), Exception);
        EXPECT_THROW(SaveBookEntry(id, "Mine", ""), Exception);
        EXPECT_NO_THROW(DeleteMtfTemplate(id));
    }
}

TEST_F(Templates, AreMadeListedAndExportedForMessagesAsListsNameThem) {
    for (const Sample& sample : samples_) {
        const MessageListHandle listed = GetMtfList({sample.message.zoroId});
        const MsgId message{sample.message.zoroId, listed->class_name, listed->mtf_id};
        SCOPED_TRACE(message.className);
        EXPECT_GT(CreateBookEntry(message, "Mine", ""), 0);
        EXPECT_NE(List(message), "");
        bool proceed = true;
        ExportConfigurationPackage("site.icp", folder_.string(),
                                   {message.zoroId + ":" + message.mtfId + message.className}, nullptr,
                                   proceed);
        EXPECT_TRUE(proceed);
    }
}

TEST_F(Templates, OfACatalogueOutliveItsNextImport) {
    const MsgId& message = samples_[0].message;
    const TemplateId id{message, CreateBookEntry(message, "Mine", "About it")};
    MtfTemplate content;
    content.SetMessage(message);
    content.SetFlags(5);
    SaveMtfTemplate(id, &content, "Mine");
    ImportMissionFile(nullptr, kMissionFile, true);
    EXPECT_EQ(List(message), "Mine own 0|");
    EXPECT_EQ(GetMtfTemplate(id)->GetFlags(), 5U);
}

/// The same definitions, but ARRIVAL has a second CREW, and HUT REPORT another DETOUR, before most other
/// sets.
void ImportNextEditions() {
    Legacy::Mission::File catalogue = SampleCatalogue();
    auto& rows = std::ranges::find(catalogue.messages, kArrival.mtfId, &Legacy::Mission::Message::id)->rows;
    const auto crew = *std::ranges::find(rows, "CREW", &Legacy::Mission::Row::id);
    rows.insert(rows.begin() + 1, crew);
    for (std::size_t i = 1; i < rows.size(); ++i) rows[i].position = rows[i - 1].position + 1;
    WriteMissionFile(catalogue, "next");
    ImportMissionFile(nullptr, "next/ZOLTDEF.ID", true);

    StandardCopy standard;
    const std::string place = "        <xsd:element name=\"Weather\" maxOccurs=\"4\">";
    standard.Replace("messages.xsd", place, R"(<xsd:element name="Approach" minOccurs="0">
          <xsd:annotation><xsd:appinfo>
            <SetFormatPositionName>APPROACH</SetFormatPositionName><OccurrenceCategory>Conditional</OccurrenceCategory>
          </xsd:appinfo></xsd:annotation>
          <xsd:complexType><xsd:complexContent><xsd:extension base="s:DetourType">
            <xsd:attribute name="setSeq" type="xsd:integer" fixed="30"/>
          </xsd:extension></xsd:complexContent></xsd:complexType>
        </xsd:element>)" + place);
    ImportMissionFile(nullptr, standard.File().c_str(), true);
}

/// The row of the fifth set, or segment, of a message.
std::uint32_t FifthRow(const MtfNode* node) {
    for (int i = 1; i < 5; ++i) node = node->next;
    return static_cast<std::uint32_t>(node->GetProd());
}

TEST_F(Templates, StayWithTheirSetsWhenTheNextEditionOfAMessageHasMore) {
    std::vector<TemplateId> ids;
    std::vector<int> sizes;
    for (const auto& [message, text] : samples_) {
        sizes.push_back(GetMsgDef(message)->set_count);
        MtfTemplate content;
        content.SetMessage(message);
        const TreeHandle tree = MessageTrips(message).Read(text).tree;
        content.SetTree(tree.get());
        auto* const settings = NewZeroed<MTF_TEMPLATE_SETTINGS_T>();
        settings->set_prod_no = FifthRow(tree.get());
        content.AddSettings(settings);
        ids.push_back({message, CreateBookEntry(message, "Mine", "")});
        SaveMtfTemplate(ids.back(), &content, "Mine");
    }
    ImportNextEditions();
    for (std::size_t i = 0; i < ids.size(); ++i) {
        const MessageTrips trips(samples_[i].message);
        const TreeHandle read = trips.Read(samples_[i].text).tree;
        const TemplateHandle content = GetMtfTemplate(ids[i]);
        const TreeHandle stored(content->GetTree());
        EXPECT_EQ(ContentOf(stored.get()), ContentOf(read.get()));
        EXPECT_EQ(content->GetSettings()->set_prod_no, FifthRow(stored.get()));
        EXPECT_EQ(GetMsgDef(samples_[i].message)->set_count, sizes[i] + 1);
    }
}

TEST_F(Templates, KeepPartsOfTheirValuesThatTheNextEditionCallsOtherwise) {
    const std::string examples = DUNEX_SOURCE_DIR "/examples/catalogue/messages/";
    std::vector<std::pair<TemplateId, std::string>> drafts;
    for (const bool isBinary : {false, true}) {
        const char* const file = isBinary ? "buoy-report.bin" : "berth-order.txt";
        const std::string text = ReadFileContents(examples + file);
        SchemaReference standard;
        const MsgId message = IdentifyMsg(AsRaw(text), &standard)->id;
        std::string before, sent, after;  // a binary message has a header
        ExtractBuffer(text.data(), &message, &before, &sent, &after, static_cast<unsigned>(text.size()),
                      isBinary);
        const TreeHandle tree = MessageTrips(message).Read(sent, kBuildComponents).tree;
        ASSERT_TRUE(tree);
        MtfTemplate content;
        content.SetMessage(message);
        content.SetTree(tree.get());
        drafts.push_back({{message, CreateBookEntry(message, "Mine", "")}, ContentOf(tree.get())});
        SaveMtfTemplate(drafts.back().first, &content, "Mine");
    }
    Legacy::Mission::File catalogue = SampleCatalogue();
    for (Legacy::Mission::FieldFormat& format : catalogue.formats) {
        for (auto& component : format.components)
            if (component.label == "MINUTE") component.label = "MINUTES";
    }
    WriteMissionFile(catalogue, "next");
    ImportMissionFile(nullptr, "next/ZOLTDEF.ID", true);
    for (const auto& [id, draft] : drafts)
        EXPECT_EQ(ContentOf(TreeHandle(GetMtfTemplate(id)->GetTree()).get()), draft);
}

TEST_F(Templates, ComeBackWithAllThatADraftOfAMessageSays) {
    for (const char* const folder : {"/examples/standard/messages", "/examples/catalogue/messages"}) {
        for (const boost::filesystem::path& file :
             boost::filesystem::directory_iterator(DUNEX_SOURCE_DIR + std::string(folder))) {
            if (file.extension() == ".xml") continue;
            std::string text = ReadFileContents(file);
            SchemaReference standard;
            const MsgId message = IdentifyMsg(AsRaw(text), &standard)->id;
            const MessageTrips trips(message, true);
            const TemplateId id{message, CreateBookEntry(message, "Mine", "")};
            for (const std::string& draft : DraftsOf(text)) {
                const TreeHandle tree = [&] {
                    try {
                        return trips.Read(draft).tree;
                    } catch (const Exception&) {  // a damaged binary message
                        return TreeHandle();
                    }
                }();
                if (!tree) continue;
                MtfTemplate content;
                content.SetMessage(message);
                content.SetTree(tree.get());
                SaveMtfTemplate(id, &content, "Mine");
                const TreeHandle stored(GetMtfTemplate(id)->GetTree());
                EXPECT_EQ(ContentOf(stored.get()), ContentOf(tree.get())) << file << "\n" << draft;
            }
        }
    }
}

TEST_F(Templates, AndMessagesHaveALongVersionAsSoonAsTheyCanBeRead) {
    EXPECT_THAT(LongVersionOf(samples_[0]), HasSubstr("...ARRIVAL\n"));
    EXPECT_THAT(LongVersionOf(samples_[1]), HasSubstr("...HUT REPORT\n"));
    const std::string joined = boost::replace_all_copy(samples_[0].text, "//\nSHIP", "//SHIP");
    EXPECT_THAT(LongVersionOf({samples_[0].message, joined}), HasSubstr("...ARRIVAL\n"));
    EXPECT_THAT(LongVersionOf(samples_[1]), HasSubstr("\n        TAKE SPIKES ALONG TOMORROW.\n"));
}

class LostStores : public HostFolder {};

TEST_F(LostStores, GetTheirTemplatesBackFromTheFiles) {
    RunHost([&] {
        ImportSampleStandard();
        ImportMissionFile(nullptr, kMissionFile, true);
        for (const MsgId& message : {kArrival, kHutReport}) {
            MtfTemplate content;
            content.SetMessage(message);
            content.SetFlags(5);
            const TemplateId id{message, CreateBookEntry(message, "Mine", "")};
            SaveMtfTemplate(id, &content, "Mine");
            SaveBookEntry(id, "<Ours>", "About it");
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
        for (const MsgId& message : {kArrival, kHutReport}) {
            MessageIdList wanted;
            wanted.id = message;
            const TemplateListHandle list = GetMtfTemplateList('A', &wanted, 0);
            ASSERT_TRUE(list) << message.mtfId;
            EXPECT_EQ(list->name + list->description, "<Ours>About it");
            EXPECT_EQ(GetMtfTemplate(list->id)->GetFlags(), 5U);
        }
    });
}

/// What a user does with templates of one message while others import its definition: makes them, fills them,
/// and deletes every third. Writes what is left and all numbers to a file.
void MakeTemplates(const MsgId& message, const std::string& user, bool isOneAtATime) {
    UpdateSchemasIfNeeded(nullptr);
    std::string left, numbers;
    for (unsigned i = 1; i <= 30; ++i) {
        const std::string name = user + std::to_string(i);
        const TemplateId id{message, CreateBookEntry(message, name.c_str(), "")};
        numbers += std::to_string(id.number) + " ";
        MtfTemplate content;
        content.SetMessage(message);
        content.SetFlags(i);
        SaveMtfTemplate(id, &content, name.c_str());
        if (isOneAtATime) left.clear();
        if (i % 3 == 0)
            DeleteMtfTemplate(id);
        else
            left += name + "=" + std::to_string(i) + " ";
    }
    WriteWholeFile(user, left);
    WriteWholeFile(user + " numbers", numbers);
}

class TemplatesOfSeveralHosts : public HostFolder, public testing::WithParamInterface<bool> {};

TEST_P(TemplatesOfSeveralHosts, StayAsTheyLeaveThemWhileAnotherOneImports) {
    const bool isStandard = GetParam();
    const char* const definitions = isStandard ? kStandard : kMissionFile;
    const MsgId messages[] = {isStandard ? kHutReport : kArrival,
                              isStandard ? MsgId{kHutReport.zoroId, kHutReport.className, "BED REQUEST"}
                                         : MsgId{kArrival.zoroId, kArrival.className, "NOTICE"}};
    const auto import = [&](bool commit) {
        return Process([&, commit] {
            UpdateSchemasIfNeeded(nullptr);
            ImportMissionFile(nullptr, definitions, commit);
        });
    };
    EXPECT_TRUE(import(true).Succeeds());

    Process users[] = {Process([&] { MakeTemplates(messages[0], "a", isStandard); }),
                       Process([&] { MakeTemplates(messages[1], "b", isStandard); })};
    for (int i = 0; i < 12; ++i) {  // accepted, given up, and killed at any moment
        Process importing = import(i % 2 == 0);
        if (i % 3 != 0) {
            EXPECT_TRUE(importing.Succeeds());
            continue;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(7 * i));
        importing.Kill();
    }
    for (Process& user : users) EXPECT_TRUE(user.Succeeds());

    RunHost([&] {
        UpdateSchemasIfNeeded(nullptr);
        std::string left;
        const TemplateListHandle list = GetMtfTemplateList('U', nullptr, 0);
        for (const MsgId& message : messages) {
            for (const MtfTemplateList* entry = list.get(); entry; entry = entry->next.get()) {
                if (entry->custom && entry->id.mtfId == message.mtfId)
                    left += entry->name + "=" + std::to_string(GetMtfTemplate(entry->id)->GetFlags()) + " ";
            }
        }
        EXPECT_EQ(left, ReadFileContents("a") + ReadFileContents("b"));
    });
    std::istringstream numbers(ReadFileContents("a numbers") + ReadFileContents("b numbers"));
    std::set<int> all;
    for (int number; numbers >> number;) EXPECT_TRUE(all.insert(number).second) << number;
    EXPECT_EQ(all.size(), 60u);
}

INSTANTIATE_TEST_SUITE_P(OfBothKinds, TemplatesOfSeveralHosts, testing::Bool());

}  // namespace
