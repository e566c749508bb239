#include <algorithm>
#include <map>
#include <memory>
#include <sstream>

#include <boost/algorithm/string/join.hpp>
#include <boost/filesystem/operations.hpp>

#include "api/dispatch/dispatcher.h"
#include "api/plain/status.h"
#include "runtime/ascii.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"

// Importing a file, or the files of a folder tree that can be imported alone: mission files, the
// "messages.xsd" of a complete schema set, and the store file of a prepared standard.

namespace Dunex::Engine {

namespace {

using Path = boost::filesystem::path;

std::string Extension(const Path& file) {
    return Ascii::ToLower(file.extension().string());
}

Path StoreFile(const Path& folder) {
    return FindFileIgnoringCase(folder, "schemadata.bin2");
}

bool IsMissionFile(const Path& file) {
    const std::string extension = Extension(file);
    return (extension == ".id" || extension == ".mf") && !IsLeftByMac(file);
}

/// Links to folders are not followed: a ring of them would never end.
bool IsFolder(const Path& entry) {
    return boost::filesystem::symlink_status(entry).type() == boost::filesystem::directory_file;
}

/// Whether a package has files of the users' editor there, which may look like definitions.
bool IsOfEditor(const Path& folder) {
    const auto isCalled = [](const Path& place, const char* name) {
        return Ascii::EqualIgnoringCase(place.filename().string(), name);
    };
    return isCalled(folder, "custom mode") &&
           isCalled(folder.parent_path().parent_path(), "custom templates");
}

/// The files that a schema set in this folder lacks.
std::vector<std::string> MissingSchemas(const Path& folder) {
    std::vector<std::string> missing{"messages.xsd", "fields.xsd", "composites.xsd", "sets.xsd"};
    std::erase_if(missing, [&](const auto& name) { return !FindFileIgnoringCase(folder, name).empty(); });
    return missing;
}

bool IsSchemaSet(const Path& file) {
    return Ascii::ToLower(file.filename().string()) == "messages.xsd" &&
           MissingSchemas(file.parent_path()).empty();
}

void LogNothingFound(const Path& folder) {
    const std::vector<std::string> missing = MissingSchemas(folder);
    const bool isSchemaSet = missing.size() < 4;
    Log_Write("Found nothing to import in '%s'%s%s", folder.c_str(), isSchemaSet ? ": it lacks " : "",
              isSchemaSet ? boost::algorithm::join(missing, ", ").c_str() : "");
}

/// A package says in which order its schema sets were imported: the last one that has a message judges it.
std::vector<std::string> ListInImportOrder(const Path& folder) {
    std::vector<std::string> names = ListFolder(folder);
    const Path order = folder / "import_order.txt";
    if (!boost::filesystem::is_regular_file(order)) return names;
    std::map<std::string, int> places;
    std::istringstream lines(ReadFileContents(order));
    for (std::string line; std::getline(lines, line);) {
        places.emplace(line.substr(0, line.find('\t')), static_cast<int>(places.size()) + 1);
    }
    std::ranges::stable_sort(names, {}, [&](const std::string& name) {
        const auto place = places.find(name);
        return place == places.end() ? 0 : place->second;
    });
    return names;
}

/// Each file of a folder may bring the same catalogue again.
void AddOrReplace(CatalogueList& imported, const CatalogueList::value_type& catalogue) {
    const auto known =
        std::ranges::find(imported, catalogue->zoroId, [](const auto& entry) { return entry->zoroId; });
    if (known == imported.end()) {
        imported.push_back(catalogue);
    } else {
        *known = catalogue;
    }
}

/// Every folder between the top one and the file reports why its import ended.
void LogFailedFolders(const Path& top, const Path& file, int status, bool accept) {
    for (Path folder = file.parent_path(); folder.size() > top.size(); folder = folder.parent_path()) {
        Log_Write(
            "Import directory returned status different from 0 on '%s' (status: %d, commit:%d, count:0)",
            folder.c_str(), status, accept);
    }
}

/// The files of one call, each with the others of its kind.
class FileImport {
public:
    FileImport(const Dispatcher& engine, MtfProgress* progress, bool accept)
        : engine_(engine), progress_(progress), accept_(accept) {}

    int Add(const Path& file) {
        const std::string extension = Extension(file);
        const bool isStandard = extension == ".xsd" || extension == ".bin2";
        if (!isStandard && !IsMissionFile(file)) {
            Log_Write("Found nothing to import in '%s'", file.c_str());
            return Status::kNotImportable;
        }

        std::unique_ptr<Import>& import = isStandard ? standards_ : legacy_;
        if (!import) {
            import = (isStandard ? engine_.Standards() : engine_.Legacy()).BeginImport(progress_, accept_);
        }
        return import ? import->Add(file) : Status::kNotImportable;
    }

    int AddFolder(const Path& folder) {
        if (const Path store = StoreFile(folder); !store.empty()) return Add(store);

        std::vector<Path> files;
        FindFiles(folder, files);
        if (files.empty()) LogNothingFound(folder);
        // Last, since all who change catalogues wait from the first mission file on.
        std::ranges::stable_partition(files, [](const Path& file) { return !IsMissionFile(file); });
        for (const Path& file : files) {
            int status = Add(file);
            if (status == Status::kCatalogueExists) {
                Log_Write("Not offered, since its catalogue is there already: '%s'", file.c_str());
                status = 0;
            }
            if (status != 0) {
                Log_Write("Import file returned status different from 0 on '%s' (status: %d, commit:%d)",
                          file.c_str(), status, accept_);
            } else if (progress_ && !progress_->Report(0, nullptr)) {
                status = Status::kStoppedByHost;
            }
            if (status != 0) {
                LogFailedFolders(folder, file, status, accept_);
                return status;
            }
        }
        return 0;
    }

    CatalogueList Finish() {
        CatalogueList all;
        for (const auto& import : {std::cref(legacy_), std::cref(standards_)}) {
            if (!import.get()) continue;
            for (const auto& catalogue : import.get()->Finish()) AddOrReplace(all, catalogue);
        }
        return all;
    }

private:
    void FindFiles(const Path& folder, std::vector<Path>& files) const {
        if (const Path store = StoreFile(folder); !store.empty()) {
            files.push_back(store);
            return;
        }
        std::vector<std::string> names = ListInImportOrder(folder);
        // An older copy may lie in a folder inside, and the last import judges.
        std::ranges::stable_partition(names,
                                      [&](const std::string& name) { return IsFolder(folder / name); });
        for (const std::string& name : names) {
            const Path entry = folder / name;
            boost::system::error_code error;  // of a link that leads nowhere, which is passed over
            if (IsFolder(entry)) {
                if (!IsOfEditor(entry)) FindFiles(entry, files);
            } else if (!boost::filesystem::is_regular_file(entry, error)) {
                continue;
            } else if (IsSchemaSet(entry)) {
                // A broken set throws here, before anything is imported.
                engine_.Standards().GetSchemaIdentity(entry);
                files.push_back(entry);
            } else if (IsMissionFile(entry)) {
                files.push_back(entry);
            }
        }
    }

    const Dispatcher& engine_;
    MtfProgress* const progress_;
    const bool accept_;
    std::unique_ptr<Import> legacy_, standards_;
};

}  // namespace

Answer<CatalogueList> Dispatcher::ImportFile(MtfProgress* progress, const std::string& path, bool accept) {
    if (path.empty()) {
        Log_Write("Found nothing to import: no file is named");
        return {Status::kNotImportable};
    }

    const Path file = AbsolutePath(path);
    FileImport import(*this, progress, accept);
    const int status = boost::filesystem::is_directory(file) ? import.AddFolder(file) : import.Add(file);
    return {status, status == 0 ? import.Finish() : CatalogueList()};
}

}  // namespace Dunex::Engine
