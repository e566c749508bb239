#include "zireru4/import/import_schemas.h"

#include <algorithm>
#include <map>

#include <gmock/gmock.h>

#include <dunex/exception.h>

#include "own_settings.h"
#include "zireru4/import/imported_standard.h"
#include "zireru4/standard_copy.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/schema_folder_update.h"

namespace Zireru4 {
namespace {

namespace fs = boost::filesystem;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

using Store = std::unique_ptr<SchemaManager>;

class ImportSchemasTest : public testing::Test {
protected:
    ImportSchemasTest() { LoadOwnSettings(); }

    bool Import(const StandardCopy& standard, Store& store) {
        return ImportSchemas(nullptr, errors_, store, standard.Schemas(), schemas_, false);
    }

    std::string Definition(const std::string& folder = "HUT_REPORT") const {
        const auto standard = StandardManager::Open(baseline_ / folder / "standard.bin2");
        return standard ? Definition::DefinitionText::Of(standard->Root()) : "none";
    }

    /// Every file below the data folder with its content, but for what an import has only begun.
    std::map<std::string, std::string> Files() const {
        std::map<std::string, std::string> files;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(log_.Folder())) {
            const fs::path& file = entry.path();
            if (fs::is_regular_file(file) && file.extension() != ".tmp" && file.filename() != "log") {
                files[file.lexically_relative(log_.Folder()).string()] = ReadFileContents(file);
            }
        }
        return files;
    }

    const StandardCopy sample_;
    const LogFile log_;
    const fs::path schemas_ = log_.Folder() / "data" / "schemas";
    const fs::path baseline_ = schemas_ / "huts_1.0_RARUVUZO";
    RecordingErrorHandler errors_;
};

std::vector<std::string> Messages(Store& store) {
    std::vector<std::string> names;
    for (const auto& message : store->Root().messages) names.emplace_back(message->name);
    return names;
}

TEST_F(ImportSchemasTest, ADefinitionIsUsedWhenItIsAccepted) {
    Store store;
    ASSERT_TRUE(Import({}, store));
    EXPECT_EQ(Definition(), "none");
    EXPECT_FALSE(store->Root().committed);
    EXPECT_THAT(Messages(store), ElementsAre("HUT REPORT", "BED REQUEST", "SUPPLY ORDER"));

    store->Commit();
    EXPECT_THAT(Definition(), HasSubstr("SUPPLY ORDER \"ORDER OF GOODS FROM THE DEPOT\" <SupplyOrder>"));
    EXPECT_THAT(errors_.reports, IsEmpty());

    const SchemaData& baseline = store->Root();
    EXPECT_EQ(baseline.zoroId, "urn:huts:mtf:RARUVUZO:1.0");
    EXPECT_EQ(baseline.title, "RARUVUZO 1.0");
    EXPECT_EQ(baseline.xmlLang, "en");
    const IdentifyingFields* fields = baseline.FindIdentifyingFields("MSGID");
    ASSERT_TRUE(fields);
    EXPECT_THAT(fields->messageName, ElementsAre(1));
    EXPECT_THAT(fields->standardName, ElementsAre(2));
    EXPECT_THAT(fields->version, ElementsAre(3));
    EXPECT_THAT(fields->freeText, IsEmpty());
}

TEST_F(ImportSchemasTest, ImportsThatWaitAddUp) {
    StandardCopy roof;
    roof.RenameMessages("ROOF", "BED REQUEST", "LADDER");
    Store store;
    ASSERT_TRUE(Import({}, store));
    ASSERT_TRUE(Import(roof, store));
    store->Commit();
    EXPECT_THAT(Messages(store), ElementsAre("HUT REPORT", "BED REQUEST", "SUPPLY ORDER", "ROOF", "LADDER"));
    EXPECT_EQ(store->FindStandardFolder("HUT REPORT"), baseline_ / "HUT_REPORT");
    EXPECT_EQ(store->FindStandardFolder("BED REQUEST"), baseline_ / "ROOF");
    EXPECT_THAT(Definition("ROOF"), HasSubstr("LADDER"));

    // This message has come with others: its new definition leaves theirs alone.
    StandardCopy ladder;
    ladder.RenameMessages("LADDER", "STEP", "RUNG");
    ASSERT_TRUE(Import(ladder, store));
    store->Commit();
    EXPECT_THAT(Definition("ROOF"), HasSubstr("ROOF"));
    EXPECT_EQ(store->FindStandardFolder("LADDER"), baseline_ / "LADDER");
}

TEST_F(ImportSchemasTest, AKnownMessageKeepsItsRecord) {
    Store store;
    ASSERT_TRUE(Import({}, store));
    store->Commit();
    {
        SchemaManager::WriteScope scope(*store);
        MessageData& message = *store->Root().FindMessage("BED REQUEST");
        message.state = RecordState::SetAside;
        message.validTo = 1234;
        store->CreateTemplateData(message).type = 'I';
        scope.Commit();
    }
    ASSERT_TRUE(Import({}, store));
    const MessageData& message = *store->Root().FindMessage("BED REQUEST");
    EXPECT_EQ(message.state, RecordState::Active);
    EXPECT_EQ(message.validTo, 1234);
    EXPECT_EQ(message.templates.size(), 2u);
    EXPECT_EQ(store->Root().templateCounter, 4);
}

TEST_F(ImportSchemasTest, AFaultInAnyFileLeavesEverythingAsItWas) {
    Store store;
    ASSERT_TRUE(Import({}, store));
    store->Commit();
    WriteWholeFile(baseline_ / "HUT_REPORT" / "messagesHutReport.html", "A help page");
    WriteWholeFile(baseline_ / "HUT_REPORT" / "settings.json", "{}");
    const auto before = Files();

    const struct {
        const char *file, *old, *replacement, *fault;
    } cases[] = {
        {"fields.xsd", "<MaximumLength>", "<MaximumLength>x", "mpz_set_str"},
        {"composites.xsd", "type=\"f:", "type=\"f:Missing", "Missing"},
        {"sets.xsd", "base=\"f:", "base=\"f:Missing", "Missing"},
        {"messages.xsd", "base=\"s:", "base=\"s:Missing", "Missing"},
        {"messages.xsd", "</xsd:schema>", "", "Invalid or empty XSD Schema."},
        {"messages.xsd", "urn:huts:mtf:RARUVUZO:1.0:HUT_REPORT", "huts", "namespace"},
    };
    for (const auto& [file, old, replacement, fault] : cases) {
        StandardCopy broken;
        broken.Replace(file, old, replacement);
        EXPECT_THAT(FailureOf([&] { Import(broken, store); }), HasSubstr(fault)) << file;
        EXPECT_EQ(Files(), before) << file;
        EXPECT_TRUE(store->Root().FindMessage("HUT REPORT")) << file;
    }

    StandardCopy incomplete;
    fs::remove(incomplete.Schemas() / "composites.xsd");
    EXPECT_FALSE(Import(incomplete, store));
    EXPECT_THAT(errors_.reports,
                Contains(HasSubstr("Error importing folder " + incomplete.Schemas().string())));
    EXPECT_EQ(Files(), before);

    ASSERT_TRUE(Import({}, store));
    EXPECT_TRUE(fs::exists(baseline_ / "HUT_REPORT" / "messagesHutReport.html"));
    store->Commit();  // the pages would show the old definition
    EXPECT_FALSE(fs::exists(baseline_ / "HUT_REPORT" / "messagesHutReport.html"));
    EXPECT_FALSE(fs::exists(baseline_ / "HUT_REPORT" / "settings.json"));
}

TEST_F(ImportSchemasTest, NamesThatLeadOutOfTheSchemaFolderAreRefused) {
    const char* const namespaces[] = {
        "urn:huts:mtf:RARUVUZO:1.0:..%2F..%2Foutside",
        "urn:huts:mtf:RARUVUZO:1.0:..",
        "urn:..%2F..%2Foutside:mtf:RARUVUZO:1.0:HUT_REPORT",
        "urn:huts:mtf:RARUVUZO:1.0:a%1Ab",
    };
    for (const char* const name : namespaces) {
        StandardCopy standard;
        standard.Replace("messages.xsd", "urn:huts:mtf:RARUVUZO:1.0:HUT_REPORT", name);
        Store store;
        EXPECT_THROW(Import(standard, store), Dunex::Engine::Exception) << name;
        EXPECT_THAT(Files(), IsEmpty()) << name;
        EXPECT_FALSE(fs::exists(log_.Folder() / "data")) << name;
    }
}

TEST_F(ImportSchemasTest, NoTextOfALocalFileGetsIntoAStore) {
    const TemporaryDirectory home;
    WriteWholeFile(home.GetPath() / "key", "TheSecret");
    StandardCopy standard;
    standard.Replace("messages.xsd", "<xsd:schema",
                     "<!DOCTYPE xsd:schema [<!ENTITY key SYSTEM \"" + (home.GetPath() / "key").string() +
                         "\"><!ENTITY place \"HUT\">]><xsd:schema");
    standard.Replace("messages.xsd", "EVENING REPORT OF A HUT", "REPORT OF A &place;&key;");
    Store store;
    ASSERT_TRUE(Import(standard, store));
    EXPECT_EQ(store->Root().FindMessage("HUT REPORT")->identifier, "REPORT OF A HUT");
    store->Commit();
    for (const auto& [file, content] : Files()) EXPECT_EQ(content.find("TheSecret"), content.npos) << file;
}

TEST_F(ImportSchemasTest, AnotherEngineBuildsTheSameFromTheKeptSchemas) {
    StandardCopy roof;
    roof.RenameMessages("ROOF", "SHINGLE", "LADDER");
    Store store;
    ASSERT_TRUE(Import({}, store));
    ASSERT_TRUE(Import(roof, store));
    store->Commit();
    const std::string hut = Definition(), ladder = Definition("ROOF");
    const auto messages = Messages(store);
    store.reset();

    const fs::path file = baseline_ / "schemadata.bin2";
    const auto older =
        MappedStore::Open<SchemaData>(file, MappedStore::Access::Read)->Copy(baseline_ / "older");
    *older->Buffer().find<Text>("dataversion").first = "ZOLT Dunex Version 5.6";
    older->Publish(file);

    OpenStores stores;
    const auto import = [&](Store& built, const fs::path& schemaFiles) {
        return ImportSchemas(nullptr, errors_, built, schemaFiles, schemas_, true);
    };
    SchemaFolderUpdate update(stores, schemas_, "", import, nullptr);
    ASSERT_TRUE(update.Run(false));
    ASSERT_EQ(stores.size(), 1u);
    EXPECT_EQ(Messages(stores[0]), messages);
    EXPECT_EQ(Definition(), hut);
    EXPECT_EQ(Definition("ROOF"), ladder);

    std::vector<std::string> files;
    for (const auto& [name, content] : Files()) files.push_back(fs::path(name).filename().string());
    EXPECT_THAT(files, Contains("messages.xsd.gz"));
    EXPECT_THAT(files, Not(Contains("messages.xsd")));
}

TEST_F(ImportSchemasTest, SchemasAreReplacedWhenTheImportIsAccepted) {
    Store store;
    ASSERT_TRUE(Import({}, store));
    store->Commit();
    const auto kept = [&] { return ReadFileContents(baseline_ / "HUT_REPORT" / "backup" / "fields.xsd.gz"); };
    const std::string before = kept();
    StandardCopy changed;
    changed.Replace("fields.xsd", "signposts", "doors");
    ASSERT_TRUE(Import(changed, store));
    EXPECT_EQ(kept(), before);
    ASSERT_TRUE(store->ReturnToCommitted());
    EXPECT_EQ(kept(), before);
    ASSERT_TRUE(Import(changed, store));
    store->Commit();
    EXPECT_NE(kept(), before);
}

TEST_F(ImportSchemasTest, AMessageThatANewEditionLacksFallsBackToAnotherImportOrGoes) {
    StandardCopy roof;  // defines a message of the sample, too
    roof.RenameMessages("ROOF", "LADDER", "BED REQUEST");
    Store store;
    for (const StandardCopy* standard : std::initializer_list<const StandardCopy*>{&roof, &sample_}) {
        ASSERT_TRUE(Import(*standard, store));
        store->Commit();
    }
    EXPECT_EQ(store->FindStandardFolder("BED REQUEST"), baseline_ / "HUT_REPORT");
    EXPECT_THAT(FoldersInImportOrder(baseline_), ElementsAre(baseline_ / "ROOF", baseline_ / "HUT_REPORT"));

    StandardCopy edition;
    edition.Replace("messages.xsd", "BED REQUEST", "BED OFFER");
    edition.Replace("messages.xsd", "SUPPLY ORDER", "SUPPLY OFFER");
    ASSERT_TRUE(Import(edition, store));
    ASSERT_TRUE(store->Accepted()->Root().FindMessage("SUPPLY ORDER"));
    store->Commit();
    EXPECT_THAT(Messages(store),
                ElementsAre("ROOF", "LADDER", "BED REQUEST", "HUT REPORT", "BED OFFER", "SUPPLY OFFER"));
    EXPECT_EQ(store->FindStandardFolder("BED REQUEST"), baseline_ / "ROOF");
}

TEST_F(ImportSchemasTest, SchemasThatLieInTheirOwnStandardFolderAreKept) {
    Store store;
    const fs::path standard = baseline_ / "HUT_REPORT";
    fs::create_directories(standard);
    const StandardCopy sample;
    for (const fs::directory_entry& entry : fs::directory_iterator(sample.Schemas())) {
        fs::copy_file(entry.path(), standard / entry.path().filename());
    }
    fs::rename(standard / "messages.xsd", standard / "MESSAGES.XSD");
    const fs::path sameFolder = standard / ".." / "HUT_REPORT";
    ASSERT_TRUE(ImportSchemas(nullptr, errors_, store, sameFolder, schemas_, false));
    store->Commit();
    EXPECT_TRUE(fs::exists(standard / "fields.xsd"));
    EXPECT_TRUE(fs::exists(standard / "backup" / "messages.xsd.gz"));
}

}  // namespace
}  // namespace Zireru4
