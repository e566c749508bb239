#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include <boost/filesystem/operations.hpp>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "full_disk.h"
#include "own_settings.h"
#include "refused_rights.h"
#include "runtime/configuration.h"
#include "runtime/log.h"
#include "runtime/platform/dynamic_library.h"
#include "runtime/temporary_directory.h"

// The file-backed settings as the engine sees them. An object of Config stands for a process: it has its
// own cache and its own view of the files.

namespace {

using namespace Dunex;
using boost::filesystem::path;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

const DUNEX_CONFIG_MODULE_T& RealPlugin() {
    static const void* const table = FindInLibrary(DUNEX_CONFIG_PLUGIN, "Dunex_Config_Module_V1");
    return *static_cast<const DUNEX_CONFIG_MODULE_T*>(table);
}

/// The engine never closes its settings: the tests do, for what they have opened.
std::vector<void*> opened;

const DUNEX_CONFIG_MODULE_T& Plugin() {
    static const DUNEX_CONFIG_MODULE_T plugin = [] {
        DUNEX_CONFIG_MODULE_T table = RealPlugin();
        table.open = [](const char* options, int (*log)(const char*, ...), void** context) {
            const std::uint32_t status = RealPlugin().open(options, log, context);
            if (status == DUNEX_CONFIG_OK) opened.push_back(*context);
            return status;
        };
        return table;
    }();
    return plugin;
}

ConfigKey Key(const std::string& name) {
    return {ConfigScope::Shared, name};
}

class SettingsTest : public testing::Test {
protected:
    SettingsTest() { Log_SetFile((root_ / "log").c_str()); }
    ~SettingsTest() override {
        for (void* const context : opened) Plugin().close(context);
        opened.clear();
    }

    Config Open() const { return {Plugin(), folder_.string()}; }

    static std::string Content(const path& file) {
        std::ostringstream content;
        content << std::ifstream(file.c_str()).rdbuf();
        return content.str();
    }

    void WriteFile(const std::string& content) const {
        create_directories(folder_);
        std::ofstream((folder_ / "shared.conf").c_str()) << content;
    }

    const TemporaryDirectory directory_;
    const path root_ = directory_.GetPath();
    const path folder_ = root_ / "settings";
};

TEST_F(SettingsTest, WhatOneProcessWroteTheNextReads) {
    const std::string texts[] = {"",          "plain text", " blanks ",       "\ttab\t",    "two\nlines\r\n",
                                 "a = b # c", "\\n\\",      "Gr\xc3\xbc\xdf", "\x01\x7f\v", " ",
                                 "text",      "node"};
    const std::string paths[] = {"Engine/a b.CLASS", "Engine/a=b", "#x", " y ", "a\\b/c\n", "z"};

    Config writer = Open();
    for (const std::string& name : paths) {
        for (const std::string& text : texts) {
            writer.SetString(Key(name), text);
            EXPECT_EQ(Open().GetString(Key(name), "missing"), text);
        }
    }
    writer.SetInt(Key("n"), -2147483647 - 1);
    writer.SetNoValue(Key("node"));
    writer.SetString({ConfigScope::Personal, "n"}, "mine");

    Config reader = Open();
    for (const std::string& name : paths) EXPECT_EQ(reader.GetString(Key(name), ""), "node") << name;
    EXPECT_EQ(reader.GetInt(Key("n"), -1), -2147483647 - 1);
    EXPECT_EQ(reader.GetType(Key("node")), DUNEX_CONFIG_NODE);
    EXPECT_EQ(reader.GetString({ConfigScope::Personal, "n"}, ""), "mine");
}

TEST_F(SettingsTest, KeysFormATree) {
    Config config = Open();
    for (const char* name : {"top/b/x", "top/a", "top/b!", "top/b/y/z", "topic"}) config.SetInt(Key(name), 1);

    std::vector<std::string> keys;
    for (ConfigIterator children = config.CreateIterator(Key("top")); children.Next();) {
        keys.push_back(children.GetKey().Path() + (children.HasChildren() ? "/" : ""));
        ConfigIterator below = children.GetChildren();
        while (below.Next()) keys.push_back(below.GetKey().Path());
    }
    EXPECT_THAT(keys, ElementsAre("top/a", "top/b/", "top/b/x", "top/b/y", "top/b!"));
    EXPECT_EQ(config.GetType(Key("top")), DUNEX_CONFIG_NODE);
    EXPECT_TRUE(config.Exists(Key("top/b/y")));
    EXPECT_FALSE(config.Exists(Key("top/c")));
    EXPECT_FALSE(config.IsReadOnly(Key("top/a")));

    config.Delete(Key("top"));
    EXPECT_FALSE(Open().Exists(Key("top")));
    EXPECT_TRUE(Open().Exists(Key("topic")));
}

TEST_F(SettingsTest, AFileEditedByHandKeepsWhatPeopleWrote) {
    const std::string lines = "# my settings\r\n"
                              "\n"
                              "  a/text=text   with blanks  \r\n"
                              "a/number = number 12x\n"
                              "what is this?\n"
                              "a/twice = number 1\n";
    WriteFile(lines + "a/twice = number 2");
    Config config = Open();
    EXPECT_EQ(config.GetString(Key("a/text"), ""), "with blanks");
    EXPECT_FALSE(config.Exists(Key("a/number")));
    EXPECT_EQ(config.GetInt(Key("a/twice"), -1), 2);
    EXPECT_THAT(Content(root_ / "log"), HasSubstr("shared.conf: this is no setting: what is this?\n"));

    config.SetInt(Key("a/twice"), 3);
    config.SetInt(Key("new"), 4);
    EXPECT_EQ(Content(folder_ / "shared.conf"), lines + "a/twice = number 3\nnew = number 4\n");
    config.Delete(Key("a/twice"));
    EXPECT_FALSE(Open().Exists(Key("a/twice")));
}

TEST_F(SettingsTest, ANewFolderHoldsPlacesForTheEnginesFiles) {
    Config config = Open();
    EXPECT_EQ(status(folder_).permissions(), boost::filesystem::owner_all);
    EXPECT_EQ(config.GetString(ConfigKeys::kLogFile, ""), (folder_ / "log/dunex.log").string());
    for (const char* const key :
         {ConfigKeys::kZoltData, ConfigKeys::kZoltHome, ConfigKeys::kDocPath, ConfigKeys::kEditorFolder,
          ConfigKeys::kDatabasePath, ConfigKeys::kSchemaPath}) {
        const path place = config.GetString(key, "");
        EXPECT_TRUE(place.is_absolute() && is_directory(place) && place.parent_path() == folder_) << place;
    }
    EXPECT_TRUE(is_directory(folder_ / "log"));

    config.SetString(ConfigKeys::kDocPath, "/elsewhere");
    EXPECT_EQ(Open().GetString(ConfigKeys::kDocPath, ""), "/elsewhere");

    for (const std::string& damaged : {std::string(), std::string(500, '\0')}) {
        WriteFile(damaged);
        EXPECT_EQ(Open().GetString(ConfigKeys::kSchemaPath, ""), (folder_ / "schemas").string());
    }
}

TEST_F(SettingsTest, TheOptionsNameTheFolder) {
    const std::string root = root_.string();
    const path beside = path(DUNEX_CONFIG_PLUGIN).parent_path() / root_.filename();
    const struct {
        std::string options, home, data;
        path folder;
    } cases[] = {
        {root + "/absolute", "/none", "/none", root_ / "absolute"},
        {"~/x/y", root, "/none", root_ / "x/y"},
        {"$XDG_DATA_HOME/data", "/none", root, root_ / "data"},
        {"$XDG_DATA_HOME/home", root, "relative", root_ / ".local/share/home"},
        {root_.filename().string(), "/none", "/none", beside},
    };
    for (const auto& test : cases) {
        setenv("HOME", test.home.c_str(), 1);
        setenv("XDG_DATA_HOME", test.data.c_str(), 1);
        Config config(Plugin(), test.options);
        EXPECT_EQ(config.GetString(ConfigKeys::kSchemaPath, ""), (test.folder / "schemas").string());
    }
    remove_all(beside);
}

TEST_F(SettingsTest, AFolderThatCannotBeUsedIsAFailure) {
    std::ofstream(folder_.c_str()) << "a file";
    EXPECT_THAT([&] { Open(); }, ThrowsMessage<ZOLT::Exception>("Error initialising plugin"));
    EXPECT_THAT(Content(root_ / "log"), HasSubstr("Not a directory"));
    remove(folder_);

    Config config = Open();
    remove(folder_ / "shared.conf");
    create_directory(folder_ / "shared.conf");
    EXPECT_THAT([&] { config.SetInt(Key("n"), 1); }, ThrowsMessage<ZOLT::IOException>(HasSubstr("Shared:n")));
    EXPECT_THAT([&] { config.GetInt(Key("m"), 0); }, ThrowsMessage<ZOLT::IOException>(HasSubstr("Shared:m")));
}

template <class Work> pid_t InChild(Work work) {
    const pid_t child = fork();
    if (child == 0) {
        work();
        std::_Exit(0);
    }
    return child;
}

TEST_F(SettingsTest, AKilledWriterLeavesOldOrNewSettings) {
    Open().SetString(Key("kept"), "kept");
    for (int round = 0; round < 40; ++round) {
        const pid_t writer = InChild([&] {
            Config config = Open();
            for (char c = 'a';; c = c == 'z' ? 'a' : static_cast<char>(c + 1)) {
                config.SetString(Key("long"), std::string(100'000, c));
            }
        });
        std::this_thread::sleep_for(std::chrono::microseconds(2'000 + 331 * round));
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);

        Config config = Open();
        EXPECT_FALSE(exists(folder_ / "shared.conf.new"));
        EXPECT_EQ(config.GetString(Key("kept"), ""), "kept");
        const std::string text = config.GetString(Key("long"), "");
        EXPECT_EQ(text, text.empty() ? "" : std::string(100'000, text[0]));
        config.SetInt(Key("next writer"), round);
    }
}

TEST_F(SettingsTest, AFullDiskKeepsTheOldSettings) {
    Config config = Open();
    config.SetString(Key("kept"), "kept");
    {
        const FullDisk disk(10'000);
        EXPECT_THROW(config.SetString(Key("kept"), std::string(20'000, 'x')), ZOLT::IOException);
    }
    EXPECT_FALSE(exists(folder_ / "shared.conf.new"));
    EXPECT_EQ(Open().GetString(Key("kept"), ""), "kept");
}

TEST_F(SettingsTest, WhereRightsCannotBeChangedNobodyGetsMoreOfThem) {
    WriteFile("a = number 1\n");
    const auto file = folder_ / "shared.conf";
    permissions(file, boost::filesystem::owner_read);
    const pid_t writer = InChild([&] {
        RefuseRights();
        Open().SetInt(Key("a"), 2);
    });
    waitpid(writer, nullptr, 0);
    EXPECT_EQ(Open().GetInt(Key("a"), -1), 2);
    EXPECT_EQ(status(file).permissions() & ~boost::filesystem::owner_all, 0);
}

TEST_F(SettingsTest, WritersAtTheSameTimeLoseNothing) {
    constexpr int kWriters = 4, kSettings = 25;
    std::vector<pid_t> writers;
    for (int writer = 0; writer < kWriters; ++writer) {
        writers.push_back(InChild([&] {
            Config config = Open();
            for (int i = 0; i < kSettings; ++i) {
                config.SetInt(Key("w" + std::to_string(writer) + "/" + std::to_string(i)), i);
            }
        }));
    }
    for (const pid_t writer : writers) waitpid(writer, nullptr, 0);

    Config config = Open();
    for (int i = 0; i < kWriters * kSettings; ++i) {
        const std::string name = "w" + std::to_string(i / kSettings) + "/" + std::to_string(i % kSettings);
        EXPECT_EQ(config.GetInt(Key(name), -1), i % kSettings);
    }
}

TEST_F(SettingsTest, AFailedLoadIsTriedAgainByTheNextCall) {
    const std::string file = (root_ / "configuration.txt").string();
    const std::string plugin = DUNEX_CONFIG_PLUGIN;
    EXPECT_THAT([&] { LoadConfiguration(file); },
                ThrowsMessage<ZOLT::Exception>("Could not find the configuration file " + file));
    EXPECT_THAT([] { GetConfiguration(); },
                ThrowsMessage<ZOLT::Exception>("The configuration is not loaded."));

    const struct {
        std::string content, failure;
    } cases[] = {
        {"", "Premature end of configuration file."},
        {"DLL:\nOptions: x\n", "'DLL: <DLL file name>' line not found."},
        {"DLL: " + plugin, "Premature end of configuration file."},
        {"DLL: " + plugin + "\n", "Premature end of configuration file."},
        {"DLL: " + plugin + "\nOption: x", "'Options: <option string>' line not found."},
        {"DLL: /no/such.so\nOptions: x",
         "Failed to load configuration dll '/no/such.so' due to: /no/such.so"},
        {"DLL: libc.so.6\nOptions: x",
         "The DLL 'libc.so.6' does not export the capsule: Dunex_Config_Module_V1"},
    };
    for (const auto& test : cases) {
        std::ofstream(file) << test.content;
        EXPECT_THAT([&] { LoadConfiguration(file); },
                    ThrowsMessage<ZOLT::IOException>(HasSubstr(test.failure)));
    }

    const path& folder = LoadOwnSettings();
    EXPECT_EQ(GetConfigPath(GetConfiguration(), ConfigKeys::kSchemaPath, ""), folder / "schemas");
    LoadConfiguration("does nothing now");
}

}  // namespace
