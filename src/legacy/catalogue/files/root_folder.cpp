#include "legacy/catalogue/files/root_folder.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>
#include <set>

#include <boost/filesystem/operations.hpp>

#include "legacy/catalogue/files/open_catalogues.h"
#include "legacy/catalogue/mission/mission_reader.h"
#include "legacy/catalogue/model/stored.h"
#include "runtime/ascii.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folder_watch.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"

namespace Legacy {
namespace {

constexpr char kVersionFile[] = "lmcver.txt";
constexpr int kVersion = 17;

Path& Root() {
    static Path& root = *new Path;
    return root;
}

bool HasTenDigits(std::string_view id) {
    return id.size() == 10 && std::ranges::all_of(id, Ascii::IsDigit);
}

/// What the catalogue itself says. To open one means to read all of it, which happens once for each file.
std::string ReadId(const Path& folder) {
    struct Known {
        std::filesystem::file_time_type written;
        std::string id;
    };
    static auto& known = *new std::map<Path, Known>;
    const auto written = std::filesystem::last_write_time((folder / "catalogue.store").c_str());
    const auto found = known.find(folder);
    if (found != known.end() && found->second.written == written) return found->second.id;
    const std::shared_ptr<Catalogue> catalogue = Catalogue::Open(folder);
    const std::string id = catalogue ? std::string(catalogue->Root().id) : folder.filename().string();
    known[folder] = {written, id};
    return id;
}

/// Empty when the folder holds no catalogue. Where the name is shorter than ten digits, only the catalogue
/// knows whether that is its whole id.
std::string IdOfCatalogueIn(const Path& folder) {
    const std::string name = folder.filename().string();
    if (HasTenDigits(name)) return name;
    if (!std::ranges::all_of(name, Ascii::IsDigit) || !exists(folder / "catalogue.store")) return "";
    try {
        const std::string id = ReadId(folder);
        return FindCatalogueFolder(id) == folder ? id : "";
    } catch (const std::exception&) {
        return name;
    }
}

/// For a catalogue that this engine cannot read. Without a mission file nothing speaks for another id.
bool MayBeMadeAnewAs(std::string_view id, const Path& folder) try {
    return FolderNameOf(Mission::ReadMissionFile(folder / "backup").id) == id;
} catch (const std::exception&) {
    return true;
}

std::uint64_t seenChanges = 0;  ///< of FolderWatch, when the catalogues were listed last

/// As they were listed last; none when the root folder could not be read yet.
std::optional<std::vector<ListedCatalogue>>& Known() {
    static auto& known = *new std::optional<std::vector<ListedCatalogue>>;
    return known;
}

/// A catalogue into which nobody may look is one all the same. Whoever opens it says what is wrong.
std::optional<CatalogueVersion> VersionOf(const Path& catalogueFolder) try {
    return ReadCatalogueVersion(catalogueFolder);
} catch (const std::exception&) {
    return CatalogueVersion{kVersion};
}

std::vector<ListedCatalogue> LookForCatalogues() {
    static auto& ignored = *new std::set<Path>;  // those that the log names already
    std::vector<ListedCatalogue> listed;
    FolderWatch::Instance().Add(RootFolder());
    for (const std::string& name : ListFolder(RootFolder())) {
        const Path folder = RootFolder() / name;
        if (!boost::filesystem::is_directory(folder)) continue;
        const std::string id = IdOfCatalogueIn(folder);
        if (id.empty()) continue;
        FolderWatch::Instance().Add(folder);
        const auto known = VersionOf(folder);
        if (known && known->version == kVersion) {
            listed.push_back({id, known->state});
            ignored.erase(folder);
        } else if (ignored.insert(folder).second) {
            Log_WriteAt(Here(), "Ignored the zoro %s - wrong version!", folder.c_str());
        }
    }
    return listed;
}

}  // namespace

void SetRootFolder(const Path& folder) {
    OpenCatalogues::Instance().CloseAll();
    Root() = folder;
    Known().reset();
    seenChanges = 0;
}

const Path& RootFolder() {
    return Root();
}

std::string FolderNameOf(std::string_view catalogueId) {
    return std::string(Model::ShortText<10>(catalogueId));
}

bool IsCatalogueId(std::string_view id) {
    return IsPlainFileName(id) && !id.starts_with('.');
}

Path FindCatalogueFolder(std::string_view id) {
    if (!IsCatalogueId(id)) return {};
    const Path folder = RootFolder() / std::string(id);
    if (boost::filesystem::is_directory(folder)) return folder;
    if (!HasTenDigits(id)) return {};
    const Path shortName = RootFolder() / std::string(id.substr(2));
    const bool isMeant = id.substr(0, 2) == (id.substr(2, 2) > "50" ? "19" : "20");
    return isMeant && boost::filesystem::is_directory(shortName) ? shortName : Path();
}

Path OwnFolderOf(std::string_view id) {
    const Path named = RootFolder() / std::string(id), folder = FindCatalogueFolder(id);
    if (folder.empty() || folder == named || !exists(folder / "catalogue.store")) return named;
    const std::shared_ptr<Catalogue> catalogue = Catalogue::Open(folder);
    const bool isOwn = catalogue ? catalogue->Root().id == id : MayBeMadeAnewAs(id, folder);
    return isOwn ? folder : named;
}

std::optional<CatalogueVersion> ReadCatalogueVersion(const Path& catalogueFolder) {
    const Path file = catalogueFolder / kVersionFile;
    if (!boost::filesystem::exists(file)) return std::nullopt;
    CatalogueVersion read;
    int state = 1;
    std::sscanf(ReadFileContents(file).c_str(), "%9d %9d", &read.version, &state);
    read.state = static_cast<CatalogueState>(state);
    return read;
}

void WriteCatalogueState(const Path& catalogueFolder, CatalogueState state) {
    const auto known = ReadCatalogueVersion(catalogueFolder);
    const int version = known && known->version != 0 ? known->version : kVersion;
    WriteWholeFile(catalogueFolder / kVersionFile,
                   std::to_string(version) + " " + std::to_string(static_cast<int>(state)));
}

std::vector<ListedCatalogue> ListCatalogues() {
    try {
        FolderWatch::Instance().WhenChanged(seenChanges, [] { Known() = LookForCatalogues(); });
    } catch (const std::exception&) {
        if (!Known()) throw;
    }
    return *Known();
}

std::vector<ListedCatalogue> ListReadableCatalogues() try {
    return ListCatalogues();
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "Cannot look for catalogues: %s", failure.what());
    return {};
}

}  // namespace Legacy
