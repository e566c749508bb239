#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include <boost/filesystem/path.hpp>

#include <dunex/config_plugin.h>
#include <dunex/internal_exception.h>

namespace Dunex {

enum class ConfigScope { Personal = 0, Shared = 1, Volatile = 2 };  ///< Volatile keys end with the process

/// Names a setting: a scope and a path such as "Shared/LogFile".
class ConfigKey {
public:
    ConfigKey(const char* path) : ConfigKey(ConfigScope::Shared, path) {}  ///< a shared one
    ConfigKey(ConfigScope scope, std::string path);
    ConfigKey(const ConfigKey& parent, const std::string& name);  ///< a child

    ConfigScope Scope() const { return scope_; }
    const std::string& Path() const { return path_; }
    std::string LeafName() const;
    std::string ToString() const;  ///< "Shared:Shared/LogFile"

private:
    ConfigScope scope_;
    std::string path_;
};

/// Runs over the keys below a key, as the plug-in delivers them.
class ConfigIterator {
public:
    /// Takes over an iterator of the plug-in. Null iterates over nothing.
    ConfigIterator(const DUNEX_CONFIG_MODULE_T& plugin, void* context, void* iterator);

    bool Next();
    bool HasChildren() const;  ///< of the current key
    ConfigIterator GetChildren() const;
    const ConfigKey& GetKey() const;  ///< valid until Next

private:
    const DUNEX_CONFIG_MODULE_T& plugin_;
    void* const context_;
    std::unique_ptr<void, std::uint32_t (*)(void*)> iterator_;  // null after the last key
    std::optional<ConfigKey> key_;
};

/// The settings that a plug-in keeps. What was read once, a missing key too, stays so until this process
/// writes it. Volatile settings live in this object alone.
class Config {
public:
    /// Opens the plug-in's settings, which nobody closes: hosts may call until their very end. The plug-in
    /// must outlive the object.
    Config(const DUNEX_CONFIG_MODULE_T& plugin, const std::string& options);
    Config(const Config&) = delete;
    Config& operator=(const Config&) = delete;

    // Failures are exceptions, and so is a value of another type.
    int GetInt(const ConfigKey& key, int fallback);
    bool GetBool(const ConfigKey& key, bool fallback);
    std::string GetString(const ConfigKey& key, const std::string& fallback);
    void SetInt(const ConfigKey& key, int value);
    void SetBool(const ConfigKey& key, bool value);
    void SetString(const ConfigKey& key, const std::string& value);
    void SetNoValue(const ConfigKey& key);
    void Delete(const ConfigKey& key);  ///< with its children
    int GetType(const ConfigKey& key);
    bool IsReadOnly(const ConfigKey& key) const;
    bool Exists(const ConfigKey& key) const;
    ConfigIterator CreateIterator(const ConfigKey& key) const;

private:
    struct Value {
        int type = DUNEX_CONFIG_NONE;
        int number = 0;
        std::string text = {};
    };

    static DUNEX_CONFIG_KEY_T RecordOf(const ConfigKey& key, const Value& fallback);
    Value Get(const ConfigKey& key, const Value& fallback);
    std::optional<Value> Fetch(const ConfigKey& key, const Value& fallback);
    std::optional<Value> AskPlugin(const ConfigKey& key, const Value& fallback) const;
    unsigned AccessOf(const ConfigKey& key) const;
    void Set(const ConfigKey& key, const Value& value);
    void DeleteChildren(const ConfigKey& key);

    const DUNEX_CONFIG_MODULE_T& plugin_;
    void* context_ = nullptr;
    std::map<std::string, std::optional<Value>> known_;  // by ToString of the key; none: there is no such key
};

/// Loads the plug-in that the file names; does nothing when the settings are loaded. Throws ZOLT::Exception.
void LoadConfiguration(const std::string& fileName = {});

/// The settings of the process; they must be loaded.
Config& GetConfiguration();

// Reading and writing without failures: an error is logged and gives the default.
int GetConfigInt(Config& config, const ConfigKey& key, int fallback);
std::string GetConfigString(Config& config, const ConfigKey& key, const std::string& fallback);
/// A relative path starts at the folder of the executable; an empty one stays empty.
boost::filesystem::path GetConfigPath(Config& config, const ConfigKey& key, const std::string& fallback);
void SetConfigString(Config& config, const ConfigKey& key, const std::string& value);

/// The settings of the engine, all of them shared.
namespace ConfigKeys {
inline constexpr char kLogFile[] = "Shared/LogFile";
inline constexpr char kLogFileMaxSize[] = "Shared/LogFileMaxSize";
inline constexpr char kLogFileMaxNumber[] = "Shared/LogFileMaxNumber";
inline constexpr char kZoltData[] = "Shared/ZOLTData";
inline constexpr char kZoltHome[] = "Shared/ZOLTHome";
inline constexpr char kDocPath[] = "Shared/DocPath";
inline constexpr char kEditorFolder[] = "Editor/ZOLTDir";
inline constexpr char kEngine[] = "Engine";  ///< parent of the settings for single classes
inline constexpr char kDatabasePath[] = "Engine/DatabasePath";
inline constexpr char kSchemaPath[] = "Engine/SchemaPath";
inline constexpr char kDefaultValues[] = "DefaultVariables/DefaultValues";  ///< parent of the variables
}  // namespace ConfigKeys

}  // namespace Dunex
