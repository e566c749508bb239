#include "zireru4/store/kept_schemas.h"

#include <algorithm>
#include <string>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/gzip_file.h"
#include "runtime/platform/folders.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

fs::path SchemasIn(const fs::path& standardFolder) {
    return standardFolder / "backup";
}

bool HasSchemas(const fs::path& backup) {
    return std::ranges::any_of(kSchemaFiles, [&](const std::string name) {
        return fs::exists(backup / name) || fs::exists(backup / (name + ".gz"));
    });
}

/// Where earlier engines kept them: in a folder of the backup.
void TakeFromOldPlace(const fs::path& backup) {
    for (const fs::path& old : ListFolders(backup)) {
        if (!fs::exists(old / "messages.xsd")) continue;
        for (const char* file : kSchemaFiles) {
            if (!fs::exists(old / file)) continue;
            fs::rename(old / file, backup / file);
            MakeWritable(backup / file);
        }
        boost::system::error_code hasOtherFiles;
        fs::remove(old, hasOtherFiles);
    }
}

}  // namespace

fs::path WaitingSchemas(const fs::path& standardFolder) {
    return standardFolder / "backup.unc2";
}

void AcceptSchemas(const fs::path& standardFolder) {
    const fs::path kept = SchemasIn(standardFolder), old = standardFolder / "backup.new";
    if (fs::exists(WaitingSchemas(standardFolder))) {
        if (fs::exists(kept)) {
            fs::remove_all(old);
            fs::rename(kept, old);
        }
        fs::rename(WaitingSchemas(standardFolder), kept);
        for (const char* file : kSchemaFiles) fs::remove(standardFolder / file);  // of earlier engines
    }
    fs::remove_all(old);
    std::vector<std::string> besides(std::begin(kSchemaFiles), std::end(kSchemaFiles));
    besides.push_back(kDefaultVariablesFile);
    for (const std::string& name : besides) {
        if (fs::exists(kept / name)) ReplaceFile(kept / name, standardFolder / name);
    }
}

bool LacksDefinition(const fs::path& standardFolder) {
    return HasSchemas(SchemasIn(standardFolder)) && !fs::exists(standardFolder / "standard.bin2");
}

bool KeepsSchemas(const fs::path& baselineFolder) {
    return std::ranges::any_of(ListFolders(baselineFolder),
                               [](const fs::path& standard) { return HasSchemas(SchemasIn(standard)); });
}

KeptSchemas UnpackSchemas(const fs::path& standardFolder, ErrorHandler::IErrorHandler& errors) {
    const fs::path backup = SchemasIn(standardFolder);
    if (!fs::exists(backup)) return KeptSchemas::None;
    TakeFromOldPlace(backup);
    if (!HasSchemas(backup)) return KeptSchemas::None;

    const bool isCompressed = fs::exists(backup / "messages.xsd.gz");
    for (const std::string name : kSchemaFiles) {
        const fs::path file = backup / (isCompressed ? name + ".gz" : name);
        if (isCompressed ? IsSoundGzipFile(file) : fs::exists(file)) continue;
        errors.Error(Here(), "Cannot import again without " + file.string());
        return KeptSchemas::Damaged;
    }
    if (isCompressed) {
        for (const std::string file : kSchemaFiles) GunzipFile(backup / (file + ".gz"), backup / file);
    }
    return KeptSchemas::Unpacked;
}

}  // namespace Zireru4
