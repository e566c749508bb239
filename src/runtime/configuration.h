#pragma once

#include <memory>
#include <string>
#include <variant>

#include <boost/filesystem/path.hpp>
#include <boost/shared_ptr.hpp>

#include <dunex/config_plugin.h>
#include <dunex/internal_exception.h>

namespace Dunex {

enum class ConfigScope { Personal = 0, Shared = 1, Volatile = 2 };  ///< Volatile keys end with the process

/// Names a setting: a scope and a path such as "Shared/LogFile".
class ConfigKey {
public:
    /// What a setting is that does not exist.
    using Default = std::variant<std::monostate, int, std::string>;

    ConfigKey(ConfigScope scope, std::string path);
    ConfigKey(const ConfigKey& parent, const std::string& name);  ///< a child
    ConfigKey WithDefault(Default value) const;

    ConfigScope Scope() const { return scope_; }
    const std::string& Path() const { return path_; }
    const Default& GetDefault() const { return default_; }
    std::string LeafName() const;
    std::string ToString() const;  ///< "Shared:Shared/LogFile"

private:
    ConfigScope scope_;
    std::string path_;
    Default default_;
};

class ConfigIterator {
public:
    virtual ~ConfigIterator() = default;
    virtual bool Next() = 0;
    virtual bool HasChildren() = 0;  ///< of the current key
    virtual boost::shared_ptr<ConfigIterator> GetChildren() = 0;
    virtual const ConfigKey& GetKey() const = 0;  ///< valid until Next
};

/// The settings of the process. What was read once, a missing key too, stays so until this process writes it.
class Config {
public:
    virtual ~Config() = default;
    virtual void SetInt(const ConfigKey& key, int value) = 0;
    virtual void SetBool(const ConfigKey& key, bool value) = 0;
    virtual void SetString(const ConfigKey& key, const std::string& value) = 0;
    virtual void SetNoValue(const ConfigKey& key) = 0;
    virtual void Delete(const ConfigKey& key) = 0;  ///< with its children
    virtual int GetInt(const ConfigKey& key, bool throwIfMissing) = 0;
    virtual bool GetBool(const ConfigKey& key, bool throwIfMissing) = 0;
    virtual std::string GetString(const ConfigKey& key, bool throwIfMissing) = 0;
    virtual int GetType(const ConfigKey& key) = 0;
    virtual bool IsReadOnly(const ConfigKey& key) = 0;
    virtual bool Exists(const ConfigKey& key) = 0;
    virtual boost::shared_ptr<ConfigIterator> CreateIterator(const ConfigKey& key) = 0;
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

/// The settings of the engine. Never destroyed, since hosts may call it until their process ends.
namespace ConfigKeys {
extern const ConfigKey &kLogFile, &kLogFileMaxSize, &kLogFileMaxNumber;
extern const ConfigKey &kZoltData, &kZoltHome, &kDocPath;
extern const ConfigKey& kEditorFolder;
extern const ConfigKey& kEngine;  ///< parent of the settings for single classes
extern const ConfigKey &kDatabasePath, &kSchemaPath;
extern const ConfigKey& kDefaultValues;  ///< parent of the default variables
}  // namespace ConfigKeys

}  // namespace Dunex
