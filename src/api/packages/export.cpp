#include "api/packages/export.h"

#include <boost/filesystem/operations.hpp>

#include "api/dispatch/dispatcher.h"
#include "api/packages/message_marks.h"
#include "api/packages/own_templates.h"
#include "api/packages/package_file.h"
#include "runtime/default_variables.h"
#include "runtime/report.h"
#include "runtime/temporary_directory.h"

namespace Dunex::Engine {

std::vector<std::string> ExportPackage(const boost::filesystem::path& package,
                                       const std::vector<std::string>& messages, MtfProgress* progress,
                                       bool& proceed) {
    const TemporaryDirectory temporary;
    const boost::filesystem::path content = temporary.GetPath() / "content";  // made by who has something
    std::vector<std::string> catalogues;
    const std::vector<std::string> missing =
        Dispatcher::Call()->ExportToFolder(content, messages, catalogues, progress, proceed);
    if (!proceed) return missing;
    if (!exists(content)) {
        ReportError(Here(),
                    "Folder (" + content.string() +
                        ") with exported templates not found. Either no templates for export were found, or "
                        "a missionfile to export was missing its backup");
        proceed = messages.empty();
        return missing;
    }
    if (progress && !(proceed = progress->Report(4, ""))) return missing;

    ExportOwnTemplates(content, messages);
    ExportMessageMarks(content / "unused templates.xml", messages, catalogues);
    ExportDefaultVariables(content / "Zolt-Default-Variables.xml");
    proceed = WritePackage(content, package) && (!progress || progress->Report(6, ""));
    return missing;
}

}  // namespace Dunex::Engine
