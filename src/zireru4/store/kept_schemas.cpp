#include "zireru4/store/kept_schemas.h"

#include <string>

#include <boost/filesystem/operations.hpp>

#include "runtime/gzip_file.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

fs::path KeptFile(const fs::path& importFolder, const std::string& name) {
    return importFolder / "backup" / (name + ".gz");
}

}  // namespace

void KeepSchemas(const fs::path& schemaFiles, const fs::path& importFolder) {
    fs::create_directory(importFolder / "backup");
    for (const char* const name : kSchemaFiles) {
        GzipFile(FindFileIgnoringCase(schemaFiles, name), KeptFile(importFolder, name));
    }
}

bool KeepsSchemas(const fs::path& importFolder) {
    return fs::exists(importFolder / "backup");
}

void UnpackSchemas(const fs::path& importFolder, const fs::path& target) {
    for (const char* const name : kSchemaFiles) {
        const fs::path kept = KeptFile(importFolder, name);
        if (!fs::exists(kept)) throw DamagedGzipFile(Here(), "'" + kept.string() + "' is missing");
    }
    fs::create_directories(target);
    try {
        for (const char* const name : kSchemaFiles) GunzipFile(KeptFile(importFolder, name), target / name);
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
