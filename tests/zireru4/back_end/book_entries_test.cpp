#include <ctime>
#include <memory>

#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

namespace fs = boost::filesystem;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

class BookEntries : public testing::Test {
protected:
    static TemplateId Template(int number) { return {AcceptedStandard::Message(""), number}; }

    int Create(const char* name) {
        const auto [status, number] = standard_.BackEnd().CreateBookEntry(message_, name, "About it");
        EXPECT_EQ(status, 0);
        return number;
    }

    /// The templates of the message, as a new process finds them.
    std::vector<std::string> Stored() const {
        Zireru4BackEnd next;
        next.UpdateSchemas(nullptr);
        MessageIdList ids;
        ids.id = message_;
        const auto list = next.GetMtfTemplateList('A', &ids, 0).result;
        std::vector<std::string> texts;
        for (const auto* entry = list.get(); entry; entry = entry->next.get()) {
            texts.push_back(entry->type + (" " + std::to_string(entry->id.number)) + " " + entry->name +
                            ", " + entry->description + ", " + std::to_string(entry->useCount));
            EXPECT_EQ(entry->custom, entry->type == 'I');
            EXPECT_EQ(entry->useCount > 0, std::time(nullptr) - entry->lastUsed < 60);
        }
        return texts;
    }

    /// Gives all templates of the message one saved file, recorded at another place.
    fs::path SaveContent() {
        const fs::path baseline = standard_.SchemaFolder() / "huts_1.0_RARUVUZO";
        Zireru4::SchemaManager store(baseline / "schemadata.bin2");
        Zireru4::SchemaManager::WriteScope scope(store);
        for (const auto& record : store.Root().FindMessage("BED REQUEST")->templates) {
            record->fileName = "/elsewhere/BED REQUEST.fmt";
        }
        scope.Commit();
        create_directories(baseline / "templates");
        WriteWholeFile(baseline / "templates" / "BED REQUEST.fmt", "content");
        return baseline / "templates" / "BED REQUEST.fmt";
    }

    AcceptedStandard standard_;
    const MsgId message_ = AcceptedStandard::Message("BED REQUEST");
};

TEST_F(BookEntries, AreMadeRenamedCountedAndDeletedForGood) {
    EXPECT_THAT(Stored(), ElementsAre("M 2 BED REQUEST, REQUEST FOR BEDS IN ANOTHER HUT, 0"));
    EXPECT_EQ(Create("Mine"), 4);
    EXPECT_EQ(standard_.BackEnd().SaveBookEntry(Template(4), "Ours", ""), 0);
    EXPECT_EQ(standard_.BackEnd().UpdateMtfTemplateUsage(Template(4)), 0);
    EXPECT_EQ(standard_.BackEnd().UpdateMtfTemplateUsage(Template(4)), 0);
    EXPECT_THAT(Stored(), Contains("I 4 Ours, , 2"));

    EXPECT_EQ(Create("Next"), 5);
    EXPECT_THAT(Stored(), ElementsAre(HasSubstr("M 2 "), "I 5 Next, About it, 0"));
    EXPECT_EQ(standard_.BackEnd().DeleteMtfTemplate(Template(5)), 0);
    EXPECT_THAT(Stored(), ElementsAre(HasSubstr("M 2 ")));
    EXPECT_EQ(Create("Last"), 6);
}

TEST_F(BookEntries, BelongToTheAcceptedStandardWhileAnImportWaits) {
    Zireru4BackEnd& backEnd = standard_.BackEnd();
    StandardCopy roof;
    roof.RenameMessages("ROOF", "SHINGLE", "LADDER");
    const auto numbers = [&] {
        std::vector<std::string> entries;
        const auto list = backEnd.GetMtfTemplateList('A', nullptr, 0).result;
        for (const auto* entry = list.get(); entry; entry = entry->next.get()) {
            entries.push_back(entry->name + " " + std::to_string(entry->id.number));
        }
        return entries;
    };
    const auto import = [&] { ASSERT_EQ(ImportFile(backEnd, roof.File(), false), 0); };
    import();
    EXPECT_EQ(Create("Mine"), 4);
    EXPECT_THAT(numbers(), ElementsAre("HUT REPORT 1", "BED REQUEST 2", "Mine 4", "SUPPLY ORDER 3", "ROOF 4",
                                       "SHINGLE 5", "LADDER 6"));
    backEnd.UpdateSchemas(nullptr);  // gives the import up
    EXPECT_THAT(numbers(), ElementsAre("HUT REPORT 1", "BED REQUEST 2", "Mine 4", "SUPPLY ORDER 3"));

    import();
    EXPECT_EQ(Create("Next"), 5);
    EXPECT_EQ(backEnd.SaveAllZoroList(backEnd.GetAllZoroList().result), 0);
    EXPECT_THAT(numbers(), ElementsAre("HUT REPORT 1", "BED REQUEST 2", "Next 5", "SUPPLY ORDER 3", "ROOF 8",
                                       "SHINGLE 6", "LADDER 7"));
}

/// Both have the number 4 then.
TEST_F(BookEntries, AreNotMistakenForTemplatesOfAnImportThatWaits) {
    StandardCopy roof;
    roof.RenameMessages("ROOF", "SHINGLE", "LADDER");
    ASSERT_EQ(ImportFile(standard_.BackEnd(), roof.File(), false), 0);
    EXPECT_EQ(Create("Mine"), 4);
    const TemplateId offered{AcceptedStandard::Message("ROOF"), 4};
    EXPECT_EQ(standard_.BackEnd().GetMtfTemplate(offered).result->GetMessage().mtfId, "ROOF");
    standard_.BackEnd().DeleteMtfTemplate(offered);
    EXPECT_THAT(Stored(), Contains(HasSubstr("I 4 Mine")));
}

TEST_F(BookEntries, TakeTheSavedContentOfTheMessageWithThem) {
    Create("Mine");
    const fs::path file = SaveContent();
    EXPECT_EQ(standard_.BackEnd().DeleteMtfTemplate(Template(4)), 0);
    EXPECT_FALSE(exists(file));
    EXPECT_EQ(standard_.BackEnd().DeleteMtfTemplate(Template(2)), 0);

    Create("Mine");
    SaveContent();
    Create("Next");
    EXPECT_FALSE(exists(file));
}

TEST(Templates, HaveAFileEachWhichTellsANewImportWhatTheyWere) {
    StandardCopy schemas;
    schemas.RenameMessages("A_B", "A/B", "A:B");
    AcceptedStandard standard(schemas);
    const auto contents = [](Zireru4BackEnd& host) {
        std::vector<std::string> texts;
        const auto list = host.GetMtfTemplateList('A', nullptr, 0).result;
        for (const auto* entry = list.get(); entry; entry = entry->next.get()) {
            const int flags = host.GetMtfTemplate(entry->id).result->GetFlags();
            texts.push_back(entry->id.mtfId + " " + entry->name + " " + std::to_string(flags));
        }
        return texts;
    };
    const auto save = [&](const std::string& message, const std::string& name, int number, int flags) {
        const MsgId id = AcceptedStandard::Message(message);
        MtfTemplate content;
        content.SetMessage(id);
        content.SetFlags(flags);
        EXPECT_EQ(standard.BackEnd().SaveMtfTemplate({id, number}, &content, name.c_str()), 0);
    };
    for (const std::string message : {"A/B", "A:B", "A_B"}) {
        const MsgId id = AcceptedStandard::Message(message);
        save(message, "Mine", standard.BackEnd().CreateBookEntry(id, "Mine", "").result, 10 + message[1] % 7);
        if (message != "A_B") save(message, message, 0, 20 + message[1] % 7);
    }
    const auto expected =
        ElementsAre("A_B A_B 0", "A_B Mine 14", "A/B A/B 25", "A/B Mine 15", "A:B A:B 22", "A:B Mine 12");
    EXPECT_THAT(contents(standard.BackEnd()), expected);

    fs::rename(standard.SchemaFolder() / "huts_1.0_RARUVUZO", standard.SchemaFolder() / "copied folder");
    WriteWholeFile(standard.SchemaFolder() / "copied folder" / "schemadata.bin2", "of another engine");
    Zireru4BackEnd next;
    EXPECT_TRUE(next.UpdateSchemas(nullptr).result);
    EXPECT_THAT(contents(next), expected);
}

/// Hosts keep ids, such as that of a favourite.
TEST(Templates, KeepTheirNumbersAndUsesWhenAnotherVersionImportsTheStandardAgain) {
    const OwnSchemaFolder schemas;
    const MsgId hutReport = AcceptedStandard::Message("HUT REPORT"),
                bedRequest = AcceptedStandard::Message("BED REQUEST");
    const auto list = [](Zireru4BackEnd& host) {
        std::vector<std::string> texts;
        const auto templates = host.GetMtfTemplateList('A', nullptr, 0).result;
        for (const auto* entry = templates.get(); entry; entry = entry->next.get())
            texts.push_back(entry->name + " " + std::to_string(entry->id.number) + " " +
                            std::to_string(entry->useCount));
        return texts;
    };
    const auto expected =
        ElementsAre("HUT REPORT 1 1", "Mine 4 1", "BED REQUEST 2 1", "Ours 5 1", "SUPPLY ORDER 3 0");
    {
        Zireru4BackEnd host;
        ASSERT_EQ(ImportFile(host, StandardCopy().File(), true), 0);
        for (const auto& [message, name] : {std::pair(hutReport, "Mine"), std::pair(bedRequest, "Ours")}) {
            const int number = host.CreateBookEntry(message, name, "").result;
            MtfTemplate content;
            content.SetMessage(message);
            ASSERT_EQ(host.SaveMtfTemplate({message, number}, &content, name), 0);
            host.UpdateMtfTemplateUsage({message, number});
            ASSERT_EQ(host.SaveMtfTemplate({message, number - 3}, &content, message.mtfId.c_str()), 0);
            host.UpdateMtfTemplateUsage({message, number - 3});
        }
        const MsgId supplyOrder = AcceptedStandard::Message("SUPPLY ORDER");
        host.DeleteMtfTemplate({supplyOrder, host.CreateBookEntry(supplyOrder, "Gone", "").result});
        ASSERT_THAT(list(host), expected);
    }

    const fs::path moved = schemas.Path() / "moved", store = moved / "schemadata.bin2";
    fs::rename(schemas.Path() / "huts_1.0_RARUVUZO", moved);
    fs::remove(moved / "templates" / "HUT REPORT%shared.fmt");
    fs::create_directory(moved / "templates" / "bak");
    CopyNew(moved / "templates" / "HUT REPORT.fmt", moved / "templates" / "bak" / "HUT REPORT.fmt");
    using Zireru4::MappedStore;
    const auto older =
        MappedStore::Open<Zireru4::SchemaData>(store, MappedStore::Access::Read)->Copy(moved / "older");
    older->SetDataVersion("ZOLT Dunex Version 5.6");
    older->Publish(store);

    Zireru4BackEnd next;
    EXPECT_TRUE(next.UpdateSchemas(nullptr).result);
    EXPECT_THAT(list(next), expected);
    EXPECT_EQ(next.CreateBookEntry(bedRequest, "Next", "").result, 7) << "6 was given out";
}

TEST_F(BookEntries, HaveNoContentBeforeTheyAreSaved) {
    struct {
        int number;
        std::string named, found;
    } const cases[] = {{2, "", "BED REQUEST"}, {2, "X", "X"}, {99, "X", "X"}};
    for (const auto& [number, named, found] : cases) {
        const auto content =
            standard_.BackEnd().GetMtfTemplate({{message_.zoroId, "Class", named}, number}).result;
        EXPECT_EQ(content->GetMessage().className, "Class");
        EXPECT_EQ(content->GetMessage().mtfId, found);
        EXPECT_FALSE(content->GetTree());
    }
}

TEST_F(BookEntries, NeedAMessageThatIsThere) {
    auto& backEnd = standard_.BackEnd();
    EXPECT_EQ(backEnd.CreateBookEntry({message_.zoroId, "RARUVUZO", "BED REQUEST"}, "", "").status, 1);
    EXPECT_THAT(standard_.Log(), Contains(HasSubstr("Cannot find message: BED REQUEST, with identifier: ")));
    EXPECT_EQ(backEnd.SaveBookEntry(Template(99), "", ""), 1);
    EXPECT_EQ(backEnd.UpdateMtfTemplateUsage(Template(99)), 1);
    EXPECT_EQ(backEnd.DeleteMtfTemplate(Template(99)), 0);
    EXPECT_THAT(standard_.Log(), Contains(HasSubstr("Cant find template to delete, Zoro: ")));

    const CatalogueList catalogues = backEnd.GetAllZoroList().result;
    catalogues[0]->messages[1]->state = 3;
    backEnd.SaveAllZoroList(catalogues);
    const Answer<int> refused = backEnd.CreateBookEntry(message_, "", "");
    EXPECT_EQ(refused.status, 1);
    EXPECT_THAT(standard_.Log(),
                Contains(HasSubstr("Cannot create customisation for deleted template: BED REQUEST")));
    EXPECT_EQ(refused.result, -1);
}

}  // namespace
}  // namespace Dunex::Engine
