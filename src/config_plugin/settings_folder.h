#pragma once

#include <filesystem>
#include <string_view>

#include "settings_line.h"

// Where the settings stand, and what a new folder holds.

/// The folder that the options in "configuration.txt" name: an absolute path, one below "~" or
/// "$XDG_DATA_HOME", else one that starts at the folder of this library.
std::filesystem::path SettingsFolder(std::string_view options);

/// Makes the folders for the engine's files below the settings folder, and answers the settings that name
/// them.
Settings MakeEngineFolders(const std::filesystem::path& folder);
