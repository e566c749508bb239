#pragma once

#include <fstream>

#include <boost/filesystem.hpp>

/// Settings for a host of its own: in a new folder, which is the current one as long as this lives.
class OwnHost {
public:
    OwnHost() {
        boost::filesystem::create_directories(folder);
        boost::filesystem::current_path(folder);
        std::ofstream("configuration.txt")
            << "DLL: " << DUNEX_CONFIG_PLUGIN << "\nOptions: " << (folder / "settings").string() << "\n";
    }
    OwnHost(const OwnHost&) = delete;
    OwnHost& operator=(const OwnHost&) = delete;
    ~OwnHost() {
        boost::filesystem::current_path("/");
        boost::system::error_code ignored;
        boost::filesystem::remove_all(folder, ignored);
    }

    const boost::filesystem::path folder =
        boost::filesystem::temp_directory_path() / boost::filesystem::unique_path("dunex-%%%%-%%%%-%%%%");
};
