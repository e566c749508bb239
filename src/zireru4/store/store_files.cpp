#include "zireru4/store/store_files.h"

#include <chrono>
#include <thread>

#include <boost/filesystem/exception.hpp>
#include <boost/filesystem/operations.hpp>

#include "runtime/platform/folders.h"
#include "zireru4/store/kept_schemas.h"

namespace Zireru4 {

namespace fs = boost::filesystem;

void RemoveWithRetry(const fs::path& file, ErrorHandler::IErrorHandler& errorHandler,
                     const std::string& message) {
    constexpr int kRetries = 3;
    for (int retry = 0;; ++retry) {
        try {
            fs::remove(file);
            return;
        } catch (const fs::filesystem_error& error) {
            if (retry == kRetries) throw;
            errorHandler.Error(Here(), message + ": " + error.what() + " (" + error.path1().string() + ")");
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
}

fs::path DeletionMark(const fs::path& baselineFolder) {
    return baselineFolder / "schemadata.deleted";
}

void RemoveStages(const fs::path& baselineFolder, ErrorHandler::IErrorHandler& errorHandler) {
    const auto removeIn = [&](const fs::path& folder, const std::string& owner) {
        for (const std::string& name : ListFolder(folder)) {
            const fs::path file = folder / name;
            const std::string stage = file.extension().string();
            if ((stage != ".unc2" && stage != ".tmp" && stage != ".new") || !fs::is_regular_file(file))
                continue;
            RemoveWithRetry(file, errorHandler,
                            std::string("Retrying to cleanup ") +
                                (stage == ".unc2" ? "uncommitted" : "temporary") + owner);
        }
    };
    removeIn(baselineFolder, " schema manager file");
    for (const fs::path& folder : ListFolders(baselineFolder)) {
        removeIn(folder, " standard manager file");
        if (fs::exists(folder / "backup")) removeIn(folder / "backup", " schema file");
        fs::remove_all(WaitingSchemas(folder));
    }
}

void RemoveWorkFolders(const fs::path& baselineFolder) {
    for (const fs::path& standard : ListFolders(baselineFolder)) {
        for (const fs::path& folder : ListFolders(standard)) {
            boost::system::error_code ignored;
            if (folder.extension() == ".tmp") fs::remove_all(folder, ignored);
        }
    }
}

fs::path AbsoluteFolder(const fs::path& folder) {
    const fs::path path = fs::absolute(folder).lexically_normal();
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
