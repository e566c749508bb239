#include "api/packages/import.h"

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

/// Each question to the dispatcher is a call of its own, so that a long import sees what others change.
Answer<CatalogueList> ImportPackage(MtfProgress* progress, const fs::path& package) {
    const TemporaryDirectory folder;
    const fs::path& content = folder.GetPath();
    UnpackPackage(package, content);
    const KnownMessages known = MessagesKnownBefore(package);  // before anything changes
    Answer<CatalogueList> answer = Dispatcher::Call()->ImportFile(progress, content.string(), true);
    if (answer.status != 0) return answer;

    ImportOwnTemplates(content / "custom templates");
    ImportMessageMarks(content / "unused templates.xml", answer.result, known);
    if (const fs::path variables = content / "Zolt-Default-Variables.xml"; exists(variables))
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
