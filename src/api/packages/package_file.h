#pragma once

#include <boost/filesystem/path.hpp>

/// A configuration package is a folder as tar archive, compressed with gzip.
namespace Dunex::Engine {

/// Packs what is in the folder. False, with a line in the log, when the file could not be written; then it is
/// as it was before.
bool WritePackage(const boost::filesystem::path& content, const boost::filesystem::path& package);

/// Unpacks into a folder that counts only when this returns. Throws Exception 40052 for anything but an
/// undamaged package that holds files and folders, and leads nowhere else; ZOLT::Exception when the folder
/// cannot take it, as on a full disk.
void UnpackPackage(const boost::filesystem::path& package, const boost::filesystem::path& folder);

}  // namespace Dunex::Engine
