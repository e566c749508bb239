#pragma once

#include <fstream>

#include <boost/filesystem/path.hpp>

#include "runtime/configuration.h"
#include "runtime/temporary_directory.h"

/// Loads settings that the test process has for itself, kept by the real plug-in in a new folder. Answers
/// that folder, which goes with the process.
inline const boost::filesystem::path& LoadOwnSettings() {
    static const TemporaryDirectory directory;
    static const boost::filesystem::path folder = directory.GetPath() / "settings";
    const std::string file = (directory.GetPath() / "configuration.txt").string();
    std::ofstream(file) << "DLL: " << DUNEX_CONFIG_PLUGIN << "\nOptions: " << folder.string() << "\n";
    Dunex::LoadConfiguration(file);
    return folder;
}
