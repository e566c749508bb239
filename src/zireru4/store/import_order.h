#pragma once

#include <set>
#include <vector>

#include <boost/filesystem/path.hpp>

// In which order the standards of a baseline were imported. A message that several of them define is judged
// by the last one, also after a new import of all. A file tells it: copying a folder changes the times of
// files.

namespace Zireru4 {

/// The folders in a baseline folder, with those whose import waits to be accepted. Those that earlier engines
/// have imported come first, by their names.
std::vector<boost::filesystem::path> FoldersInImportOrder(const boost::filesystem::path& baselineFolder);

/// A standard was imported, and waits to be accepted.
void StageImportOrder(const boost::filesystem::path& standardFolder);

/// The imports into these folders are about to be accepted, and no others.
void StageImportOrder(const boost::filesystem::path& baselineFolder,
                      const std::set<boost::filesystem::path>& standardFolders);

/// What waits counts from now on.
void AcceptImportOrder(const boost::filesystem::path& baselineFolder);

}  // namespace Zireru4
