#include <cstdlib>
#include <functional>

#include <gmock/gmock.h>

#include "api/packages/auto_import.h"
#include "api/packages/export.h"
#include "api/packages/import.h"
#include "api/packages/message_marks.h"
#include "api/packages/own_templates.h"
#include "api/packages/package_file.h"
#include "api/packages/site.h"
#include "full_disk.h"
#include "own_settings.h"
#include "runtime/log.h"
#include "runtime/log_file.h"
#include "runtime/platform/folders.h"

namespace fs = boost::filesystem;

namespace Dunex::Engine {

BackEnds CreateBackEnds() {
    LoadOwnSettings();
    return {Site::Instance().legacy, Site::Instance().standards};
}

namespace {

using testing::ElementsAre;

class Progress : public MtfProgress {
public:
    bool Report(int step, const char*) override {
        steps.push_back(step);
        return step != stopsAt;
    }

    std::vector<int> steps;
    int stopsAt = -1;
};

MtfMfmLmcList Catalogue(const std::string& id, const std::vector<MtfMfmMessageTree>& messages) {
    MtfMfmLmcList catalogue;
    catalogue.zoroId = id;
    for (const auto& message : messages) {
        catalogue.messages.push_back(boost::make_shared<MtfMfmMessageTree>(message));
    }
    return catalogue;
}

MtfMfmMessageTree Message(const std::string& className, const std::string& id, int state, char enabled) {
    MtfMfmMessageTree message;
    message.className = className;
    message.mtfId = id;
    message.state = state;
    message.enabled = enabled;
    return message;
}

class Packages : public testing::Test {
protected:
    Packages() {
        LoadOwnSettings();
        fs::create_directory(temporary_);
        setenv("TMPDIR", temporary_.c_str(), 1);
    }
    /// Whatever happened, no temporary file remains.
    ~Packages() override {
        EXPECT_THAT(ListFolder(temporary_), ElementsAre());
        unsetenv("TMPDIR");
    }

    /// What a package with a template of somebody's own has in it.
    fs::path ContentWithTemplate() const {
        const fs::path content = folder_.GetPath() / "content";
        fs::create_directories(content / "custom templates/XA");
        WriteWholeFile(content / "custom templates/XA/A.eft",
                       "<mtf_template_file><name>Theirs</name><mtf_template><msgid><zoro_id>X</zoro_id>"
                       "<mtf_id>A</mtf_id></msgid></mtf_template></mtf_template_file>");
        return content;
    }

    SiteBackEnd& legacy_ = *Site::Instance().legacy;
    SiteBackEnd& standards_ = *Site::Instance().standards;
    const TemporaryDirectory folder_;
    const fs::path temporary_ = folder_.GetPath() / "tmp";
    const fs::path package_ = folder_.GetPath() / "site.icp";
};

TEST_F(Packages, AreNotWrittenWhenTheHostStopsOrTheyCannotBe) {
    legacy_.exports = "mission_files/1/ZOLTDEF.ID";
    standards_.exports = "schemas/a/b/fields.xsd";
    const struct {
        const char* what;
        std::function<void(Progress&)> prepare;
        fs::path package;
        std::vector<int> steps;
        bool proceed;
        int standardsAsked;
    } cases[] = {
        {"written", [](Progress&) {}, package_, {4, 6}, true, 1},
        {"stopped behind the package", [](Progress& host) { host.stopsAt = 6; }, package_, {4, 6}, false, 1},
        {"stopped before it", [](Progress& host) { host.stopsAt = 4; }, package_, {4}, false, 1},
        {"no place", [](Progress&) {}, folder_.GetPath() / "missing/site.icp", {4}, false, 1},
        {"stopped in a back-end", [&](Progress&) { legacy_.stopsExport = true; }, package_, {}, false, 0},
        {"nothing selected",
         [&](Progress&) {
             legacy_.stopsExport = false;
             legacy_.exports = standards_.exports = "";
         },
         package_,
         {},
         true,
         1},
    };
    for (const auto& test : cases) {
        Progress host;
        test.prepare(host);
        standards_.exportsAsked = 0;
        bool proceed = true;
        ExportPackage(test.package, {}, &host, proceed);
        EXPECT_EQ(host.steps, test.steps) << test.what;
        EXPECT_EQ(proceed, test.proceed) << test.what;
        EXPECT_EQ(standards_.exportsAsked, test.standardsAsked) << test.what;
        EXPECT_EQ(fs::remove(test.package), test.steps.size() == 2) << test.what;
    }
    bool proceed = true;
    ExportPackage(package_, {"2024:RENAMEDC"}, nullptr, proceed);
    EXPECT_FALSE(proceed);
}

TEST_F(Packages, FailWhenTheirTemplatesCannotBeStored) {
    const fs::path content = ContentWithTemplate();
    ASSERT_TRUE(WritePackage(content, package_));
    standards_.refusesContent = true;
    EXPECT_THROW(ImportFile(nullptr, package_.string(), true), ZOLT::Exception);
    standards_.refusesContent = false;
    EXPECT_EQ(ImportFile(nullptr, package_.string(), true).status, 0);
    EXPECT_EQ(standards_.templates.size(), 1u);
}

TEST_F(Packages, DecideByWhatWasKnownBeforeTheyWereInterrupted) {
    const fs::path content = ContentWithTemplate();
    WriteWholeFile(content / "1.id", "");
    WriteWholeFile(content / "unused templates.xml",
                   "<mtf_templates_unusable_for_creation_list><deleted_template>2024BC</deleted_template>"
                   "</mtf_templates_unusable_for_creation_list>");
    ASSERT_TRUE(WritePackage(content, package_));
    for (const bool bringsOther : {false, true}) {
        legacy_.catalogues = {Catalogue("2024", {Message("C", "B", 3, 'Y')})};
        standards_.refusesContent = true;
        EXPECT_THROW(ImportFile(nullptr, package_.string(), true), ZOLT::Exception);
        legacy_.catalogues[0].messages[0]->state = 1;  // brought back
        if (bringsOther) ImportFile(nullptr, (content / "1.id").string(), true);
        standards_.refusesContent = false;
        EXPECT_EQ(ImportFile(nullptr, package_.string(), true).status, 0);
        EXPECT_EQ(legacy_.catalogues[0].messages[0]->state, bringsOther ? 1 : 3);
    }
}

/// Who is killed before the package has its new name has imported it once already.
TEST_F(Packages, ThatWaitDecideByWhatWasKnownUntilTheyAreRenamed) {
    const fs::path content = ContentWithTemplate();
    WriteWholeFile(content / "1.id", "");
    WriteWholeFile(content / "unused templates.xml",
                   "<mtf_templates_unusable_for_creation_list><deleted_template>2024BC</deleted_template>"
                   "</mtf_templates_unusable_for_creation_list>");
    const fs::path import = GetConfigPath(GetConfiguration(), ConfigKeys::kZoltData, "") / "import";
    const fs::path waiting = import / "site.icp", done = import / "site.icp.done";
    fs::create_directories(done / "in the way");
    ASSERT_TRUE(WritePackage(content, waiting));
    for (const bool isInTheWay : {true, false}) {
        legacy_.catalogues = {Catalogue("2024", {Message("C", "B", isInTheWay ? 3 : 1, 'Y')})};
        ImportWaitingPackages(nullptr);
        EXPECT_EQ(legacy_.catalogues[0].messages[0]->state, 3);
        EXPECT_EQ(fs::exists(waiting), isInTheWay);
        fs::remove_all(done);
    }
}

/// Puts packages back while others are imported, as links.
class Mirror : public Progress {
public:
    Mirror(fs::path source, std::vector<fs::path> packages)
        : source_(std::move(source)), packages_(std::move(packages)) {}

    bool Report(int step, const char* text) override {
        for (const fs::path& package : packages_) {
            if (!fs::exists(package)) fs::create_hard_link(source_, package);
        }
        return Progress::Report(step, text) && steps.size() < 10;
    }

private:
    const fs::path source_;
    const std::vector<fs::path> packages_;
};

TEST_F(Packages, AreImportedOnceInEachStartAlsoWhenTheyComeBack) {
    const fs::path content = folder_.GetPath() / "content";
    fs::create_directory(content);
    WriteWholeFile(content / "1.id", "");
    ASSERT_TRUE(WritePackage(content, package_));
    const fs::path import = GetConfigPath(GetConfiguration(), ConfigKeys::kZoltData, "") / "import";
    const std::vector<fs::path> packages{import / "a.icp", import / "b.icp"};
    fs::create_directories(import);
    for (const fs::path& package : packages) fs::create_hard_link(package_, package);
    fs::create_symlink("/proc/self/mem", import / "0.icp");  // nobody can read it
    WriteWholeFile(import / "._a.icp", "of a Mac");

    const fs::path log = folder_.GetPath() / "log";
    Log_SetFile(log.c_str());
    Mirror mirror(package_, packages);
    ImportWaitingPackages(&mirror);
    EXPECT_EQ(mirror.steps.size(), 2u);
    EXPECT_THAT(ListFolder(import), ElementsAre("._a.icp", "0.icp", "a.icp", "a.icp.done", "b.icp.done"));
    const std::string lines = ReadFileContents(log), failure = "' waits for the next start";
    EXPECT_NE(lines.find(failure), lines.npos);
    EXPECT_EQ(lines.find(failure), lines.rfind(failure)) << lines;

    Progress host;
    ImportWaitingPackages(&host);
    EXPECT_EQ(host.steps.size(), 1u);
    EXPECT_THAT(ListFolder(import), ElementsAre("._a.icp", "0.icp", "a.icp.done", "b.icp.done"));
}

TEST_F(Packages, ArriveWholeHoweverSomebodyHasPackedThem) {
    const struct {
        const char *top, *templateFile, *marks, *variables;
    } cases[] = {
        {".", "custom templates/XA/A.eft", "unused templates.xml", "Zolt-Default-Variables.xml"},
        {"site", "custom templates/XA/A.eft", "unused templates.xml", "Zolt-Default-Variables.xml"},
        {"home/me/site", "Custom Templates/A.EFT", "Unused Templates.xml", "ZOLT-DEFAULT-VARIABLES.XML"},
    };
    const std::string text = ReadFileContents(ContentWithTemplate() / "custom templates/XA/A.eft");
    const ConfigKey variable(ConfigKeys::kDefaultValues, "HutName");
    for (const auto& test : cases) {
        const fs::path packed = folder_.GetPath() / "packed", content = packed / test.top;
        fs::create_directories((content / test.templateFile).parent_path());
        fs::create_directories(content / "mission_files");
        WriteWholeFile(content / "mission_files/1.id", "");
        WriteWholeFile(content / test.templateFile, text);
        WriteWholeFile(content / test.marks,
                       "<mtf_templates_unusable_for_creation_list><unusable_template>2024AC"
                       "</unusable_template></mtf_templates_unusable_for_creation_list>");
        WriteWholeFile(content / test.variables, "<DefaultVariables><HutName value='A'/></DefaultVariables>");
        for (const char* const name : {"._site", ".DS_Store", "README.txt"})
            WriteWholeFile(packed / name, "");
        const std::string command = "tar -czf " + package_.string() + " -C " + packed.string() + " .";
        ASSERT_EQ(std::system(command.c_str()), 0);
        fs::remove_all(packed);

        legacy_.catalogues = {Catalogue("2024", {Message("C", "A", 1, 'Y')})};
        standards_.templates.clear();
        if (GetConfiguration().Exists(variable)) GetConfiguration().Delete(variable);
        EXPECT_EQ(ImportFile(nullptr, package_.string(), true).status, 0);
        EXPECT_EQ(standards_.templates.size(), 1u) << test.top;
        EXPECT_EQ(legacy_.catalogues[0].messages[0]->enabled, 'N') << test.top;
        EXPECT_EQ(GetConfiguration().GetString(variable, ""), "A") << test.top;
    }
}

TEST_F(Packages, HaveALineInTheLogForEachTemplateThatDoesNotArrive) {
    const fs::path templates = ContentWithTemplate() / "custom templates",
                   editor = folder_.GetPath() / "editor";
    SetConfigString(GetConfiguration(), ConfigKeys::kEditorFolder, editor.string());
    fs::create_directories(templates / "XA/Custom Mode");
    for (const char* const name :
         {"XA/Custom Mode/a.ini", "XA/Custom Mode/a.eft", "XA/._A.eft", "XA/B.xml", "C.eft"})
        WriteWholeFile(templates / name, "");
    standards_.templates.clear();
    const LogFile log;
    ImportOwnTemplates(templates);
    EXPECT_EQ(standards_.templates.size(), 1u);
    EXPECT_THAT(ListFolder(editor / "XA"), ElementsAre("a.eft", "a.ini"));
    EXPECT_THAT(log.Messages(), ElementsAre(testing::HasSubstr("/C.eft'"), testing::HasSubstr("/XA/B.xml'")));
}

TEST_F(Packages, BringModeFilesWholeOrNotAtAll) {
    const fs::path content = folder_.GetPath() / "custom templates", editor = folder_.GetPath() / "editor";
    fs::create_directories(content / "XA/custom mode");
    WriteWholeFile(content / "XA/A.eft", "");
    WriteWholeFile(content / "XA/custom mode/a.ini", std::string(300'000, 'x'));
    SetConfigString(GetConfiguration(), ConfigKeys::kEditorFolder, editor.string());
    {
        const FullDisk disk(100'000);
        EXPECT_THROW(ImportOwnTemplates(content), ZOLT::Exception);
        EXPECT_THAT(ListFolder(editor / "XA"), ElementsAre());
    }
    ImportOwnTemplates(content);
    EXPECT_THAT(ListFolder(editor / "XA"), ElementsAre("a.ini"));
    EXPECT_EQ(fs::file_size(editor / "XA/a.ini"), 300'000u);
}

TEST_F(Packages, SayWhichMessagesASiteUses) {
    legacy_.catalogues = {
        Catalogue("2024", {Message("C", "A", 1, 'Y'), Message("C", "B", 1, 'N'), Message("C", "D", 3, 'Y')}),
        Catalogue("2025", {Message("C", "A", 1, 'Y'), Message("C", "B", 1, ' ')}),
    };
    standards_.catalogues = {Catalogue("X", {Message("T", "A&B", 1, 'N'), Message("T", "E", 1, 'Y')})};
    const fs::path file = folder_.GetPath() / "unused templates.xml";
    const auto marks = [&](const std::vector<std::string>& messages) {
        ExportMessageMarks(file, messages, {"2024"});
        std::string text = ReadFileContents(file);
        const std::string head = "<?xml version=\"1.0\"?>\n<mtf_templates_unusable_for_creation_list "
                                 "xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\">\n";
        const std::string end = "</mtf_templates_unusable_for_creation_list>";
        EXPECT_TRUE(text.starts_with(head) && text.ends_with(end)) << text;
        return text.substr(head.size(), text.size() - head.size() - end.size());
    };
    EXPECT_EQ(marks({"2024:AC", "2025:AC", "X:A&BT"}),
              "<usable_template>2024AC</usable_template>"
              "<deleted_template>2024BC</deleted_template>"
              "<usable_template>2024DC</usable_template><deleted_template>2024DC</deleted_template>"
              "<unusable_template>XA&amp;BT</unusable_template>");
    EXPECT_EQ(marks({}),
              "<usable_template>2024AC</usable_template>"
              "<unusable_template>2024BC</unusable_template>"
              "<usable_template>2024DC</usable_template><deleted_template>2024DC</deleted_template>"
              "<usable_template>2025AC</usable_template>"
              "<unusable_template>XA&amp;BT</unusable_template>"
              "<usable_template>XET</usable_template>");
}

TEST_F(Packages, ChangeOnlyWhatTheirMarksName) {
    const fs::path file = folder_.GetPath() / "unused templates.xml";
    WriteWholeFile(file, "<mtf_templates_unusable_for_creation_list><unusable_template/>"
                         "<unusable_template>2024AC</unusable_template><unusable_template>2024BC"
                         "</unusable_template><usable_template>2024BC</usable_template>"
                         "<deleted_template>2024DC</deleted_template><deleted_template>2024EC"
                         "</deleted_template><unusable_template>XA&amp;BT</unusable_template>"
                         "<unusable_template>YAT</unusable_template><other>2024FC</other>"
                         "</mtf_templates_unusable_for_creation_list>");
    legacy_.catalogues = {
        Catalogue("2024", {Message("C", "A", 1, 'Y'), Message("C", "B", 1, 'N'), Message("C", "D", 1, 'Y'),
                           Message("C", "E", 1, 'Y'), Message("C", "F", 1, 'Y')}),
    };
    standards_.catalogues = {Catalogue("X", {Message("T", "A&B", 1, 'Y')}),
                             Catalogue("Y", {Message("T", "A", 1, 'Y')}),
                             Catalogue("Z", {Message("T", "A", 1, 'Y')})};
    CatalogueList imported = legacy_.GetAllZoroList().result;
    for (const char* id : {"X", "Z"})
        imported.push_back(boost::make_shared<MtfMfmLmcList>(Catalogue(id, {})));
    legacy_.catalogues[0].name = "changed since by another host";
    ImportMessageMarks(file, imported, {{"C", "E"}});

    std::string states;
    for (const auto& message : legacy_.catalogues[0].messages) {
        states += message->mtfId + static_cast<char>(message->enabled) + std::to_string(message->state) + " ";
    }
    EXPECT_EQ(states, "AN1 BY1 DY3 EY1 FY1 ");
    EXPECT_EQ(imported[0]->messages[2]->state, 3) << "a host that saves this list keeps the marks";
    EXPECT_EQ(legacy_.catalogues[0].name, "changed since by another host");
    EXPECT_EQ(standards_.catalogues[0].messages[0]->enabled, 'N');
    EXPECT_THAT(standards_.saved, ElementsAre("X"));
}

TEST_F(Packages, MayHaveMarksThatSomebodyHasWritten) {
    const std::string list = "mtf_templates_unusable_for_creation_list", begin = "<" + list + ">",
                      end = "</" + list + ">";
    const auto mark = [](const std::string& key) {
        return "<unusable_template>" + key + "</unusable_template>";
    };
    const struct {
        std::string text;
        const char* unusable;
        std::size_t reports;
    } cases[] = {
        {"<!-- Ours -->\n<!DOCTYPE " + list + ">\n" + begin + mark("\n  2024AC\t") + end, "A", 0},
        {begin + mark("2024R&DC") + mark("2024AC") + end, "A R&D", 0},
        {begin + mark("2024R&amp;DC") + mark("<![CDATA[2024R&DC]]>") + mark("2024BD") + end, "B R&D", 0},
        {begin + mark("2024AC") + "<" + end, "", 1},
        {"<usable>" + mark("2024AC") + "</usable>", "", 1},
        {"", "", 1},
    };
    const fs::path file = folder_.GetPath() / "unused templates.xml";
    for (const auto& test : cases) {
        WriteWholeFile(file, test.text);
        legacy_.catalogues = {Catalogue(
            "2024", {Message("C", "A", 1, 'Y'), Message("D ", "B", 1, 'Y'), Message("C", "R&D", 1, 'Y')})};
        CatalogueList imported = legacy_.GetAllZoroList().result;
        const LogFile log;
        ImportMessageMarks(file, imported, {});
        std::string unusable;
        for (const auto& message : legacy_.catalogues[0].messages)
            if (message->enabled == 'N') unusable += (unusable.empty() ? "" : " ") + message->mtfId;
        EXPECT_EQ(unusable, test.unusable) << test.text;
        EXPECT_EQ(log.Reports().size(), test.reports) << test.text;
    }
}

}  // namespace
}  // namespace Dunex::Engine
