#include "runtime/platform/dynamic_library.h"

#include <dlfcn.h>

#include <boost/filesystem/operations.hpp>

#include "runtime/platform/folders.h"
#include "runtime/source_location.h"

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

const void* FindInLibrary(const std::string& library, const std::string& exported) {
    void* const opened = library.empty() ? nullptr : dlopen(Locate(library).c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!opened) {
        const char* const reason = dlerror();
        throw ZOLT::IOException(Here(), "Failed to load configuration dll '" + library +
                                            "' due to: " + (reason ? reason : "No error description"));
    }
    if (const void* const found = dlsym(opened, exported.c_str())) return found;
    dlclose(opened);
    throw ZOLT::IOException(Here(), "The DLL '" + library + "' does not export the capsule: " + exported);
}
