#include <utility>

#include "runtime/configuration.h"
#include "runtime/source_location.h"

namespace Dunex {

namespace {

constexpr const char* kScopeNames[] = {"Personal", "Shared", "Volatile"};

}  // namespace

ConfigKey::ConfigKey(ConfigScope scope, std::string path) : scope_(scope), path_(std::move(path)) {
    // Scopes also come from plug-ins, as numbers.
    const auto number = static_cast<std::size_t>(scope);
    if (number >= std::size(kScopeNames)) {
        throw ZOLT::Exception(Here(), "Non-existing scope: " + std::to_string(static_cast<int>(scope)));
    }
}

ConfigKey::ConfigKey(const ConfigKey& parent, const std::string& name)
    : ConfigKey(parent.scope_, parent.path_ + "/" + name) {}

ConfigKey ConfigKey::WithDefault(Default value) const {
    ConfigKey key = *this;
    key.default_ = std::move(value);
    return key;
}

std::string ConfigKey::LeafName() const {
    return path_.substr(path_.rfind('/') + 1);  // the whole path when it has no "/"
}

std::string ConfigKey::ToString() const {
    return std::string(kScopeNames[static_cast<std::size_t>(scope_)]) + ":" + path_;
}

namespace ConfigKeys {

const ConfigKey kLogFile(ConfigScope::Shared, "Shared/LogFile");
const ConfigKey kLogFileMaxSize(ConfigScope::Shared, "Shared/LogFileMaxSize");
const ConfigKey kLogFileMaxNumber(ConfigScope::Shared, "Shared/LogFileMaxNumber");
const ConfigKey kZoltData(ConfigScope::Shared, "Shared/ZOLTData");
const ConfigKey kZoltHome(ConfigScope::Shared, "Shared/ZOLTHome");
const ConfigKey kDocPath(ConfigScope::Shared, "Shared/DocPath");
const ConfigKey kEditorFolder(ConfigScope::Shared, "Editor/ZOLTDir");
const ConfigKey kEngine(ConfigScope::Shared, "Engine");
const ConfigKey kDatabasePath(ConfigScope::Shared, "Engine/DatabasePath");
const ConfigKey kSchemaPath(ConfigScope::Shared, "Engine/SchemaPath");
const ConfigKey kDefaultValues(ConfigScope::Shared, "DefaultVariables/DefaultValues");

}  // namespace ConfigKeys

}  // namespace Dunex
