#include "legacy/catalogue/files/import.h"

#include <algorithm>
#include <cstdint>
#include <fstream>
#include <random>

#include <boost/filesystem/operations.hpp>

#include "legacy/catalogue/files/frame.h"
#include "legacy/catalogue/files/import_lock.h"
#include "legacy/catalogue/files/old_form.h"
#include "legacy/catalogue/files/root_folder.h"
#include "legacy/catalogue/load/load.h"
#include "legacy/catalogue/mission/mission_reader.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"

namespace Legacy {
namespace {

namespace fs = boost::filesystem;
using Store::MappedStore;

constexpr std::size_t kNewStoreSize = 1'000'000;

/// The files of both forms, under the names that their copies get.
constexpr const char* kMissionFiles[] = {
    "MSGHELP.FIL",  "MSETHELP.FIL", "MSGPURP.FIL",  "MSGNAME.FIL",  "MSGSICS.FIL",  "MSGCOND.FIL",
    "MSGIGN.FIL",   "MSGUSAGE.FIL", "SETEX.FIL",    "SETHELP.FIL",  "SFLDHELP.FIL", "SETNAME.FIL",
    "CLASSDEF.FIL", "CLSCOND.FIL",  "FLD_STR.FIL",  "COMPFDEF.FIL", "VALUE.FIL",    "RANGE.FIL",
    "FFIRNDEF.FIL", "FUDEXP.FIL",   "FLDHELP.FIL",  "DICODE.FIL",   "DIEXP.FIL",    "FLDNAME.FIL",
    "FUDNAME.FIL",  "FLDPOSNA.FIL", "ZOLTDEF.ID",   "MSGDEF.FIL",   "SETDEF.FIL",   "FLDDEF.FIL",
    "CLSDEF.FIL",   "BINENC.FIL",   "DICODEDEF.FIL"};

enum class Form { Old, Versioned, None };

/// The number of lines in the file decides. One of more than 1023 characters counts as several.
Form FormOf(const Path& file) {
    constexpr std::size_t kLongestLine = 1023;
    RequireFile(file);
    std::ifstream stream(file.string(), std::ios::binary);
    if (!stream) Log_WriteAt(Here(), "Couldn't open the file %s", file.c_str());
    int lines = 0;
    std::size_t length = 0;
    for (char c; lines < 5 && stream.get(c);) {
        if (length++ == 0) ++lines;
        if (c == '\n' || length == kLongestLine) length = 0;
    }
    return lines < 3 ? Form::None : lines < 5 ? Form::Old : Form::Versioned;
}

void CopyMissionFile(const Path& source, const Path& target) {
    fs::create_directories(target);
    for (const std::string name : kMissionFiles) {
        const Path file = Mission::FindMissionFile(source, name);
        if (file.empty() || !fs::is_regular_file(file)) continue;
        CopyNew(file, target / name);
        MakeWritable(target / name);
    }
}

/// For a new catalogue. A copy that was broken off has files without records, and must not replace a good
/// one.
Mission::File ReadWholeMissionFile(const Path& folder,
                                   const std::function<void(const std::string&)>& tellName = {}) {
    Mission::File mission = Mission::ReadMissionFile(folder, tellName);
    const bool hasComposites = std::ranges::count(mission.fields, 'C', &Mission::Field::kind) > 0;
    for (const auto& [name, isEmpty] : {std::pair("MSGDEF.FIL", mission.messages.empty()),
                                        {"CLSDEF.FIL", mission.classes.empty()},
                                        {"FLDDEF.FIL", mission.fields.empty()},
                                        {"SETDEF.FIL", mission.sets.empty()},
                                        {"FFIRNDEF.FIL", hasComposites && mission.formats.empty()}}) {
        if (isEmpty) throw MissionFileError(std::string(name) + " has no records");
    }
    return mission;
}

std::uint64_t NewImportId() {
    std::random_device random;
    const std::uint64_t high = random();
    return (high << 32 | random()) | 1;  // 0 is none
}

void WriteStore(const Mission::File& mission, const Path& folder, std::uint64_t importId) {
    const auto store = MappedStore::Create<Model::Catalogue>(folder / "catalogue.store", kNewStoreSize);
    auto& catalogue = store->MakeRoot<Model::Catalogue>();
    Load(mission, catalogue);
    catalogue.importId = importId;
    store->ShrinkToFit();
}

/// The store is flushed when it is put in place. The mission file is needed when it has to be made anew.
void FlushMissionFile(const Path& backup) {
    for (const std::string& name : ListFolder(backup)) FlushToDisk(backup / name);
    FlushToDisk(backup);
}

/// A catalogue in a new folder, opened as readers do before it is put in place.
void MakeProvenFolder(ImportLock& lock, const std::string& name, const FillFolder& fill,
                      const std::function<void(const Catalogue&)>& use) {
    const Path folder = lock.NewFolder(name);
    fill(folder);
    const std::shared_ptr<Catalogue> catalogue = Catalogue::Open(folder);
    if (!catalogue) throw ZOLT::Exception(Here(), "No catalogue was made of the mission file");
    if (use) use(*catalogue);
    FlushMissionFile(folder / "backup");
}

}  // namespace

int MissionImports::Add(const MissionImport& import) try {
    switch (FormOf(import.file)) {
    case Form::Old:
        return AddOldForm(import);
    case Form::Versioned:
        return AddVersioned(import);
    case Form::None:
        break;
    }
    Log_WriteAt(Here(), "This is no mission file: %s", import.file.c_str());
    return Status::kNoDefinition;
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "Cannot import %s: %s", import.file.c_str(), failure.what());
    return -1;
}

int MissionImports::AddVersioned(const MissionImport& import) {
    const Path source = import.file.parent_path();
    const Mission::File mission = ReadWholeMissionFile(source, import.tellName);
    return Make(import, mission.id, [&](const Path& folder) {
        WriteStore(mission, folder, NewImportId());
        CopyMissionFile(source, folder / "backup");
    });
}

int MissionImports::AddOldForm(const MissionImport& import) {
    const Path source = import.file.parent_path();
    const OldForm mission = ReadOldForm(source);
    if (import.tellName) import.tellName(mission.name);
    return Make(import, mission.id, [&](const Path& folder) {
        LoadOldForm(source, folder, import.available);
        if (!fs::exists(folder / "catalogue.store")) {
            WriteStore(ReadWholeMissionFile(folder / "backup"), folder, NewImportId());
        }
        if (!fs::exists(folder / "backup")) CopyMissionFile(source, folder / "backup");
    });
}

int MissionImports::Make(const MissionImport& import, std::string_view missionId, const FillFolder& fill) {
    const std::string id = FolderNameOf(missionId);
    const bool isTooLong = StripTrailingBlanks(missionId).size() > id.size();
    const bool isNumber = !id.empty() && std::ranges::all_of(id, Ascii::IsDigit);  // else nobody asks for it
    if (isTooLong || !isNumber) {
        throw MissionFileError("A catalogue cannot have the id \"" + std::string(missionId) + "\"");
    }

    if (!lock_) lock_.emplace();
    if (const auto present = ReadCatalogueVersion(OwnFolderOf(id))) {
        if (present->state == CatalogueState::Deleted) {
            Log_WriteAt(Here(), "The catalogue %s cannot be imported before the old one is removed",
                        id.c_str());
            return kAwaitsRemoval;
        }
        if (present->state != CatalogueState::Waiting && !import.available) return Status::kCatalogueExists;
    }
    const auto fillWithState = [&](const Path& folder) {
        fill(folder);
        if (!ReadCatalogueVersion(folder)) {
            WriteCatalogueState(folder,
                                import.available ? CatalogueState::Available : CatalogueState::Waiting);
        }
    };
    proven_.erase(id);  // another file may have brought the same catalogue
    MakeProvenFolder(*lock_, id, fillWithState, import.use);
    proven_.insert(id);
    return 0;
}

void MissionImports::Place() {
    for (const std::string& id : proven_) lock_->Place(id);
    lock_.reset();
}

bool ImportAgain(const Path& catalogueFolder) try {
    ImportLock lock;
    if (Catalogue::Open(catalogueFolder)) return true;  // somebody else has done it while we waited

    const Path source = catalogueFolder / "backup";
    const Mission::File mission = Mission::ReadMissionFile(source);
    if (FindCatalogueFolder(FolderNameOf(mission.id)) != catalogueFolder) {
        throw MissionFileError("The mission file is that of " + mission.id);
    }
    const auto settings =
        MappedStore::Open<Model::Settings>(catalogueFolder / "settings.store", MappedStore::Access::Read);
    const auto* saved = settings ? settings->FindRoot<Model::Settings>() : nullptr;
    const auto version = ReadCatalogueVersion(catalogueFolder);
    const auto fill = [&](const Path& folder) {
        WriteStore(mission, folder, saved && saved->importId != 0 ? saved->importId : NewImportId());
        WriteCatalogueState(folder, version ? version->state : CatalogueState::Waiting);
        CopyMissionFile(source, folder / "backup");
    };
    MakeProvenFolder(lock, catalogueFolder.filename().string(), fill, {});
    lock.Place(catalogueFolder.filename().string());
    Log_WriteAt(Here(), "Imported anew, since its definitions could not be read: %s",
                catalogueFolder.c_str());
    return true;
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "Cannot import anew %s: %s", catalogueFolder.c_str(), failure.what());
    return false;
}

}  // namespace Legacy
