#pragma once

#include <string>
#include <vector>

#include <boost/filesystem/path.hpp>

/// The names in a folder, in byte order, without "." and ".."; none when there is no such folder. Throws
/// ZOLT::IOException when it cannot be read.
std::vector<std::string> ListFolder(const boost::filesystem::path& folder);

/// The file of that name in the folder: the exact name, else one that differs only in case. Empty when there
/// is none. Throws like ListFolder.
boost::filesystem::path FindFileIgnoringCase(const boost::filesystem::path& folder, const std::string& name);

/// A path that begins at the root needs no current folder, which may have been removed.
boost::filesystem::path AbsolutePath(const boost::filesystem::path& path);

/// Makes a folder into which only its owner may look. Throws ZOLT::Exception.
void MakePrivateFolder(const boost::filesystem::path& folder);

/// Gives the owner the right to write the file. Throws ZOLT::Exception.
void MakeWritable(const boost::filesystem::path& file);

/// Whether this account may look into a folder; make files there; rename one, which may be that of somebody
/// else.
bool MayReadIn(const boost::filesystem::path& folder);
bool MayWriteIn(const boost::filesystem::path& folder);
bool MayRename(const boost::filesystem::path& file);

/// Returns when the content of a file, or the names in a folder, are on the disk. Throws ZOLT::Exception.
void FlushToDisk(const boost::filesystem::path& fileOrFolder);
/// The same for all that anybody has written to the file system of the folder.
void FlushFileSystem(const boost::filesystem::path& folder);

/// The host program, and the folder of the library that holds the engine.
boost::filesystem::path ExecutablePath();
boost::filesystem::path EngineFolder();
