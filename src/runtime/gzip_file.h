#pragma once

#include <boost/filesystem/path.hpp>

/// Writes a compressed copy; `target` is replaced by a finished file. Throws ZOLT::Exception.
void GzipFile(const boost::filesystem::path& source, const boost::filesystem::path& target);

/// Writes an uncompressed copy. Throws ZOLT::Exception with the file's name when the source is missing or is
/// no gzip file.
void GunzipFile(const boost::filesystem::path& source, const boost::filesystem::path& target);

/// False for a missing or damaged one.
bool IsSoundGzipFile(const boost::filesystem::path& file);
