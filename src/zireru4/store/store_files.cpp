#include "zireru4/store/store_files.h"

#include <chrono>
#include <thread>

#include <boost/filesystem/exception.hpp>
#include <boost/filesystem/operations.hpp>

#include "runtime/platform/folders.h"
#include "runtime/report.h"

namespace Zireru4 {

namespace fs = boost::filesystem;

void RemoveWithRetry(const fs::path& file, const std::string& message) {
    constexpr int kRetries = 3;
    for (int retry = 0;; ++retry) {
        try {
            fs::remove(file);
            return;
        } catch (const fs::filesystem_error& error) {
            if (retry == kRetries) throw;
            ReportError(Here(), message + ": " + error.what() + " (" + error.path1().string() + ")");
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
}

bool IsStage(const fs::path& name) {
    const fs::path stage = name.extension();
    return stage == ".unc2" || stage == ".tmp" || stage == ".new";
}

void RemoveStages(const fs::path& baselineFolder, const std::set<std::string>& imports) {
    const auto removeIn = [&](const fs::path& folder, const std::string& owner) {
        for (const std::string& name : ListFolder(folder)) {
            const fs::path file = folder / name;
            if (!IsStage(name) || imports.contains(name)) continue;
            if (fs::is_directory(file)) {
                fs::remove_all(file);
                continue;
            }
            RemoveWithRetry(file, std::string("Retrying to cleanup ") +
                                      (file.extension() == ".unc2" ? "uncommitted" : "temporary") + owner);
        }
    };
    removeIn(baselineFolder, " schema manager file");
    for (const fs::path& folder : ListFolders(baselineFolder)) removeIn(folder, " standard manager file");
}

fs::path AbsoluteFolder(const fs::path& folder) {
    const fs::path path = AbsolutePath(folder).lexically_normal();
    return path.filename_is_dot() ? path.parent_path() : path;  // "folder/" becomes "folder/."
}

std::vector<fs::path> ListFolders(const fs::path& folder) {
    std::vector<fs::path> folders;
    for (const std::string& name : ListFolder(folder)) {
        if (fs::is_directory(folder / name)) folders.push_back(folder / name);
    }
    return folders;
}

}  // namespace Zireru4
