#include <fstream>
#include <string_view>

#include <boost/filesystem/operations.hpp>

#include "runtime/ascii.h"
#include "runtime/configuration.h"
#include "runtime/platform/dynamic_library.h"
#include "runtime/platform/folders.h"
#include "runtime/platform/standard_streams.h"
#include "runtime/source_location.h"

// "configuration.txt" names the plug-in that keeps the settings:
//
//     DLL: libDunexFileConfig.so
//     Options: $XDG_DATA_HOME/dunex

namespace Dunex {

namespace {

using boost::filesystem::path;

struct PluginChoice {
    std::string library;
    std::string options;
};

/// In the current folder, beside the host program, or beside the engine.
path FindConfigurationFile(const std::string& name) {
    for (const path& candidate : {path(name), ExecutablePath().parent_path() / name, EngineFolder() / name}) {
        boost::system::error_code error;
        if (is_regular_file(candidate, error)) return candidate;
    }
    throw ZOLT::Exception(Here(), "Could not find the configuration file " + name);
}

/// The text behind the name that the next line begins with.
std::string ReadEntry(std::istream& file, const std::string& name, const std::string& meaning) {
    if (file.peek() == std::istream::traits_type::eof()) {
        throw ZOLT::IOException(Here(), "Premature end of configuration file.");
    }
    std::string line;
    std::getline(file, line);
    if (!line.starts_with(name)) {
        throw ZOLT::IOException(Here(), "'" + name + "<" + meaning + ">' line not found.");
    }
    return std::string(Ascii::Trim(std::string_view(line).substr(name.size())));
}

PluginChoice ReadConfigurationFile(const path& name) {
    std::ifstream file(name.c_str(), std::ios::binary);
    if (!file) throw ZOLT::IOException(Here(), "Error opening file: " + name.string());
    const std::string library = ReadEntry(file, "DLL: ", "DLL file name");
    return {library, ReadEntry(file, "Options: ", "option string")};
}

Config* configuration = nullptr;  // never freed: hosts may call until their very end

}  // namespace

void LoadConfiguration(const std::string& fileName) {
    if (configuration) return;
    KeepClosedStreamsFree();
    const path file = FindConfigurationFile(fileName.empty() ? "configuration.txt" : fileName);
    const PluginChoice choice = ReadConfigurationFile(file);
    const void* const plugin = FindInLibrary(choice.library, "Dunex_Config_Module_V1");
    configuration = new Config(*static_cast<const DUNEX_CONFIG_MODULE_T*>(plugin), choice.options);
}

Config& GetConfiguration() {
    if (!configuration) throw ZOLT::Exception(Here(), "The configuration is not loaded.");
    return *configuration;
}

}  // namespace Dunex
