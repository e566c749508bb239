/*
 * Checks which files Dispatcher::ImportFile picks from a path, in which order, and to which
 * back-end it gives them. Each test lays out empty files in a temporary folder and imports from
 * there. The fake back-ends record each file that their Import object receives and whether it was
 * finished, and they answer with a status that the test sets. Further tests cover the catalogues
 * returned, a failure before the start, and a stop by the host.
 */
#include <algorithm>
#include <string>
#include <vector>

#include <boost/filesystem.hpp>
#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

#include "api/dispatch/fake_back_end.h"
#include "runtime/files.h"
#include "runtime/log_file.h"
#include "runtime/temporary_directory.h"

namespace Dunex::Engine {
namespace {

using Texts = std::vector<std::string>;

class ImportingBackEnd final : public BackEnd {
public:
    int status = 0;
    Texts files;
    CatalogueList brought;
    bool hasFinished = false;
    bool brokenSchemas = false;

    std::unique_ptr<Import> BeginImport(MtfProgress*, bool) override {
        // It writes into the back-end through a reference, so that the record outlives the import,
        // and the back-end has to outlive it in turn.
        struct Files final : Import {
            explicit Files(ImportingBackEnd& itsBackEnd) : backEnd(itsBackEnd) {}
            int Add(const Path& file) override {
                backEnd.files.push_back(file.string());
                return backEnd.status;
            }
            CatalogueList Finish() override {
                backEnd.hasFinished = true;
                return backEnd.brought;
            }
            ImportingBackEnd& backEnd;
        };
        // Reset at each beginning, so that a true value from an earlier import cannot hide that
        // this one was not finished.
        hasFinished = false;
        return std::make_unique<Files>(*this);
    }
    Answer<std::string> GetSchemaIdentity(const Path&) override {
        if (brokenSchemas) throw std::runtime_error("broken");
        return {};
    }
};

class FileImport : public testing::Test {
protected:
    void SetUp() override { Log_Suspend(); }

    void Make(const Texts& files) {
        for (const std::string& file : files) {
            boost::filesystem::create_directories((folder.GetPath() / file).parent_path());
            WriteWholeFile(folder.GetPath() / file, "");
        }
    }

    int Import(const std::string& path, MtfProgress* progress = nullptr) {
        // Cleared here because a test may import several times and compares the files of the last
        // run.
        legacy->files.clear();
        standards->files.clear();
        return dispatcher.ImportFile(progress, (folder.GetPath() / path).string(), false).status;
    }

    /// What both back-ends imported, below the folder of the test.
    Texts Imported() const {
        // Files of the legacy back-end come first whatever the real sequence was, so this shows
        // the order within a back-end but not between the two.
        Texts all = legacy->files;
        all.insert(all.end(), standards->files.begin(), standards->files.end());
        // The 1 is for the separator after the folder.
        for (std::string& file : all) file.erase(0, folder.GetPath().size() + 1);
        return all;
    }

    TemporaryDirectory folder;
    std::shared_ptr<ImportingBackEnd> legacy = std::make_shared<ImportingBackEnd>();
    std::shared_ptr<ImportingBackEnd> standards = std::make_shared<ImportingBackEnd>();
    Dispatcher dispatcher{{legacy, standards}};
};

TEST_F(FileImport, GoesByTheExtension) {
    // The two statuses tell which back-end was asked: 24 for .mf and .id, -7 for .xsd and .bin2. A
    // file that neither takes gives 1. The empty name stands for the test's folder, which has no
    // files yet and gives 0.
    legacy->status = 24;
    standards->status = -7;
    const std::vector<std::pair<std::string, int>> cases{
        {"a.MF", 24}, {"a.b.id", 24}, {"a.xsd", -7}, {"a.bin2", -7}, {"a.bin", 1},
        {"a.icp", 1}, {"mf", 1},      {"", 0},       {"._a.id", 1},
    };
    for (const auto& [file, status] : cases) EXPECT_EQ(Import(file), status) << file;

    // Here the path itself is empty, unlike the empty name above, to which the helper adds the
    // folder.
    EXPECT_EQ(dispatcher.ImportFile(nullptr, "", false).status, 1);
}

TEST_F(FileImport, FindsTheFilesOfAFolder) {
    // Folder a has a full schema set, which goes in by its messages file whatever the case of the
    // names. Folder b lacks two of the four files and is passed over. In c, SchemaData.bin2 stands
    // for the whole folder, including c/d. Names that begin with "._" do not count.
    Make({"a/1.mf", "a/Messages.XSD", "a/Fields.xsd", "a/composites.xsd", "a/sets.xsd", "a/readme.txt",
          "a/._1.mf", "a/._messages.xsd", "b/messages.xsd", "b/fields.xsd", "c/SchemaData.bin2", "c/2.mf",
          "c/d/3.mf", "e/f/4.id"});
    // Following this link would lead back to the top without end.
    boost::filesystem::create_directory_symlink(folder.GetPath(), folder.GetPath() / "e" / "ring");
    // A link to itself cannot be resolved and must not make the import fail.
    boost::filesystem::create_symlink("itself", folder.GetPath() / "e" / "itself");
    EXPECT_EQ(Import(""), 0);
    EXPECT_EQ(Imported(), (Texts{"a/1.mf", "e/f/4.id", "a/Messages.XSD", "c/SchemaData.bin2"}));

    // A catalogue that exists does not end the import of a folder.
    legacy->status = standards->status = 24;
    EXPECT_EQ(Import(""), 0);
    EXPECT_EQ(Imported().size(), 4U);
    // The path is itself a folder with SchemaData.bin2, so the status of that one import comes
    // through instead of 0.
    EXPECT_EQ(Import("c"), 24);

    EXPECT_TRUE(legacy->hasFinished);
    legacy->status = -3;
    EXPECT_EQ(Import(""), -3);
    EXPECT_FALSE(legacy->hasFinished);
    // The negative status keeps e/f/4.id from being added. Neither back-end is finished, although
    // the standards one had answered 24 and not failed.
    EXPECT_EQ(Imported(), (Texts{"a/1.mf", "a/Messages.XSD", "c/SchemaData.bin2"}));
    EXPECT_FALSE(standards->hasFinished);
    EXPECT_EQ(Import("e/"), -3);
}

TEST_F(FileImport, NamesTheFilesOfAFolderWhoseCatalogueIsThere) {
    const LogFile log;
    Make({"1.mf"});
    legacy->status = 24;
    EXPECT_EQ(Import(""), 0);
    EXPECT_THAT(log.Messages(), testing::ElementsAre(testing::HasSubstr("1.mf")));
}

TEST_F(FileImport, TakesWhatLiesInAFolderItselfLast) {
    // Files in subfolders precede those beside the subfolders, at each level: old/older, then old,
    // then the top.
    Make({"1.mf", "old/1.mf", "old/older/1.mf", "previous/1.mf"});
    EXPECT_EQ(Import(""), 0);
    EXPECT_EQ(Imported(), (Texts{"old/older/1.mf", "old/1.mf", "previous/1.mf", "1.mf"}));
}

TEST_F(FileImport, PassesByWhatPackagesHaveForTheEditorsOfUsers) {
    // A "custom mode" folder is left out if it lies below "custom templates", in upper or lower
    // case. Either folder alone is imported as usual.
    Make({"custom mode/1.mf", "custom templates/2.mf", "custom templates/A/custom mode/b/MANIFEST.MF",
          "Custom Templates/A/Custom Mode/3.mf"});
    EXPECT_EQ(Import(""), 0);
    EXPECT_EQ(Imported(), (Texts{"custom mode/1.mf", "custom templates/2.mf"}));
}

TEST_F(FileImport, GoesByTheOrderThatAPackageTells) {
    Make({"A/4.mf", "B/3.mf", "C/1.mf", "D/2.mf"});
    // What precedes the first tab is the folder. C is not listed and goes first, then D, B and A
    // as listed; GONE does not exist and does no harm.
    WriteWholeFile(folder.GetPath() / "import_order.txt", "D\tSET\tMESSAGE\nB\nA\tSET\nGONE\n");
    EXPECT_EQ(Import(""), 0);
    EXPECT_EQ(Imported(), (Texts{"C/1.mf", "D/2.mf", "B/3.mf", "A/4.mf"}));
}

TEST_F(FileImport, NamesEachCatalogueOnceAsItIsInTheEnd) {
    Make({"1.mf", "2.mf", "readme.txt"});
    const auto catalogue = [](const char* id, const char* name) {
        const auto result = boost::make_shared<MtfMfmLmcList>();
        result->zoroId = id;
        result->name = name;
        return result;
    };
    // Catalogue 1 comes twice. The later entry replaces the earlier one but keeps its place before
    // catalogue 2.
    legacy->brought = {catalogue("1", "one"), catalogue("1", "ONE"), catalogue("2", "two")};
    std::string names;
    for (const auto& entry : dispatcher.ImportFile(nullptr, folder.GetPath().string(), true).result) {
        names += entry->name + " ";
    }
    EXPECT_EQ(names, "ONE two ");
}

TEST_F(FileImport, FailsBeforeItBeginsWhenASchemaSetIsBroken) {
    // The set in b has to be complete, or it would be passed over and its identity not asked for.
    // Although a.mf is in order, it must not be added either.
    Make({"a.mf", "b/messages.xsd", "b/fields.xsd", "b/composites.xsd", "b/sets.xsd"});
    standards->brokenSchemas = true;
    EXPECT_THROW(Import(""), std::runtime_error);
    EXPECT_EQ(Imported(), Texts{});
}

TEST_F(FileImport, StopsWhenTheHostSaysSo) {
    struct : MtfProgress {
        bool Report(int step, const char* text) override {
            EXPECT_EQ(step, 0);
            EXPECT_EQ(text, nullptr);
            // The first report returns true and the second false. As 2.mf is still imported, a
            // report follows its file, and 3.mf is the one left out.
            return ++calls < 2;
        }
        int calls = 0;
    } progress;
    Make({"1.mf", "2.mf", "3.mf"});
    EXPECT_EQ(Import("", &progress), 20008);
    EXPECT_EQ(Imported(), (Texts{"1.mf", "2.mf"}));
}

}  // namespace
}  // namespace Dunex::Engine
