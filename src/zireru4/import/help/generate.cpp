#include "zireru4/import/help/generate.h"

#include <ranges>

#include <boost/filesystem/operations.hpp>
#include <boost/format.hpp>

#include "runtime/files.h"
#include "runtime/gzip_file.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"
#include "zireru4/import/help/pages.h"

// A stylesheet reads its schema and the neighbours of that, so copies of all of them lie side by side in a
// folder of their own while the pages are made. Several processes may do so at the same time.

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

/// Schemas are restored in this order; pages are made in the opposite one.
constexpr const char* kKinds[] = {"messages", "sets", "composites", "fields"};

/// Lies in the message folder, where the next start finds what a killed process has left.
class WorkFolder {
public:
    explicit WorkFolder(const fs::path& messageFolder)
        : path(messageFolder / fs::unique_path("%%%%%%%%%%%%.tmp")) {
        fs::create_directory(path);
        fs::create_directory(pages);
    }
    WorkFolder(const WorkFolder&) = delete;
    WorkFolder& operator=(const WorkFolder&) = delete;
    ~WorkFolder() {
        boost::system::error_code ignored;
        fs::remove_all(path, ignored);
    }

    const fs::path path;
    const fs::path pages = path / "pages";
};

/// Schemas and stylesheets that lie in the message folder go before those that were kept or installed.
void CopyOwnFiles(const fs::path& messageFolder, const fs::path& work) {
    for (const std::string& name : ListFolder(messageFolder)) {
        const std::string extension = fs::path(name).extension().string();
        const bool isRead = extension == ".xsd" || extension == ".xsl" || extension == ".xml";
        if (isRead && is_regular_file(messageFolder / name)) CopyNew(messageFolder / name, work / name);
    }
}

void RestoreSchemas(const fs::path& backup, const fs::path& work) {
    for (const std::string kind : kKinds) {
        const fs::path schema = work / (kind + ".xsd");
        if (!exists(schema)) GunzipFile(backup / (kind + ".xsd.gz"), schema);
    }
}

void CopyStylesheets(const fs::path& source, const fs::path& work, const std::string& language) {
    for (const std::string kind : kKinds) {
        const std::string name = HelpStylesheetName(source, language, kind);
        if (!exists(work / name)) CopyNew(source / name, work / name);
    }
}

/// Only finished pages reach the message folder.
bool MakePageFiles(const fs::path& stylesheet, const fs::path& schema, const std::string& language,
                   const fs::path& work, const fs::path& messageFolder) {
    const fs::path result = work / schema.stem().concat(".html");
    const char* const list = "fileWithNames.txt";
    if (!TransformHelpFile(stylesheet, schema, result)) return false;
    // Only composites may be missing in a standard.
    if (schema.stem() != "composites" || exists(result)) SplitHelpFile(result, list, language);

    for (const fs::path& intermediate : {result, work / list}) fs::remove(intermediate);
    for (const std::string& name : ListFolder(work)) {
        boost::system::error_code error;
        fs::rename(work / name, messageFolder / name, error);
        if (error) ReportError(Here(), "Can't write to file: " + (messageFolder / name).string());
    }
    return true;
}

bool MakePages(const fs::path& stylesheet, const fs::path& schema,
               std::map<std::string, std::string>& pages) {
    std::string result;
    if (!TransformHelpText(stylesheet, schema, result)) return false;
    SplitHelpText(result, pages);
    return true;
}

}  // namespace

std::string HelpStylesheetName(const fs::path& stylesheetFolder, const std::string& language,
                               const std::string& kind) {
    for (const std::string& variant : {language, language.substr(0, language.find('-'))}) {
        const std::string name = kind + "." + variant + ".xsl";
        boost::system::error_code error;
        if (exists(stylesheetFolder / name, error)) return name;
    }
    return kind + ".xsl";
}

void MakeHelpPages(const fs::path& messageFolder, const fs::path& stylesheetFolder,
                   const Dunex::Engine::HelpPages& pages, const std::string& language) {
    if (!is_directory(messageFolder)) {
        ReportAndThrow(Here(),
                       "Help generation failed: No standard lies in '" + messageFolder.string() + "'");
    }
    const WorkFolder work(messageFolder);
    CopyOwnFiles(messageFolder, work.path);
    RestoreSchemas(messageFolder / "backup", work.path);
    try {
        CopyStylesheets(stylesheetFolder, work.path, language);
    } catch (const ZOLT::Exception&) {
        ReportAndThrow(Here(),
                       str(boost::format("Help generation failed: Failed to copy files from '%1%' to '%2%'") %
                           stylesheetFolder % messageFolder));
    }
    for (const std::string kind : kKinds | std::views::reverse) {
        const fs::path stylesheet = work.path / HelpStylesheetName(stylesheetFolder, language, kind);
        const fs::path schema = work.path / (kind + ".xsd");
        const bool isMade = pages ? MakePages(stylesheet, schema, *pages)
                                  : MakePageFiles(stylesheet, schema, language, work.pages, messageFolder);
        if (!isMade) ReportAndThrow(Here(), "Unable to generate help files from " + kind + ".xsd.");
    }
}

}  // namespace Zireru4
