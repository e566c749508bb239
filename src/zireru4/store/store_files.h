#pragma once

#include <memory>
#include <set>
#include <string>
#include <vector>

#include <boost/filesystem/path.hpp>

#include "store/mapped_store.h"
#include "zireru4/store/records.h"

// The files of a baseline folder. baseline_import.h tells what they are for.

namespace Zireru4 {

/// Names the folder of a standard: organization, version and standard, joined by "_".
std::string MakeStandardKey(const auto& standard) {
    return std::string(standard.organization) + "_" + std::string(standard.version) + "_" +
           std::string(standard.standard);
}

/// The schemas of a standard.
inline constexpr const char* kSchemaFiles[] = {"fields.xsd", "composites.xsd", "sets.xsd", "messages.xsd"};

inline boost::filesystem::path AcceptedStore(const boost::filesystem::path& baselineFolder) {
    return baselineFolder / "schemadata.bin2";
}
inline boost::filesystem::path WaitingStore(const boost::filesystem::path& baselineFolder) {
    return baselineFolder / "schemadata.unc2";
}
inline boost::filesystem::path RunningStore(const boost::filesystem::path& baselineFolder) {
    return baselineFolder / "importing.unc2";
}

/// The definition that an import has made.
inline boost::filesystem::path DefinitionStore(const boost::filesystem::path& importFolder) {
    return importFolder / "standard.bin2";
}

/// For reading. Null when there is none, or none that this engine can read.
template <class Root> std::unique_ptr<MappedStore> OpenStore(const boost::filesystem::path& file) {
    auto store = MappedStore::Open<Root>(file, MappedStore::Access::Read);
    const bool isOfThisEngine =
        store && store->template FindRoot<Root>() && store->DataVersion() == kDataVersion;
    return isOfThisEngine ? std::move(store) : nullptr;
}

/// Three times a failure is reported and tried again; the fourth goes to the caller.
void RemoveWithRetry(const boost::filesystem::path& file, const std::string& message);

/// Whether a file or folder of this name is half made, or waits to be accepted.
bool IsStage(const boost::filesystem::path& name);
/// Removes those that killed processes have left in a baseline folder, but no import that counts. Nobody else
/// may use the baseline.
void RemoveStages(const boost::filesystem::path& baselineFolder, const std::set<std::string>& imports);

/// Absolute, and one text for each folder: without ".", ".." and a "/" at the end.
boost::filesystem::path AbsoluteFolder(const boost::filesystem::path& folder);

/// The folders in a folder, in the order of their names.
std::vector<boost::filesystem::path> ListFolders(const boost::filesystem::path& folder);

}  // namespace Zireru4
