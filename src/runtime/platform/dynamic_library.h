#pragma once

#include <string>

/// What a library exports under a name. The library is loaded and stays so. One with a folder part in its
/// name is that file; else it is looked for beside the engine library, then beside the executable, then by
/// the system. Throws ZOLT::IOException.
const void* FindInLibrary(const std::string& library, const std::string& exported);
