/*
 * Finds the folder for the settings and fills a new one. SettingsFolder compares the options with
 * the rows of kBeginnings and calls the function of the row that fits; it asks the environment
 * first and then falls back. Other options are joined to the folder of this library.
 * MakeEngineFolders walks kPlaces, makes the folders on disk and answers one setting for each row.
 */
#include "settings_folder.h"

#include <cstdlib>
#include <stdexcept>
#include <vector>

#include <dlfcn.h>
#include <pwd.h>
#include <unistd.h>

#include <dunex/config_plugin.h>

namespace {

using Path = std::filesystem::path;

/// The folder that an environment variable names, if it names an absolute one.
Path FolderOfVariable(const char* name) {
    // A relative value counts as not set, because it would mean another folder in each working
    // directory.
    const char* const value = std::getenv(name);
    return value && Path(value).is_absolute() ? Path(value) : Path();
}

Path HomeFolder() {
    if (const Path home = FolderOfVariable("HOME"); !home.empty()) return home;

    std::vector<char> memory(16'384);
    passwd account = {};
    passwd* found = nullptr;
    ::getpwuid_r(::getuid(), &account, memory.data(), memory.size(), &found);
    if (!found) throw std::runtime_error("There is no home folder for the settings.");
    // pw_dir points into `memory`, so the Path has to be made before that buffer goes.
    return found->pw_dir;
}

Path DataFolder() {
    const Path data = FolderOfVariable("XDG_DATA_HOME");
    return data.empty() ? HomeFolder() / ".local/share" : data;
}

Path LibraryFolder() {
    Dl_info library = {};
    if (::dladdr(&Dunex_Config_Module_V1, &library) == 0) throw std::runtime_error("Where is this library?");
    return std::filesystem::absolute(library.dli_fname).parent_path();
}

constexpr struct {
    const char* path;
    const char* folder;
    const char* file;
} kPlaces[] = {
    {"Shared/ZOLTData", "data", ""},        {"Shared/ZOLTHome", "home", ""},
    {"Shared/DocPath", "doc", ""},          {"Editor/ZOLTDir", "editor", ""},
    {"Engine/DatabasePath", "zoro", ""},    {"Engine/SchemaPath", "schemas", ""},
    {"Shared/LogFile", "log", "dunex.log"},
};

}  // namespace

std::filesystem::path SettingsFolder(std::string_view options) {
    constexpr struct {
        std::string_view name;
        Path (*folder)();
    } kBeginnings[] = {{"~", &HomeFolder}, {"$XDG_DATA_HOME", &DataFolder}};

    for (const auto& [name, folder] : kBeginnings) {
        if (!options.starts_with(name)) continue;
        const std::string_view rest = options.substr(name.size());
        // "~/a" leaves "/a", and relative_path() takes off the slash: joining an absolute path
        // would drop the home folder. "~x/a" does not match and ends up below the library's
        // folder.
        if (rest.empty() || rest.front() == '/') return folder() / Path(rest).relative_path();
    }
    return (LibraryFolder() / options).lexically_normal();  // an absolute path replaces the library's folder
}

Settings MakeEngineFolders(const std::filesystem::path& folder) {
    Settings settings;
    for (const auto& place : kPlaces) {
        Path path = folder / place.folder;
        create_directories(path);
        // Only the folder is made; the log file is named in the setting but not created.
        if (*place.file) path /= place.file;
        settings[place.path] = {DUNEX_CONFIG_TEXT, 0, path.string()};
    }
    return settings;
}
