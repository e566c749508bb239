#pragma once

#include <string>

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/files/root_lock.h"

namespace Legacy {

/// Held while catalogues are imported or removed, and while help pages are written, which an import removes.
///
///     <root>/.import/new/<name>/        an import builds the catalogue here: store, "lmcver.txt" and backup/
///     <root>/.import/placed/<name>/     here it is complete; one rename makes the store that of the
///                                       catalogue, and the rest follows
///     <root>/.import/removed/           what is being deleted
///     <root>/.import/emptied/<name>/    the catalogue is being deleted where it lies: a folder that a
///                                       container has from its image cannot be moved here
///
/// So what a killed process has left tells how far it came. Whoever takes the lock next ends its work.
class ImportLock {
public:
    /// Waits up to 20 seconds, then throws. Without patience it tries once: ask the lock whether it is held.
    explicit ImportLock(RootLock::Patience patience = RootLock::Patience::Usual);
    ~ImportLock();  ///< deletes what was not placed

    explicit operator bool() const { return static_cast<bool>(lock_); }

    /// An empty folder for a catalogue that is to be placed.
    boost::filesystem::path NewFolder(const std::string& name);
    /// Makes what lies in the new folder the catalogue of this name, whose own folder may lack the century.
    void Place(const std::string& name);
    /// Deletes a file or folder, which is gone at once under its name.
    void Remove(const boost::filesystem::path& path);

private:
    void Finish(const boost::filesystem::path& placed, const boost::filesystem::path& folder);
    void RemoveInPlace(const boost::filesystem::path& folder);
    void RemoveHelp(const boost::filesystem::path& catalogueFolder);

    RootLock lock_;
};

/// Ends the work of killed processes and deletes their files, unless somebody is at work just now. Unfinished
/// files end with ".new" and lie beside the catalogue or its templates: thousands of help pages are not
/// listed.
void RemoveLeftovers();

/// That of the catalogue, in the folder that the setting "Shared/DocPath" names.
void RemoveHelpFile(const std::string& catalogueId);

}  // namespace Legacy
