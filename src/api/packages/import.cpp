#include "api/packages/import.h"

#include <algorithm>
#include <array>

#include <boost/filesystem/operations.hpp>

#include "api/dispatch/dispatcher.h"
#include "api/packages/message_marks.h"
#include "api/packages/own_templates.h"
#include "api/packages/package_file.h"
#include "api/plain/status.h"
#include "runtime/ascii.h"
#include "runtime/default_variables.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/temporary_directory.h"

namespace fs = boost::filesystem;

namespace Dunex::Engine {

namespace {

constexpr char kOwnTemplates[] = "custom templates", kMarks[] = "unused templates.xml",
               kVariables[] = "Zolt-Default-Variables.xml";

/// The folder with what a package has besides definitions. Who packs a folder, and not what is in it, has
/// that folder at the top.
fs::path FindContent(const fs::path& folder) {
    const auto isThere = [&](const char* part) { return !FindFileIgnoringCase(folder, part).empty(); };
    if (std::ranges::any_of(std::array{kOwnTemplates, kMarks, kVariables}, isThere)) return folder;
    std::vector<std::string> folders = ListFolder(folder);
    std::erase_if(folders, [&](const std::string& name) { return !fs::is_directory(folder / name); });
    return folders.size() == 1 ? FindContent(folder / folders.front()) : folder;
}

}  // namespace

/// Each question to the dispatcher is a call of its own, so that a long import sees what others change.
Answer<CatalogueList> ImportPackage(MtfProgress* progress, const fs::path& package) {
    const TemporaryDirectory unpacked;
    UnpackPackage(package, unpacked.GetPath());
    const KnownMessages known = MessagesKnownBefore(package);  // before anything changes
    Answer<CatalogueList> answer =
        Dispatcher::Call()->ImportFile(progress, unpacked.GetPath().string(), true);
    if (answer.status != 0) return answer;

    const fs::path content = FindContent(unpacked.GetPath());
    ImportOwnTemplates(FindFileIgnoringCase(content, kOwnTemplates));
    ImportMessageMarks(FindFileIgnoringCase(content, kMarks), answer.result, known);
    if (const fs::path variables = FindFileIgnoringCase(content, kVariables); !variables.empty())
        ImportDefaultVariables(variables);
    return answer;
}

Answer<CatalogueList> ImportFile(MtfProgress* progress, const std::string& path, bool accept) {
    Dispatcher::Call();  // loads the settings and starts the log
    if (!path.empty() && !fs::exists(path)) {
        Log_Write("Nothing to import: '%s' does not exist", path.c_str());
        return {Status::kNoSuchFile};
    }
    const bool isPackage =
        Ascii::ToLower(fs::path(path).extension().string()) == ".icp" && !fs::is_directory(path);
    if (isPackage) {
        Answer<CatalogueList> answer = ImportPackage(progress, AbsolutePath(path));
        if (answer.status == 0) ForgetKnownMessages();
        return answer;
    }
    ForgetKnownMessages();
    return Dispatcher::Call()->ImportFile(progress, path, accept);
}

}  // namespace Dunex::Engine
