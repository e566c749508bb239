#pragma once

#include <fstream>

#include <boost/filesystem.hpp>

#include <gtest/gtest.h>

/// A host with settings of its own: in a new folder, which is the current one while the test runs.
class HostFolder : public testing::Test {
protected:
    HostFolder() {
        boost::filesystem::create_directories(folder_);
        boost::filesystem::current_path(folder_);
        std::ofstream("configuration.txt")
            << "DLL: " << DUNEX_CONFIG_PLUGIN << "\nOptions: " << (folder_ / "settings").string() << "\n";
    }

    ~HostFolder() override {
        boost::filesystem::current_path("/");
        boost::system::error_code ignored;
        boost::filesystem::remove_all(folder_, ignored);
    }

    const boost::filesystem::path folder_ =
        boost::filesystem::temp_directory_path() / boost::filesystem::unique_path("dunex-%%%%-%%%%-%%%%");
};
