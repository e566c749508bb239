#include "legacy/catalogue/files/import_lock.h"

#include <functional>

#include <boost/filesystem/exception.hpp>
#include <boost/filesystem/operations.hpp>

#include "legacy/catalogue/files/open_catalogues.h"
#include "legacy/catalogue/files/root_folder.h"
#include "runtime/configuration.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"

namespace Legacy {
namespace {

namespace fs = boost::filesystem;

Path WorkFolder() {
    return RootFolder() / ".import";
}

/// A catalogue that is in place stays so, whatever goes wrong around it.
void LogFailure(const std::function<void()>& step) try { step(); } catch (const std::exception& failure) {
    Log_WriteAt(Here(), "Not all could be tidied up: %s", failure.what());
}

void RenewSettingsOf(const Path& folder) {
    const std::shared_ptr<Catalogue> catalogue = Catalogue::Open(folder);
    if (!catalogue) throw ZOLT::Exception(Here(), "Cannot read the catalogue in " + folder.string());
    catalogue->EnsureSettings();
}

void MoveInto(const Path& folder, const Path& source) {
    if (fs::exists(source)) fs::rename(source, folder / source.filename());
}

}  // namespace

ImportLock::ImportLock(RootLock::Patience patience) : lock_(RootLock::For::Imports, patience) {
    if (!lock_) return;
    if (fs::exists(WorkFolder() / "emptied")) {
        for (const std::string& name : ListFolder(WorkFolder() / "emptied"))
            LogFailure([&] { fs::remove_all(RootFolder() / name); });
    }
    const Path placedFolder = WorkFolder() / "placed";
    if (fs::exists(placedFolder)) {
        for (const std::string& name : ListFolder(placedFolder)) {
            const Path placed = placedFolder / name;
            if (!fs::exists(placed / "catalogue.store")) {
                Finish(placed, OwnFolderOf(name));
            } else {
                boost::system::error_code ignored;  // the folder holds a catalogue
                fs::remove(RootFolder() / name, ignored);
            }
        }
    }
    for (const char* const begun : {"new", "placed", "emptied"}) fs::remove_all(WorkFolder() / begun);
    boost::system::error_code isInUse;  // on a network drive, what a host has open stays until it closes it
    fs::remove_all(WorkFolder(), isInUse);
}

ImportLock::~ImportLock() {
    if (!lock_) return;
    boost::system::error_code ignored;
    fs::remove_all(WorkFolder(), ignored);
}

Path ImportLock::NewFolder(const std::string& name) {
    const Path folder = WorkFolder() / "new" / name;
    fs::remove_all(folder);
    fs::create_directories(folder);
    return folder;
}

void ImportLock::Place(const std::string& name) {
    const Path placed = WorkFolder() / "placed" / name;
    fs::create_directories(placed.parent_path());
    fs::rename(WorkFolder() / "new" / name, placed);
    const Path folder = OwnFolderOf(name);
    fs::create_directory(folder);
    try {
        ReplaceFile(placed / "catalogue.store", folder / "catalogue.store");
    } catch (...) {
        boost::system::error_code ignored;
        fs::remove(folder, ignored);
        throw;
    }
    OpenCatalogues::Instance().Close(name);
    Finish(placed, folder);
}

/// What belongs to a catalogue whose store is in place. Done again from the start when it was interrupted.
void ImportLock::Finish(const Path& placed, const Path& folder) {
    if (!fs::exists(placed / "backup")) return;  // the last one to go
    LogFailure([&] { RenewSettingsOf(folder); });
    LogFailure([&] { RemoveHelp(folder); });
    LogFailure([&] { RemoveHelpFile(placed.filename().string()); });
    LogFailure([&] { MoveInto(folder, placed / "lmcver.txt"); });
    LogFailure([&] {
        Remove(folder / "backup");
        MoveInto(folder, placed / "backup");
    });
}

void ImportLock::Remove(const Path& path) {
    if (!fs::exists(path)) return;
    const Path removed = WorkFolder() / "removed";
    fs::create_directories(removed);
    const Path entry = removed / fs::unique_path();
    boost::system::error_code error;
    fs::rename(path, entry, error);
    if (error == boost::system::errc::cross_device_link) return RemoveInPlace(path);
    if (error) throw fs::filesystem_error("Cannot remove", path, error);
    LogFailure([&] { fs::remove_all(entry); });  // nobody sees it there, and the next lock tries again
}

/// For a folder that a container has from its image. A catalogue is listed no more at once, and a note tells
/// who takes the lock next that the rest has to go. What an import removes needs none: it is done again.
void ImportLock::RemoveInPlace(const Path& folder) {
    const Path note = WorkFolder() / "emptied" / folder.filename();
    const bool isCatalogue = folder == RootFolder() / folder.filename();
    if (isCatalogue) {
        fs::create_directories(note);
        fs::remove(folder / "lmcver.txt");
    }
    fs::remove_all(folder);
    if (isCatalogue) fs::remove(note);
}

/// They lie in folders of each class.
void ImportLock::RemoveHelp(const Path& catalogueFolder) {
    for (const char* const list : {"spHtml.tmp", "fpHtml.tmp"}) fs::remove(catalogueFolder / list);
    for (const std::string& className : ListFolder(catalogueFolder)) {
        const Path classFolder = catalogueFolder / className;
        if (!fs::is_directory(classFolder)) continue;
        for (const char* const kind : {"msg", "set", "fld", "grp"}) Remove(classFolder / kind);
        boost::system::error_code ignored;  // the folder holds something else
        fs::remove(classFolder, ignored);
    }
}

void RemoveLeftovers() {
    if (!fs::exists(RootFolder())) return;
    const ImportLock imports(RootLock::Patience::None);
    if (!imports) return;
    const RootLock changes(RootLock::For::Changes, RootLock::Patience::None);
    if (!changes) return;
    for (const ListedCatalogue& catalogue : ListCatalogues()) {
        const Path folder = RootFolder() / catalogue.id;
        for (const Path& written : {folder, folder / "templates", folder / "shared"}) {
            if (!fs::exists(written)) continue;
            for (const Path name : ListFolder(written)) {
                if (name.extension() == ".new") fs::remove(written / name);
            }
        }
    }
}

void RemoveHelpFile(const std::string& catalogueId) {
    const Path folder = Dunex::GetConfigPath(Dunex::GetConfiguration(), Dunex::ConfigKeys::kDocPath, "");
    if (!folder.empty()) fs::remove(folder / (catalogueId + ".hlp"));
}

}  // namespace Legacy
