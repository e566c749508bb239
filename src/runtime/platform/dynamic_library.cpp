#include "runtime/platform/dynamic_library.h"

#include <dlfcn.h>

#include <boost/filesystem/operations.hpp>

#include "runtime/platform/folders.h"

namespace {

/// Where a bare name is found beside the engine or the host program; else the name, for the system to find.
std::string Locate(const std::string& name) {
    if (name.find('/') != std::string::npos) return name;
    for (const boost::filesystem::path& folder : {EngineFolder(), ExecutablePath().parent_path()}) {
        boost::system::error_code error;
        if (boost::filesystem::exists(folder / name, error)) return (folder / name).string();
    }
    return name;
}

}  // namespace

void* DynLib_Open(const std::string& name) {
    return name.empty() ? nullptr : dlopen(Locate(name).c_str(), RTLD_NOW | RTLD_LOCAL);
}

void* DynLib_Symbol(void* library, const char* name) {
    return library ? dlsym(library, name) : nullptr;
}

void DynLib_Close(void* library) {
    if (library) dlclose(library);
}

std::string DynLib_ErrorText() {
    const char* text = dlerror();
    return text ? text : "";
}
