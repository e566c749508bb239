/*
 * Builds, checks and prints the keys of settings and defines a set of shared ones. A key joins a
 * scope and a path with slashes; it may carry a default, which its printed form leaves out.
 */
#include <utility>

#include "runtime/configuration.h"
#include "runtime/source_location.h"

namespace Dunex {

namespace {

// Must stay in the order of ConfigScope, whose numbers are the indexes.
constexpr const char* kScopeNames[] = {"Personal", "Shared", "Volatile"};

}  // namespace

ConfigKey::ConfigKey(ConfigScope scope, std::string path) : scope_(scope), path_(std::move(path)) {
    // Scopes also come from plug-ins, as numbers.
    const auto number = static_cast<std::size_t>(scope);
    // Also catches negative scopes, which become huge as unsigned numbers.
    if (number >= std::size(kScopeNames)) {
        throw ZOLT::Exception(Here(), "Non-existing scope: " + std::to_string(static_cast<int>(scope)));
    }
}

ConfigKey::ConfigKey(const ConfigKey& parent, const std::string& name)
    : ConfigKey(parent.scope_, parent.path_ + "/" + name) {}

ConfigKey ConfigKey::WithDefault(Default value) const {
    // Works on a copy, so a shared constant such as kEngine can be given a default for one call
    // without changing.
    ConfigKey key = *this;
    key.default_ = std::move(value);
    return key;
}

std::string ConfigKey::LeafName() const {
    // With no slash, npos + 1 is 0; a path that ends in a slash gives an empty name.
    return path_.substr(path_.rfind('/') + 1);  // the whole path when it has no "/"
}

std::string ConfigKey::ToString() const {
    return std::string(kScopeNames[static_cast<std::size_t>(scope_)]) + ":" + path_;
}

namespace ConfigKeys {

// These keys are never deleted, so code that runs while the program ends can still use them.
const ConfigKey& kLogFile = *new ConfigKey(ConfigScope::Shared, "Shared/LogFile");
const ConfigKey& kLogFileMaxSize = *new ConfigKey(ConfigScope::Shared, "Shared/LogFileMaxSize");
const ConfigKey& kLogFileMaxNumber = *new ConfigKey(ConfigScope::Shared, "Shared/LogFileMaxNumber");
const ConfigKey& kZoltData = *new ConfigKey(ConfigScope::Shared, "Shared/ZOLTData");
const ConfigKey& kZoltHome = *new ConfigKey(ConfigScope::Shared, "Shared/ZOLTHome");
const ConfigKey& kDocPath = *new ConfigKey(ConfigScope::Shared, "Shared/DocPath");
const ConfigKey& kEditorFolder = *new ConfigKey(ConfigScope::Shared, "Editor/ZOLTDir");
const ConfigKey& kEngine = *new ConfigKey(ConfigScope::Shared, "Engine");
const ConfigKey& kDatabasePath = *new ConfigKey(ConfigScope::Shared, "Engine/DatabasePath");
const ConfigKey& kSchemaPath = *new ConfigKey(ConfigScope::Shared, "Engine/SchemaPath");
const ConfigKey& kDefaultValues = *new ConfigKey(ConfigScope::Shared, "DefaultVariables/DefaultValues");

}  // namespace ConfigKeys

}  // namespace Dunex
