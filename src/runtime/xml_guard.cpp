#include "runtime/xml_guard.h"

#include <atomic>
#include <exception>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>

#include <boost/filesystem/operations.hpp>
#include <libxml/parser.h>
#include <libxml/parserInternals.h>

#include "runtime/platform/folders.h"
#include "runtime/text_codec.h"

// libxml2 asks one function of the process for everything that a document refers to. Load stands in its place
// and decides for each thread: a guarded one gets next to nothing, all others what the host's function gives.

namespace {

using boost::filesystem::path;

/// A function of the host that Load has replaced. When the host sets another one later, that often calls the
/// one that it found in place, which is Load: then Load goes on with the earlier function. Never freed.
struct HostLoader {
    xmlExternalEntityLoader function;
    const HostLoader* earlier;
};

std::atomic<const HostLoader*> latestHostLoader = nullptr;
thread_local const HostLoader* runningHostLoader = nullptr;
thread_local const path* admittedFolder = nullptr;  // null in a thread without guard

/// The file of that name when it lies directly in the folder, else nothing.
path FileInFolder(const path& folder, const path& name) {
    boost::system::error_code error;
    const path file = canonical(AbsolutePath(name), "/", error);
    if (error || file.parent_path() != folder || !is_regular_file(file, error)) return {};
    // libxml2 would look for a name with '%' under its unescaped form too, wherever that leads.
    return file.filename().native().find('%') == std::string::npos ? file : path();
}

path AdmittedFile(const path& folder, std::string_view reference) {
    if (folder.empty()) return {};
    if (reference.starts_with("file://")) reference.remove_prefix(std::string_view("file://").size());
    const path file = FileInFolder(folder, std::string(reference));
    return file.empty() ? FileInFolder(folder, UriUnescape(reference)) : file;
}

xmlParserInputPtr LoadGuarded(const path& folder, const char* reference, xmlParserCtxtPtr context) noexcept {
    try {
        const path file = AdmittedFile(folder, reference ? reference : "");
        return file.empty() ? nullptr : xmlNewInputFromFile(context, file.c_str());
    } catch (const std::exception&) {
        return nullptr;
    }
}

xmlParserInputPtr Load(const char* reference, const char* publicId, xmlParserCtxtPtr context) {
    if (admittedFolder) return LoadGuarded(*admittedFolder, reference, context);

    const bool calledByHostLoader = runningHostLoader && runningHostLoader->earlier;
    const HostLoader* const host = calledByHostLoader ? runningHostLoader->earlier : latestHostLoader.load();
    const HostLoader* const outer = std::exchange(runningHostLoader, host);
    const xmlParserInputPtr input = host->function(reference, publicId, context);
    runningHostLoader = outer;
    return input;
}

/// Does so again when the host has set a function of its own.
void PutLoadInPlace() {
    if (xmlGetExternalEntityLoader() == Load) return;

    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    const xmlExternalEntityLoader present = xmlGetExternalEntityLoader();
    if (present == Load) return;
    const HostLoader* const known = latestHostLoader;
    if (!known || known->function != present) latestHostLoader = new HostLoader{present, known};
    xmlSetExternalEntityLoader(Load);
}

}  // namespace

XmlGuard::XmlGuard() {
    PutLoadInPlace();
    outer_ = std::exchange(admittedFolder, &folder_);
}

XmlGuard::XmlGuard(const path& folder) : XmlGuard() {
    boost::system::error_code error;
    folder_ = canonical(AbsolutePath(folder), "/", error);
}

XmlGuard::~XmlGuard() {
    admittedFolder = outer_;
}
