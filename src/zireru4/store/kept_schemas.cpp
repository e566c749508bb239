#include "zireru4/store/kept_schemas.h"

#include <string>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/gzip_file.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

/// Compressed, or as somebody has unpacked it.
fs::path FindKept(const fs::path& importFolder, const std::string& name) {
    const fs::path unpacked = importFolder / "backup" / name;
    const fs::path compressed = unpacked.string() + ".gz";
    for (const fs::path& kept : {compressed, unpacked}) {
        if (fs::exists(kept)) return kept;
    }
    throw DamagedGzipFile(Here(), "'" + compressed.string() + "' is missing");
}

}  // namespace

void KeepSchemas(const fs::path& schemaFiles, const fs::path& importFolder) {
    const fs::path backup = importFolder / "backup";
    fs::create_directory(backup);
    for (const std::string name : kSchemaFiles) {
        GzipFile(FindFileIgnoringCase(schemaFiles, name), backup / (name + ".gz"));
    }
}

bool KeepsSchemas(const fs::path& importFolder) {
    return fs::exists(importFolder / "backup");
}

void UnpackSchema(const fs::path& importFolder, const std::string& name, const fs::path& target) {
    const fs::path kept = FindKept(importFolder, name);
    if (kept.extension() == ".gz")
        GunzipFile(kept, target);
    else
        ReplaceWithCopy(kept, target);
}

void RequireKeptSchemas(const fs::path& importFolder) {
    for (const char* const name : kSchemaFiles) FindKept(importFolder, name);
}

void UnpackSchemas(const fs::path& importFolder, const fs::path& target) {
    RequireKeptSchemas(importFolder);
    fs::create_directories(target);
    try {
        for (const char* const name : kSchemaFiles) UnpackSchema(importFolder, name, target / name);
    } catch (...) {
        boost::system::error_code ignored;
        fs::remove_all(target, ignored);
        throw;
    }
}

WorkFolder::WorkFolder(const fs::path& importFolder)
    : path(importFolder / fs::unique_path("%%%%%%%%%%%%.tmp")) {}

WorkFolder::~WorkFolder() {
    boost::system::error_code ignored;
    fs::remove_all(path, ignored);
}

}  // namespace Zireru4
