#pragma once

#include <string>

// Libraries that are loaded by name.

/// A name with a folder part is opened as that path. A bare name is looked for beside the engine library,
/// then beside the executable, then by the system. Null when it cannot be loaded.
void* DynLib_Open(const std::string& name);

/// The address of an exported symbol, or null.
void* DynLib_Symbol(void* library, const char* name);
void DynLib_Close(void* library);

/// Why the last of these calls failed.
std::string DynLib_ErrorText();
