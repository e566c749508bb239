#include <gmock/gmock.h>

#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

namespace fs = boost::filesystem;
using testing::Contains;
using testing::HasSubstr;

TEST(Import, LeavesOneLineInTheLog) {
    const AcceptedStandard standard;
    EXPECT_THAT(standard.Log(), testing::ElementsAre(HasSubstr("Import schema, File: ")));
}

TEST(Import, TakesTheDefaultVariablesBesideTheFolderHoweverItIsNamed) {
    for (const char* const name : {"./messages.xsd", "../schema/./messages.xsd"}) {
        const OwnSchemaFolder folder;
        const StandardCopy standard;
        Zireru4BackEnd backEnd;
        ImportFile(backEnd, standard.Schemas() / name, true);
        EXPECT_TRUE(exists(folder.Path() / "huts_1.0_RARUVUZO" / "HUT_REPORT" / "Zolt-Default-Variables.xml"))
            << name;
    }
}

/// Of two folders with one standard only one counts: with the next start the other one would be lost.
TEST(Import, RefusesPreparedStoresOfAStandardThatIsThereUnderAnotherName) {
    const StandardCopy elsewhere;
    const fs::path prepared = elsewhere.Schemas().parent_path() / "prepared";
    fs::create_directory(prepared);
    {
        const AcceptedStandard standard;
        fs::copy(standard.SchemaFolder() / "huts_1.0_RARUVUZO", prepared / "2026-01",
                 fs::copy_options::recursive);
    }
    fs::copy(prepared / "2026-01", prepared / "2026-07", fs::copy_options::recursive);

    struct : MtfProgress {
        bool Report(int, const char*) override { return true; }
    } progress;
    const OwnSchemaFolder folder;
    Zireru4BackEnd backEnd;
    const auto import = [&](const char* name) {
        const auto files = backEnd.BeginImport(&progress, true);
        files->Add(prepared / name / "schemadata.bin2");
        files->Finish();
    };
    import("2026-01");
    EXPECT_THROW(import("2026-07"), ZOLT::Exception);
    {
        Zireru4BackEnd other;
        other.UpdateSchemas(nullptr);
        EXPECT_EQ(other.DeleteZoro(AcceptedStandard::Id()), 0);
    }
    import("2026-07");
    backEnd.UpdateSchemas(nullptr);
    EXPECT_TRUE(backEnd.GetMsgDef(AcceptedStandard::Message("HUT REPORT")).result);
}

/// Whatever their folders are called, and although the second edition lacks a schema set of the first.
TEST(Import, OfPreparedStoresTakesThePlaceOfOnesThatWereOnlyOffered) {
    const TemporaryDirectory elsewhere;
    StandardCopy roof;
    roof.RenameMessages("ROOF", "LADDER", "TILE");
    {
        AcceptedStandard standard;
        const auto keep = [&](const char* edition) {
            fs::copy(standard.SchemaFolder(), elsewhere.GetPath() / edition, fs::copy_options::recursive);
        };
        keep("second");
        ASSERT_EQ(ImportFile(standard.BackEnd(), roof.File(), true), 0);
        keep("first");
    }
    const std::string key = "huts_1.0_RARUVUZO";
    fs::copy(elsewhere.GetPath() / "first" / key, elsewhere.GetPath() / "first" / "2026-01",
             fs::copy_options::recursive);

    struct : MtfProgress {
        bool Report(int, const char*) override { return true; }
    } progress;
    const auto offer = [&](Zireru4BackEnd& backEnd, const fs::path& edition) {
        const auto files = backEnd.BeginImport(&progress, false);
        files->Add(elsewhere.GetPath() / edition / "schemadata.bin2");
        return files->Finish();
    };
    for (const std::string& name : {key, std::string("2026-01")}) {
        const OwnSchemaFolder folder;
        Zireru4BackEnd backEnd;
        const CatalogueList first = offer(backEnd, fs::path("first") / name);
        EXPECT_EQ(first.at(0)->messages.size(), 6U);
        backEnd.BeginImport(&progress, false)->Add(elsewhere.GetPath() / "second" / key / "schemadata.bin2");
        EXPECT_EQ(backEnd.SaveAllZoroList(first), -1) << "an import that has ended took its place";
        EXPECT_THAT(folder.Log(), Contains(HasSubstr("Please import again: HUT_REPORT, ROOF")));

        offer(backEnd, fs::path("first") / name);
        const CatalogueList second = offer(backEnd, fs::path("second") / key);
        EXPECT_EQ(second.at(0)->messages.size(), 3U);
        EXPECT_EQ(backEnd.SaveAllZoroList(second), 0);
        EXPECT_THROW(offer(backEnd, fs::path("first") / name), ZOLT::Exception) << "now it counts";
        EXPECT_TRUE(backEnd.GetMsgDef(AcceptedStandard::Message("HUT REPORT")).result);
    }

    for (const bool isAcceptedByOthers : {false, true}) {
        const OwnSchemaFolder folder;
        Zireru4BackEnd one, other;
        ASSERT_EQ(ImportFile(one, StandardCopy().File(), false), 0);
        ASSERT_EQ(ImportFile(other, roof.File(), false), 0);
        const CatalogueList offered = other.GetAllZoroList().result;
        EXPECT_THROW(offer(other, fs::path("first") / "2026-01"), ZOLT::Exception) << "others wait, too";
        const auto accept = [&] { EXPECT_EQ(one.SaveAllZoroList(one.GetAllZoroList().result), 0); };
        if (isAcceptedByOthers) accept();
        EXPECT_EQ(other.SaveAllZoroList(offered), isAcceptedByOthers ? 0 : -1);
        if (!isAcceptedByOthers) accept();
        EXPECT_TRUE(one.GetMsgDef(AcceptedStandard::Message("ROOF")).result);
    }
}

TEST(Import, TellsTheHostWhyNothingWasImported) {
    AcceptedStandard standard;
    const auto status = [&](const fs::path& file, bool accept = false) {
        return ImportFile(standard.BackEnd(), file, accept);
    };
    const StandardCopy same;
    EXPECT_EQ(status(same.File()), 24);
    EXPECT_EQ(status(same.File(), true), 0);
    EXPECT_EQ(status(same.Schemas() / "none.xsd"), 1);
    EXPECT_EQ(status(same.Schemas()), 1);
    EXPECT_EQ(status(standard.SchemaFolder() / "huts_1.0_RARUVUZO" / "schemadata.bin2"), 1);
    EXPECT_THAT(standard.Log(), Contains(HasSubstr("Skipping import from non-existing path")));
    EXPECT_THAT(standard.Log(), Contains(HasSubstr("(Import: 0, Manager: 0)")));

    fs::rename(same.Schemas() / "messages.xsd", same.Schemas() / "MESSAGES.XSD");
    EXPECT_EQ(status(same.Schemas() / "MESSAGES.XSD"), 24);
    EXPECT_EQ(standard.BackEnd().GetSchemaIdentity(same.Schemas() / "sets.xsd").result, "huts_1.0_RARUVUZO");
}

/// A host shows the answer, and saves it. The user may have corrected a mistake meanwhile, or just come back.
TEST(Import, OffersAgainWhatNobodyHasAccepted) {
    const OwnSchemaFolder folder;
    Zireru4BackEnd host;
    StandardCopy schemas;
    const auto offer = [&] {
        const auto files = host.BeginImport(nullptr, false);
        files->Add(schemas.File());
        return files->Finish();
    };
    EXPECT_EQ(offer().size(), 1U);
    schemas.Replace("messages.xsd", "IDENTITY<", "WHO AND WHAT<");
    EXPECT_EQ(host.SaveAllZoroList(offer()), 0);
    const auto definition = host.GetMsgDef(AcceptedStandard::Message("BED REQUEST")).result;
    ASSERT_TRUE(definition);
    EXPECT_STREQ(definition->sets->set_name, "WHO AND WHAT");
    EXPECT_TRUE(offer().empty()) << "it is there now";
}

TEST(Import, ThatWaitsHidesNothingThatAnotherHostHasAcceptedJustBefore) {
    const OwnSchemaFolder folder;
    Zireru4BackEnd one, other;
    const StandardCopy huts;
    StandardCopy roof;
    roof.RenameMessages("ROOF", "SHINGLE", "LADDER");
    ASSERT_EQ(ImportFile(one, huts.File(), false), 0);
    ASSERT_EQ(ImportFile(other, huts.File(), true), 0);
    ASSERT_EQ(ImportFile(other, roof.File(), false), 0);
    one.Refresh();
    EXPECT_TRUE(one.GetMsgDef(AcceptedStandard::Message("HUT REPORT")).result);
    EXPECT_EQ(ImportFile(one, huts.File(), false), 24);
}

TEST(Import, KnowsWhatAnotherProcessHasInstalledAndDeleted) {
    StandardCopy inns;
    for (const char* const file : {"fields.xsd", "composites.xsd", "sets.xsd", "messages.xsd"}) {
        inns.Replace(file, "urn:huts:", "urn:inns:");
    }
    AcceptedStandard standard(inns);
    Zireru4BackEnd other;
    const StandardCopy huts;
    ASSERT_EQ(ImportFile(other, huts.File(), true), 0);
    EXPECT_EQ(ImportFile(standard.BackEnd(), huts.File(), false), 24);

    CatalogueList old = standard.BackEnd().GetAllZoroList().result;
    ASSERT_EQ(old.size(), 2U);
    ASSERT_EQ(other.DeleteZoro(AcceptedStandard::Id()), 0);
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(standard.BackEnd().SaveAllZoroList(old), 0);
        standard.BackEnd().Refresh();
    }
    standard.BackEnd().UpdateSchemas(nullptr);
    EXPECT_EQ(standard.BackEnd().GetAllZoroList().result.size(), 1U);
}

TEST(Import, OutlivesOldListsOfOtherHosts) {
    AcceptedStandard standard;
    Zireru4BackEnd other;
    const StandardCopy huts;
    ASSERT_EQ(other.DeleteZoro(AcceptedStandard::Id()), 0);
    standard.BackEnd().Refresh();
    const CatalogueList old = standard.BackEnd().GetAllZoroList().result;
    ASSERT_EQ(ImportFile(other, huts.File(), true), 0);
    standard.BackEnd().Refresh();
    EXPECT_EQ(standard.BackEnd().SaveAllZoroList(old), 0);
    Zireru4BackEnd next;
    next.UpdateSchemas(nullptr);
    EXPECT_EQ(next.GetAllZoroList().result.size(), 1U);
}

TEST(Import, CountsAlsoForWhoStoresSomethingBeforeHeLooks) {
    AcceptedStandard standard;
    Zireru4BackEnd& host = standard.BackEnd();
    const MsgId message = AcceptedStandard::Message("BED REQUEST");
    const auto nameOfFirstSet = [&] { return std::string(host.GetMsgDef(message).result->sets->set_name); };
    EXPECT_EQ(nameOfFirstSet(), "IDENTITY");
    Zireru4BackEnd other;
    StandardCopy next;
    next.Replace("messages.xsd", "IDENTITY<", "WHO AND WHAT<");
    ASSERT_EQ(ImportFile(other, next.File(), true), 0);
    EXPECT_EQ(host.CreateBookEntry(message, "Mine", "").status, 0);
    host.Refresh();
    EXPECT_EQ(nameOfFirstSet(), "WHO AND WHAT");
}

/// Until it is accepted, with whatever import. Then others may delete it.
TEST(Import, IsNoOfferOnceItIsAccepted) {
    AcceptedStandard standard;
    StandardCopy roof, door;
    roof.RenameMessages("ROOF", "LADDER", "TILE");
    door.RenameMessages("DOOR", "LOCK", "KEY");
    ASSERT_EQ(ImportFile(standard.BackEnd(), roof.File(), false), 0);
    ASSERT_EQ(ImportFile(standard.BackEnd(), door.File(), true), 0);

    Zireru4BackEnd other;
    ASSERT_EQ(other.DeleteZoro(AcceptedStandard::Id()), 0);
    ASSERT_EQ(ImportFile(other, door.File(), true), 0);
    standard.BackEnd().Refresh();
    EXPECT_EQ(standard.BackEnd().SaveAllZoroList(standard.BackEnd().GetAllZoroList().result), 0);
}

TEST(Import, LeavesDefinitionsInUseUntilOthersAreAccepted) {
    AcceptedStandard standard;
    // Names the folder of the definition that counts, and the message in it.
    const auto page = [&](const std::string& message) {
        const MsgId id = AcceptedStandard::Message(message);
        const fs::path file = standard.BackEnd().GetHelpPath(&id, nullptr, nullptr).result;
        return (file.parent_path().filename() / file.stem()).string();
    };
    StandardCopy roof;  // brings a message of the sample with another definition
    roof.RenameMessages("ROOF", "LADDER", "BED REQUEST");
    const auto importRoof = [&](bool accept) { return ImportFile(standard.BackEnd(), roof.File(), accept); };

    ASSERT_EQ(importRoof(false), 0);
    EXPECT_EQ(page("BED REQUEST"), "HUT_REPORT/messagesBedRequest");
    EXPECT_EQ(page("LADDER"), "1.0/messages");
    ASSERT_EQ(importRoof(true), 0);
    EXPECT_EQ(page("BED REQUEST"), "ROOF.1/messagesSupplyOrder");
    EXPECT_EQ(page("LADDER"), "ROOF.1/messagesBedRequest");
    EXPECT_EQ(page("HUT REPORT"), "HUT_REPORT/messagesHutReport");
}

TEST(Import, BringsAllFilesOrNone) {
    AcceptedStandard standard;
    StandardCopy roof, ladder;
    roof.RenameMessages("ROOF", "SHINGLE", "BED REQUEST");
    ladder.RenameMessages("LADDER", "STEP", "SHINGLE");
    const auto count = [&] { return standard.BackEnd().GetAllZoroList().result[0]->messages.size(); };
    const auto import = [&] {
        const auto files = standard.BackEnd().BeginImport(nullptr, true);
        EXPECT_EQ(files->Add(roof.File()), 0);
        EXPECT_EQ(files->Add(ladder.File()), 0);
        EXPECT_EQ(count(), 3U);
        return files->Finish();
    };
    const std::string sound = ReadFileContents(ladder.Schemas() / "sets.xsd");
    WriteWholeFile(ladder.Schemas() / "sets.xsd", "<broken");
    EXPECT_THROW(import(), std::exception);
    EXPECT_EQ(count(), 3U);
    WriteWholeFile(ladder.Schemas() / "sets.xsd", sound);
    import();
    EXPECT_EQ(count(), 7U);
}

TEST(Import, TellsWhoseSchemasReplaceWhose) {
    const OwnSchemaFolder folder;
    const StandardCopy one, other;
    Zireru4BackEnd backEnd;
    const auto files = backEnd.BeginImport(nullptr, true);
    for (const StandardCopy* const standard : {&one, &other}) EXPECT_EQ(files->Add(standard->File()), 0);
    EXPECT_THAT(folder.Log(), Contains(HasSubstr("The schemas in " + other.Schemas().string() +
                                                 " replace those in " + one.Schemas().string())));
}

/// As the log asks for where files of a standard are missing.
TEST(Import, OfWhatIsMissingLeavesTheOtherSchemaSets) {
    const OwnSchemaFolder schemas;
    StandardCopy roads;
    roads.RenameMessages("ROAD", "RIDE", "FUEL");
    {
        Zireru4BackEnd host;
        ASSERT_EQ(ImportFile(host, StandardCopy().File(), true), 0);
        ASSERT_EQ(ImportFile(host, roads.File(), true), 0);
    }
    const fs::path folder = schemas.Path() / "huts_1.0_RARUVUZO";
    fs::remove(folder / "schemadata.bin2");
    fs::remove_all(folder / "ROAD");

    Zireru4BackEnd host;
    EXPECT_FALSE(host.UpdateSchemas(nullptr).result);
    ASSERT_EQ(ImportFile(host, roads.File(), true), 0);
    for (const char* const message : {"HUT REPORT", "ROAD"})
        EXPECT_TRUE(host.GetMsgDef(AcceptedStandard::Message(message)).result) << message;
}

TEST(Import, LeavesSchemasFromWhichADamagedDefinitionIsMadeAnew) {
    AcceptedStandard standard;
    StandardCopy next;
    next.Replace("fields.xsd", "\"WET\"", "\"DAMP\"");
    next.Replace("fields.xsd", ">WET<", ">DAMP<");
    next.RenameMessages("ROOF", "BED REQUEST", "LADDER");
    ASSERT_EQ(ImportFile(standard.BackEnd(), next.File(), true), 0);
    const fs::path folder = standard.SchemaFolder() / "huts_1.0_RARUVUZO" / "ROOF";
    const auto ask = [] {
        Zireru4BackEnd host;
        host.UpdateSchemas(nullptr);
        const FieldId field{AcceptedStandard::Message("BED REQUEST"), "0011/001"};
        const std::string value = host.GetLegalFieldValues(field).result.codes->next->text;
        return value + (host.UpdateSchemas(nullptr).result ? "" : ", and a standard is missing");
    };
    const auto damage = [&](const fs::path& file) {
        std::string content = ReadFileContents(file);
        content[content.size() / 2] ^= 1;
        WriteWholeFile(file, content);
    };
    damage(folder / "standard.bin2");
    EXPECT_EQ(ask(), "DAMP");

    fs::rename(folder, folder.string() + ".away");
    {
        Zireru4BackEnd host;
        EXPECT_FALSE(host.UpdateSchemas(nullptr).result);
        EXPECT_FALSE(host.GetMsgDef(AcceptedStandard::Message("BED REQUEST")).result);
    }
    fs::rename(folder.string() + ".away", folder);
    EXPECT_EQ(ask(), "DAMP") << "a copy of the site has just arrived";

    damage(folder / "standard.bin2");
    damage(folder / "backup" / "sets.xsd.gz");
    EXPECT_EQ(ask(), "WET, and a standard is missing") << "an older import judges";
    ASSERT_EQ(ImportFile(standard.BackEnd(), next.File(), true), 0);
    EXPECT_EQ(ask(), "DAMP");
}

}  // namespace
}  // namespace Dunex::Engine
