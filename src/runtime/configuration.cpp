#include "runtime/configuration.h"

#include <boost/filesystem/operations.hpp>

#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"

// How the engine reads its settings: a missing one gives the default, a failure costs a line in the log.

namespace Dunex {

int GetConfigInt(Config& config, const ConfigKey& key, int fallback) {
    try {
        return config.GetInt(key, fallback);
    } catch (const ZOLT::Exception& failure) {
        Log_WriteAt(Here(), "Warning failed to read integer: %s (%s)", key.ToString().c_str(),
                    failure.what());
    }
    return fallback;
}

std::string GetConfigString(Config& config, const ConfigKey& key, const std::string& fallback) {
    try {
        return config.GetString(key, fallback);
    } catch (const ZOLT::Exception& failure) {
        Log_WriteAt(Here(), "Warning failed to read string: %s (%s)", key.ToString().c_str(), failure.what());
    }
    return fallback;
}

boost::filesystem::path GetConfigPath(Config& config, const ConfigKey& key, const std::string& fallback) {
    const boost::filesystem::path path = GetConfigString(config, key, fallback);
    if (path.empty() || path.is_absolute()) return path;

    const boost::filesystem::path absolute = (ExecutablePath().parent_path() / path).lexically_normal();
    return absolute.filename() == "." ? absolute.parent_path() : absolute;
}

void SetConfigString(Config& config, const ConfigKey& key, const std::string& value) {
    try {
        config.SetString(key, value);
    } catch (const ZOLT::Exception& failure) {
        Log_WriteAt(Here(), "Warning failed to write string: %s (%s)", key.ToString().c_str(),
                    failure.what());
    }
}

}  // namespace Dunex
