#include "zireru4/import/help/generate.h"

#include <ranges>

#include <boost/filesystem/operations.hpp>
#include <boost/format.hpp>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"
#include "zireru4/import/help/pages.h"
#include "zireru4/store/kept_schemas.h"

// A stylesheet reads its schema and the neighbours of that, so copies of all of them lie side by side in a
// folder of their own while the pages are made. Several processes may do so at the same time.

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

/// Schemas are restored in this order; pages are made in the opposite one.
constexpr const char* kKinds[] = {"messages", "sets", "composites", "fields"};

/// The way up from a page to the folder from which stylesheets take pictures and the like, as XPath literals.
constexpr char kWebRootOfFiles[] = "'../../../../../'", kWebRootOfMap[] = "'../../../../../../../../'";

/// Schemas and stylesheets that lie in the message folder go before those that were kept or installed.
void CopyOwnFiles(const fs::path& messageFolder, const fs::path& work) {
    for (const std::string& name : ListFolder(messageFolder)) {
        const std::string extension = fs::path(name).extension().string();
        const bool isRead = extension == ".xsd" || extension == ".xsl" || extension == ".xml";
        if (isRead && is_regular_file(messageFolder / name)) CopyNew(messageFolder / name, work / name);
    }
}

void RestoreSchemas(const fs::path& messageFolder, const fs::path& work) {
    for (const std::string kind : kKinds) {
        const std::string name = kind + ".xsd";
        if (!exists(work / name)) UnpackSchema(messageFolder, name, work / name);
    }
}

/// The stylesheet for one kind of schema, such as "sets": "sets.en-GB.xsl", "sets.en.xsl" or "sets.xsl".
std::string StylesheetName(const fs::path& stylesheetFolder, const std::string& language,
                           const std::string& kind) {
    for (const std::string& variant : {language, language.substr(0, language.find('-'))}) {
        const std::string name = kind + "." + variant + ".xsl";
        boost::system::error_code error;
        if (exists(stylesheetFolder / name, error)) return name;
    }
    return kind + ".xsl";
}

void CopyStylesheets(const fs::path& source, const fs::path& work, const std::string& language) try {
    for (const std::string kind : kKinds) {
        const std::string name = StylesheetName(source, language, kind);
        if (!exists(work / name)) CopyNew(source / name, work / name);
    }
} catch (const ZOLT::Exception&) {
    ReportAndThrow(Here(),
                   str(boost::format("Help generation failed: Failed to copy files from '%1%' to '%2%'") %
                       source % work.parent_path()));
}

/// For a stylesheet that does not mark its pages as it should. A standard may lack composites, and their
/// pages.
void ReportMissingPages(const fs::path& schema, const fs::path& stylesheet) {
    const std::string name = schema.filename().string();
    if (name == "composites.xsd" && ReadFileContents(schema).find("complexType") == std::string::npos) return;
    ReportError(Here(), "The stylesheet makes no pages of " + name + ": " + stylesheet.string());
}

/// Only finished pages reach the message folder.
void MovePages(const fs::path& pages, const fs::path& messageFolder) {
    for (const std::string& name : ListFolder(pages)) {
        boost::system::error_code error;
        fs::rename(pages / name, messageFolder / name, error);
        if (error) ReportError(Here(), "Can't write to file: " + (messageFolder / name).string());
    }
}

}  // namespace

void MakeHelpPages(const fs::path& messageFolder, const fs::path& stylesheetFolder,
                   const Dunex::Engine::HelpPages& pages, const std::string& language) {
    if (!is_directory(messageFolder)) {
        ReportAndThrow(Here(),
                       "Help generation failed: No standard lies in '" + messageFolder.string() + "'");
    }
    const WorkFolder work(messageFolder);
    const fs::path finished = work.path / "pages";
    fs::create_directories(finished);
    CopyOwnFiles(messageFolder, work.path);
    RestoreSchemas(messageFolder, work.path);
    CopyStylesheets(stylesheetFolder, work.path, language);

    for (const std::string kind : kKinds | std::views::reverse) {
        const std::string name = StylesheetName(stylesheetFolder, language, kind);
        const fs::path schema = work.path / (kind + ".xsd");
        const auto text = MakeHelpText(work.path / name, schema, pages ? kWebRootOfMap : kWebRootOfFiles);
        if (!text) ReportAndThrow(Here(), "Unable to generate help files from " + kind + ".xsd.");
        if (!HasHelpPages(*text)) {
            const bool isOwn = exists(messageFolder / name);
            ReportMissingPages(schema, (isOwn ? messageFolder : stylesheetFolder) / name);
        }
        if (pages) {
            AddHelpPages(*text, *pages);
            continue;
        }
        // Only composites may be missing in a standard.
        if (text->empty() && kind != "composites") throw ZOLT::Exception(Here(), "No file found");
        WriteHelpPages(*text, finished, language);
        MovePages(finished, messageFolder);
    }
}

}  // namespace Zireru4
