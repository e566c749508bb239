#pragma once

#include <string>
#include <vector>

#include <boost/filesystem/path.hpp>

/// The names in a folder, in byte order, without "." and "..". A folder that cannot be read costs a line in
/// the log and gives none.
std::vector<std::string> ListFolder(const boost::filesystem::path& folder);

/// The file of that name in the folder: the exact name, else one that differs only in case. Empty when there
/// is none.
boost::filesystem::path FindFileIgnoringCase(const boost::filesystem::path& folder, const std::string& name);

/// Gives the owner the right to write the file. Throws ZOLT::Exception.
void MakeWritable(const boost::filesystem::path& file);

/// Returns when the content of a file, or the names in a folder, are on the disk. Throws ZOLT::Exception.
void FlushToDisk(const boost::filesystem::path& fileOrFolder);

/// The host program, and the folder of the library that holds the engine.
boost::filesystem::path ExecutablePath();
boost::filesystem::path EngineFolder();
