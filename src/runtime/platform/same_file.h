#pragma once

#include <boost/filesystem/path.hpp>

/// The path leads to the file that is open; after a rename or a removal it leads elsewhere.
bool IsSameFile(const boost::filesystem::path& file, int descriptor);
