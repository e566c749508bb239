#include "zireru4/import/import_schemas.h"

#include <algorithm>
#include <map>

#include <boost/filesystem/directory.hpp>
#include <gmock/gmock.h>
#include <libxml/xmlmemory.h>

#include <dunex/exception.h>

#include "full_disk.h"
#include "own_settings.h"
#include "runtime/gzip_file.h"
#include "runtime/platform/folders.h"
#include "zireru4/import/identity.h"
#include "zireru4/import/imported_standard.h"
#include "zireru4/standard_copy.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/schema_manager.h"
#include "zireru4/store/store_files.h"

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

    /// Leaves the import waiting.
    void ImportFolder(const fs::path& schemaFiles, Store& store) {
        const auto identity = ReadStandardInfo(schemaFiles);
        BaselineImport import(BaselineFolderFor(identity, schemas_));
        ImportSchemas(nullptr, import, identity, schemaFiles);
        import.Offer();
        store = std::make_unique<SchemaManager>(WaitingStore(import.BaselineFolder()));
    }
    void Import(const StandardCopy& standard, Store& store) { ImportFolder(standard.Schemas(), store); }

    std::string Definition(const std::string& folder = "HUT_REPORT") const {
        const auto store = OpenStore<Definition::Standard>(baseline_ / folder / "standard.bin2");
        return store ? Definition::DefinitionText::Of(*store->FindRoot<Definition::Standard>()) : "none";
    }

    /// Every file below the data folder with its content.
    std::map<std::string, std::string> Files() const {
        std::map<std::string, std::string> files;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(log_.Folder())) {
            const fs::path& file = entry.path();
            if (fs::is_regular_file(file) && file.filename() != "log") {
                files[file.lexically_relative(log_.Folder()).string()] = ReadFileContents(file);
            }
        }
        return files;
    }

    const StandardCopy sample_;
    const LogFile log_;
    const fs::path schemas_ = log_.Folder() / "data" / "schemas";
    const fs::path baseline_ = schemas_ / "huts_1.0_RARUVUZO";
};

std::vector<std::string> Messages(Store& store) {
    std::vector<std::string> names;
    for (const auto& message : store->Root().messages) names.emplace_back(message->name);
    return names;
}

TEST_F(ImportSchemasTest, ADefinitionIsUsedWhenItIsAccepted) {
    Store store;
    Import({}, store);
    EXPECT_EQ(store->Accepted(), nullptr);
    EXPECT_FALSE(store->Root().isAccepted);
    EXPECT_THAT(Messages(store), ElementsAre("HUT REPORT", "BED REQUEST", "SUPPLY ORDER"));

    store->Accept();
    EXPECT_THAT(Definition(), HasSubstr("SUPPLY ORDER \"ORDER OF GOODS FROM THE DEPOT\" <SupplyOrder>"));
    EXPECT_THAT(log_.Reports(), IsEmpty());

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
    Import({}, store);
    Import(roof, store);
    store->Accept();
    EXPECT_THAT(Messages(store), ElementsAre("HUT REPORT", "BED REQUEST", "SUPPLY ORDER", "ROOF", "LADDER"));
    EXPECT_EQ(store->FindStandardFolder("HUT REPORT"), baseline_ / "HUT_REPORT");
    EXPECT_EQ(store->FindStandardFolder("BED REQUEST"), baseline_ / "ROOF");
    EXPECT_THAT(Definition("ROOF"), HasSubstr("LADDER"));

    // This message has come with others: its new definition leaves theirs alone.
    StandardCopy ladder;
    ladder.RenameMessages("LADDER", "STEP", "RUNG");
    Import(ladder, store);
    store->Accept();
    EXPECT_THAT(Definition("ROOF"), HasSubstr("ROOF"));
    EXPECT_EQ(store->FindStandardFolder("LADDER"), baseline_ / "LADDER");
}

TEST_F(ImportSchemasTest, AKnownMessageKeepsItsRecord) {
    Store store;
    Import({}, store);
    store->Accept();
    {
        SchemaManager::WriteScope scope(*store);
        MessageData& message = *store->Root().FindMessage("BED REQUEST");
        message.state = RecordState::SetAside;
        message.validTo = 1234;
        store->Root().AddTemplate(message).type = 'I';
        scope.Commit();
    }
    Import({}, store);
    const MessageData& message = *store->Root().FindMessage("BED REQUEST");
    EXPECT_EQ(message.state, RecordState::Active);
    EXPECT_EQ(message.validTo, 1234);
    EXPECT_EQ(message.templates.size(), 2u);
    EXPECT_EQ(store->Root().templateCounter, 4);
}

TEST_F(ImportSchemasTest, AFaultInAnyFileLeavesEverythingAsItWas) {
    Store store;
    Import({}, store);
    store->Accept();
    const auto before = Files();

    const struct {
        const char *file, *old, *replacement, *fault;
    } cases[] = {
        {"fields.xsd", "<MaximumLength>", "<MaximumLength>x", "mpz_set_str"},
        {"composites.xsd", "type=\"f:", "type=\"f:Missing", "Missing"},
        {"sets.xsd", "base=\"f:", "base=\"f:Missing", "Missing"},
        {"messages.xsd", "base=\"s:", "base=\"s:Missing", "Missing"},
        {"messages.xsd", "xsd:element", "xsd:group", "The standard has no message."},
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
}

TEST_F(ImportSchemasTest, WhatAHostHasPutBesideTheDefinitionGoesAlongButNotItsHelpPages) {
    Store store;
    Import({}, store);
    store->Accept();
    for (const char* const name : {"sets.xsl", "words.xml", "sets.xsd", "messagesHutReport.html"}) {
        WriteWholeFile(baseline_ / "HUT_REPORT" / name, "of the host");
    }
    Import({}, store);
    EXPECT_THAT(
        ListFolder(baseline_ / "HUT_REPORT.1"),
        ElementsAre("Zolt-Default-Variables.xml", "backup", "sets.xsl", "standard.bin2", "words.xml"));

    fs::copy_file(sample_.Schemas() / "fields.xsd", baseline_ / "HUT_REPORT" / "fields.xsd");
    fs::copy_file(sample_.Schemas() / "composites.xsd", baseline_ / "HUT_REPORT" / "composites.xsd");
    fs::copy_file(sample_.Schemas() / "messages.xsd", baseline_ / "HUT_REPORT" / "messages.xsd");
    ReplaceWithCopy(sample_.Schemas() / "sets.xsd", baseline_ / "HUT_REPORT" / "sets.xsd");
    store->GiveUpWaiting();
    ImportFolder(baseline_ / "." / "HUT_REPORT", store);
    EXPECT_TRUE(fs::exists(store->FindStandardFolder("HUT REPORT") / "sets.xsd"))
        << "the host imports from there";
}

TEST_F(ImportSchemasTest, DefaultVariablesMayLieBesideTheSchemasOrTheirFolder) {
    WriteWholeFile(sample_.Schemas() / "Zolt-Default-Variables.xml",
                   "<DefaultVariables><HutName value='OTHER'/><Warden value='MAX'/></DefaultVariables>");
    Dunex::Config& settings = Dunex::GetConfiguration();
    const auto variables = [&] {
        std::string all;
        for (const char* const name : {"HutName", "HutSquare", "Warden"}) {
            const Dunex::ConfigKey key(Dunex::ConfigKeys::kDefaultValues, name);
            all += settings.GetString(key, "-") + "|";
            if (settings.Exists(key)) settings.Delete(key);
        }
        return all;
    };
    variables();
    Store store;
    Import(sample_, store);
    store->Accept();
    EXPECT_EQ(variables(), "LARCH HUT|C 12|MAX|");

    BaselineImport again(baseline_, nullptr);
    for (const std::string folder : {"HUT_REPORT", "HUT_REPORT.1"}) {
        EXPECT_TRUE(ImportKeptSchemas(nullptr, again, {folder, "HUT_REPORT", {}}));
        EXPECT_EQ(variables(), "LARCH HUT|C 12|MAX|") << folder;
    }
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
    Import(standard, store);
    EXPECT_EQ(store->Root().FindMessage("HUT REPORT")->identifier, "REPORT OF A HUT");
    store->Accept();
    for (const auto& [file, content] : Files()) EXPECT_EQ(content.find("TheSecret"), content.npos) << file;
}

TEST_F(ImportSchemasTest, AnotherEngineBuildsTheSameFromTheKeptSchemas) {
    StandardCopy roof;
    roof.RenameMessages("ROOF", "SHINGLE", "LADDER");
    Store store;
    Import({}, store);
    Import(roof, store);
    store->Accept();
    const std::string hut = Definition(), ladder = Definition("ROOF");
    const auto messages = Messages(store);

    // Somebody has unpacked some of them, and changed a copy.
    const fs::path backup = baseline_ / "HUT_REPORT" / "backup";
    GunzipFile(backup / "sets.xsd.gz", backup / "sets.xsd");
    fs::remove(backup / "sets.xsd.gz");
    WriteWholeFile(backup / "fields.xsd", "<no schema/>");

    BaselineImport import(baseline_, nullptr);
    for (const ListedImport& kept : ReadImportOrder(baseline_)) {
        EXPECT_TRUE(ImportKeptSchemas(nullptr, import, kept));
    }
    import.Accept();
    store->Refresh();
    EXPECT_EQ(Messages(store), messages);
    EXPECT_EQ(Definition("HUT_REPORT.1"), hut);
    EXPECT_EQ(Definition("ROOF.1"), ladder);
    EXPECT_THAT(ListFolder(baseline_ / "ROOF"),
                ElementsAre("Zolt-Default-Variables.xml", "backup", "standard.bin2"));

    fs::remove(baseline_ / "ROOF.1" / "standard.bin2");
    EXPECT_TRUE(MendDefinition(baseline_ / "ROOF.1"));
    EXPECT_EQ(Definition("ROOF.1"), ladder);
}

TEST_F(ImportSchemasTest, OnlyWhatKeptSchemasSaySpeaksAgainstThem) {
    Store store;
    Import({}, store);
    store->Accept();
    const auto importAgain = [&](Dunex::Engine::MtfProgress* progress = nullptr) {
        BaselineImport import(baseline_, nullptr);
        return ImportKeptSchemas(progress, import, ReadImportOrder(baseline_).front());
    };
    struct : Dunex::Engine::MtfProgress {
        bool Report(int, const char*) override { throw std::runtime_error("The host has enough"); }
    } impatient;
    EXPECT_THROW(importAgain(&impatient), std::runtime_error);
    for (const rlim_t size : {2'000, 12'000'000}) {
        const FullDisk disk(size);
        EXPECT_THROW(importAgain(), ZOLT::Exception) << size;
    }
    EXPECT_TRUE(importAgain());

    const auto noMore = [](void*, std::size_t) -> void* { return nullptr; };
    xmlMemSetup(std::free, std::malloc, noMore, strdup);
    EXPECT_THROW(importAgain(), std::bad_alloc);
    xmlMemSetup(std::free, std::malloc, std::realloc, strdup);
    EXPECT_TRUE(importAgain());

    const fs::path kept = baseline_ / "HUT_REPORT" / "backup" / "sets.xsd.gz";
    WriteWholeFile(baseline_ / "sets", "<no schema/>");
    GzipFile(baseline_ / "sets", kept);
    EXPECT_FALSE(importAgain());
    WriteWholeFile(kept, ReadFileContents(kept).substr(0, 15));
    EXPECT_FALSE(importAgain());
    fs::remove(kept);
    EXPECT_FALSE(importAgain());
}

TEST_F(ImportSchemasTest, AMessageThatANewEditionLacksFallsBackToAnotherImportOrGoes) {
    StandardCopy roof;  // defines a message of the sample, too
    roof.RenameMessages("ROOF", "LADDER", "BED REQUEST");
    Store store;
    for (const StandardCopy* standard : std::initializer_list<const StandardCopy*>{&roof, &sample_}) {
        Import(*standard, store);
        store->Accept();
    }
    EXPECT_EQ(store->FindStandardFolder("BED REQUEST"), baseline_ / "HUT_REPORT");

    StandardCopy edition;
    edition.Replace("messages.xsd", "BED REQUEST", "BED OFFER");
    edition.Replace("messages.xsd", "SUPPLY ORDER", "SUPPLY OFFER");
    Import(edition, store);
    ASSERT_TRUE(store->Accepted()->Root().FindMessage("SUPPLY ORDER"));
    store->Accept();
    EXPECT_THAT(Messages(store),
                ElementsAre("ROOF", "LADDER", "BED REQUEST", "HUT REPORT", "BED OFFER", "SUPPLY OFFER"));
    EXPECT_EQ(store->FindStandardFolder("BED REQUEST"), baseline_ / "ROOF");
}

}  // namespace
}  // namespace Zireru4
