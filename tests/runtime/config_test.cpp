#include "runtime/configuration.h"

#include <functional>
#include <iterator>
#include <map>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "runtime/log.h"
#include "runtime/platform/folders.h"

namespace {

using namespace Dunex;
using testing::ElementsAre;
using testing::Throws;
using testing::ThrowsMessage;

// --- A plug-in that keeps settings in memory and counts what it has lent ---

struct Plugin {
    std::map<std::string, DUNEX_CONFIG_VALUE_T> settings;
    std::vector<std::string> calls;
    std::uint32_t answer = DUNEX_CONFIG_OK;  // of every function that can fail
    std::int32_t scopeOfKeys = DUNEX_CONFIG_SHARED;
    int lent = 0;

    std::uint32_t Note(const std::string& call, const DUNEX_CONFIG_KEY_T* key) {
        calls.push_back(call + " " + key->path);
        if (key->default_type == DUNEX_CONFIG_NUMBER)
            calls.back() += " or " + std::to_string(key->default_number);
        if (key->default_type == DUNEX_CONFIG_TEXT) calls.back() += std::string(" or ") + key->default_text;
        return answer;
    }
};
Plugin plugin;

struct Iterator {
    std::map<std::string, DUNEX_CONFIG_VALUE_T>::iterator next;
    std::string above;
};

const DUNEX_CONFIG_MODULE_T kPlugin = {
    .open = [](const char* options, int (*)(const char*, ...), void** context) -> std::uint32_t {
        *context = &plugin;
        return std::string(options) == "good" ? 0 : 5;
    },
    .close = nullptr,
    .set = [](void*, const DUNEX_CONFIG_KEY_T* key, const DUNEX_CONFIG_VALUE_T* value) -> std::uint32_t {
        plugin.settings[key->path] = *value;
        return plugin.Note("set", key);
    },
    .remove = [](void*, const DUNEX_CONFIG_KEY_T* key) -> std::uint32_t {
        plugin.settings.erase(key->path);
        return plugin.Note("remove", key);
    },
    .get = [](void*, const DUNEX_CONFIG_KEY_T* key, DUNEX_CONFIG_VALUE_T* value) -> std::uint32_t {
        if (const std::uint32_t status = plugin.Note("get", key)) return status;
        const auto found = plugin.settings.find(key->path);
        if (found == plugin.settings.end()) return DUNEX_CONFIG_NOT_FOUND;
        ++plugin.lent;
        *value = found->second;
        return DUNEX_CONFIG_OK;
    },
    .release_value = [](void*, DUNEX_CONFIG_VALUE_T*) -> std::uint32_t { return --plugin.lent, 0; },
    .access = [](void*, const DUNEX_CONFIG_KEY_T* key, unsigned* access) -> std::uint32_t {
        *access = plugin.settings.contains(key->path) ? DUNEX_CONFIG_EXISTS : DUNEX_CONFIG_WRITABLE;
        return plugin.answer;
    },
    .iterate = [](void*, const DUNEX_CONFIG_KEY_T* key, void** iterator) -> std::uint32_t {
        if (plugin.answer) return plugin.answer;
        const std::string above = std::string(key->path) + "/";
        const auto next = plugin.settings.lower_bound(above);
        if (next == plugin.settings.end()) return DUNEX_CONFIG_NOT_FOUND;
        *iterator = new Iterator{next, above};
        ++plugin.lent;
        return DUNEX_CONFIG_OK;
    },
    .next = [](void* iterator, DUNEX_CONFIG_KEY_T* key) -> std::uint32_t {
        auto& [next, above] = *static_cast<Iterator*>(iterator);
        while (next != plugin.settings.end() && next->first.find('/', above.size()) != std::string::npos)
            ++next;
        if (next == plugin.settings.end() || !next->first.starts_with(above)) return DUNEX_CONFIG_END;
        ++plugin.lent;
        key->scope = plugin.scopeOfKeys;
        key->path = const_cast<char*>((next++)->first.c_str());
        return DUNEX_CONFIG_OK;
    },
    .has_children = [](void*, bool* answer) -> std::uint32_t { return *answer = true, 0; },
    .children = [](void*, void**) -> std::uint32_t { return DUNEX_CONFIG_OK; },
    .release_key = [](void*, DUNEX_CONFIG_KEY_T*) -> std::uint32_t { return --plugin.lent, 0; },
    .close_iterator = [](void* iterator) -> std::uint32_t {
        delete static_cast<Iterator*>(iterator);
        return --plugin.lent, 0;
    },
};

DUNEX_CONFIG_VALUE_T Number(std::int32_t number) {
    DUNEX_CONFIG_VALUE_T value = {};
    value.type = DUNEX_CONFIG_NUMBER;
    value.value.number = number;
    return value;
}

DUNEX_CONFIG_VALUE_T Text(const char* text) {
    DUNEX_CONFIG_VALUE_T value = {};
    value.type = DUNEX_CONFIG_TEXT;
    value.value.text = text;
    return value;
}

DUNEX_CONFIG_VALUE_T Typed(std::int32_t type) {
    DUNEX_CONFIG_VALUE_T value = {};
    value.type = type;
    return value;
}

class ConfigTest : public testing::Test {
protected:
    ConfigTest() {
        plugin = {};
        Log_Suspend();
    }
    ~ConfigTest() override { EXPECT_EQ(plugin.lent, 0); }

    static ConfigKey Key(const std::string& path) { return {ConfigScope::Shared, path}; }

    Config config{kPlugin, "good"};
};

TEST_F(ConfigTest, AKeyKeepsItsFirstAnswerUntilThisProcessWritesIt) {
    plugin.settings = {{"number", Number(7)}, {"text", Text("old")}, {"node", Typed(DUNEX_CONFIG_NODE)}};
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(config.GetInt(Key("number"), 1), 7);
        EXPECT_TRUE(config.GetBool(Key("number"), false));
        EXPECT_EQ(config.GetString(Key("text"), "z"), "old");
        EXPECT_EQ(config.GetString(Key("missing"), "z"), "z");
        EXPECT_EQ(config.GetType(Key("node")), DUNEX_CONFIG_NODE);
        plugin.settings["text"] = Text("new");
        plugin.settings["missing"] = Text("there");
    }
    EXPECT_THAT(plugin.calls,
                ElementsAre("get number or 1", "get text or z", "get missing or z", "get node", "get node"));

    config.SetString(Key("missing"), "written");
    EXPECT_EQ(config.GetString(Key("missing"), "z"), "written");
    config.SetNoValue(Key("text"));
    EXPECT_EQ(config.GetString(Key("text"), "z"), "old");
    config.Delete(Key("text"));
    EXPECT_EQ(config.GetString(Key("text"), "z"), "z");
}

TEST_F(ConfigTest, VolatileKeysNeverReachThePlugin) {
    const ConfigKey key(ConfigScope::Volatile, "a/b");
    EXPECT_FALSE(config.Exists(key));
    EXPECT_EQ(config.GetInt(key, 5), 5);
    config.SetBool(key, true);
    config.Delete(key);
    EXPECT_EQ(config.GetInt(key, 5), 1);
    EXPECT_TRUE(config.Exists(key));
    EXPECT_FALSE(config.IsReadOnly(key));
    EXPECT_FALSE(config.CreateIterator(ConfigKey(ConfigScope::Volatile, "a")).Next());
    EXPECT_THAT(plugin.calls, ElementsAre());
}

TEST_F(ConfigTest, DeletingANodeDeletesWhatIsBelowItFirst) {
    const DUNEX_CONFIG_VALUE_T node = Typed(DUNEX_CONFIG_NODE);
    plugin.settings = {
        {"a", node}, {"a/b", node}, {"a/b/c", Number(1)}, {"a/d", Number(2)}, {"ab", Number(3)}};
    config.Delete(Key("a"));
    std::erase_if(plugin.calls, [](const std::string& call) { return !call.starts_with("remove"); });
    EXPECT_THAT(plugin.calls, ElementsAre("remove a/b/c", "remove a/b", "remove a/d", "remove a"));
    EXPECT_EQ(plugin.settings.size(), 1u);
}

TEST_F(ConfigTest, IteratorsRunOverTheChildrenOfAKey) {
    plugin.settings = {{"a/b", Number(1)}, {"a/c", Number(2)}, {"a/c/d", Number(3)}};
    ConfigIterator keys = config.CreateIterator(Key("a"));
    EXPECT_THAT([&] { keys.GetKey(); }, Throws<ZOLT::PermissionException>());
    ASSERT_TRUE(keys.Next());
    EXPECT_EQ(keys.GetKey().ToString(), "Shared:a/b");
    EXPECT_TRUE(keys.HasChildren());
    EXPECT_THAT([&] { keys.GetChildren(); }, ThrowsMessage<ZOLT::Exception>("Cannot create iterator."));
    ASSERT_TRUE(keys.Next());
    EXPECT_EQ(keys.GetKey().LeafName(), "c");
    EXPECT_FALSE(keys.Next());
    EXPECT_FALSE(keys.Next());
    EXPECT_THAT([&] { keys.GetKey(); }, Throws<ZOLT::PermissionException>());

    ConfigIterator nothing = config.CreateIterator(Key("missing"));
    EXPECT_FALSE(nothing.HasChildren());
    EXPECT_FALSE(nothing.Next());
}

TEST_F(ConfigTest, FailuresNameTheKeyAndGiveBackWhatWasLent) {
    EXPECT_THAT([] { Config(kPlugin, "bad"); }, ThrowsMessage<ZOLT::Exception>("Error initialising plugin"));
    EXPECT_THAT([&] { config.Delete(Key("k")); },
                ThrowsMessage<ZOLT::IOException>("Key does not exist: Shared:k"));

    plugin.settings = {
        {"text", Text("x")}, {"odd", Typed(9)}, {"a", Typed(DUNEX_CONFIG_NODE)}, {"a/b", Number(1)}};
    EXPECT_THAT([&] { config.GetInt(Key("text"), 0); },
                ThrowsMessage<WrongTypeException>("Wrong type of key: Shared:text, expected 1, but got 2"));
    EXPECT_THAT([&] { config.GetType(Key("odd")); }, ThrowsMessage<ZOLT::Exception>("Non-existing type: 9"));

    plugin.scopeOfKeys = 3;
    EXPECT_THAT(
        [&] { config.Delete(Key("a")); },
        ThrowsMessage<ZOLT::Exception>("Configuration iterator produced an error: Non-existing scope: 3"));

    plugin.answer = 5;
    const struct {
        std::function<void()> call;
        std::string message;
    } cases[] = {
        {[&] { config.GetString(Key("n"), ""); }, "Error reading value: Shared:n"},
        {[&] { config.SetInt(Key("n"), 1); }, "Error writing value to: Shared:n"},
        {[&] { config.Delete(Key("text")); }, "Error deleting value: Shared:text"},
        {[&] { config.IsReadOnly(Key("n")); }, "Error getting access information for: Shared:n"},
        {[&] { config.CreateIterator(Key("n")); }, "Cannot create iterator for: Shared:n"},
    };
    for (const auto& test : cases) EXPECT_THAT(test.call, ThrowsMessage<ZOLT::Exception>(test.message));
}

TEST_F(ConfigTest, TheEngineReadsWithDefaultsInPlaceOfFailures) {
    plugin.settings = {{"text", Text("x")}, {"number", Number(7)}};
    EXPECT_EQ(GetConfigInt(config, Key("number"), 1), 7);
    EXPECT_EQ(GetConfigInt(config, Key("missing"), 5), 5);
    EXPECT_EQ(GetConfigInt(config, Key("text"), 3), 3);
    EXPECT_EQ(GetConfigString(config, Key("text"), "y"), "x");
    EXPECT_EQ(GetConfigString(config, Key("number"), "y"), "y");
    EXPECT_EQ(GetConfigString(config, Key("nothing"), "z"), "z");
    EXPECT_THAT(plugin.calls,
                ElementsAre("get number or 1", "get missing or 5", "get text or 3", "get nothing or z"));

    plugin.answer = 5;
    EXPECT_EQ(GetConfigString(config, Key("other"), "z"), "z");
    SetConfigString(config, Key("other"), "unwritten");
    EXPECT_EQ(GetConfigString(config, Key("other"), "z"), "z");
}

TEST_F(ConfigTest, RelativePathsStartAtTheFolderOfTheHostProgram) {
    const boost::filesystem::path folder = ExecutablePath().parent_path();
    const std::map<std::string, boost::filesystem::path> cases = {
        {"", ""},
        {"/x/../y", "/x/../y"},
        {".", folder},
        {"data", folder / "data"},
        {"data/.", folder / "data"},
        {"../data", folder.parent_path() / "data"},
    };
    for (const auto& [value, path] : cases)
        EXPECT_EQ(GetConfigPath(config, Key("missing"), value), path) << value;
}

}  // namespace
