#include "zireru4/import/help/generate.h"

#include <ranges>
#include <vector>

#include <boost/filesystem/operations.hpp>
#include <boost/format.hpp>

#include "runtime/files.h"
#include "runtime/gzip_file.h"
#include "zireru4/import/help/pages.h"

// A stylesheet reads its schema and the neighbours of that, so copies of all of them lie side by side in the
// message folder while the pages are made.

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

/// Schemas are restored in this order; pages are made in the opposite one.
const std::string kKinds[] = {"messages", "sets", "composites", "fields"};

/// Goes with all the files that it knows, the last one first.
class TemporaryFiles {
public:
    TemporaryFiles() = default;
    TemporaryFiles(const TemporaryFiles&) = delete;
    TemporaryFiles& operator=(const TemporaryFiles&) = delete;
    ~TemporaryFiles() {
        boost::system::error_code ignored;
        for (const fs::path& file : files_ | std::views::reverse) fs::remove(file, ignored);
    }

    const fs::path& Add(const fs::path& file) { return files_.emplace_back(file); }

private:
    std::vector<fs::path> files_;
};

/// A schema or stylesheet that lies in the folder already is used, and stays.
void RestoreSchemas(const fs::path& folder, TemporaryFiles& temporary) {
    for (const std::string& kind : kKinds) {
        const fs::path schema = folder / (kind + ".xsd");
        if (exists(schema)) continue;
        GunzipFile(folder / "backup" / (kind + ".xsd.gz"), temporary.Add(schema));
    }
}

void CopyStylesheets(const fs::path& source, const fs::path& target, const std::string& language,
                     ErrorHandler::IErrorHandler& errors, TemporaryFiles& temporary) {
    try {
        for (const std::string& kind : kKinds) {
            const std::string name = helpStylesheetName(source, language, kind);
            boost::system::error_code error;
            if (!exists(target / name, error)) CopyNew(source / name, temporary.Add(target / name));
        }
    } catch (const ZOLT::Exception&) {
        errors.Fatal(Here(),
                     str(boost::format("Help generation failed: Failed to copy files from '%1%' to '%2%'") %
                         source % target));
    }
}

bool MakePageFiles(const fs::path& stylesheet, const fs::path& schema, const std::string& language,
                   TemporaryFiles& temporary) {
    const fs::path& result = temporary.Add(fs::path(schema).replace_extension(".html"));
    if (!transformHelpFile(stylesheet, schema, result)) return false;
    // Only composites may be missing in a standard.
    if (schema.stem() != "composites" || exists(result)) splitHelpFile(result, "fileWithNames.txt", language);
    return true;
}

bool MakePages(const fs::path& stylesheet, const fs::path& schema,
               std::map<std::string, std::string>& pages) {
    std::string result;
    if (!transformHelpText(stylesheet, schema, result)) return false;
    splitHelpText(result, pages);
    return true;
}

}  // namespace

std::string helpStylesheetName(const fs::path& stylesheetFolder, const std::string& language,
                               const std::string& kind) {
    for (const std::string& variant : {language, language.substr(0, language.find('-'))}) {
        const std::string name = kind + "." + variant + ".xsl";
        boost::system::error_code error;
        if (exists(stylesheetFolder / name, error)) return name;
    }
    return kind + ".xsl";
}

void generateHelp(const fs::path& messageFolder, const fs::path& stylesheetFolder,
                  ErrorHandler::IErrorHandler& errors, const Dunex::Engine::HelpPages& pages,
                  const std::string& language) {
    TemporaryFiles temporary;
    temporary.Add(messageFolder / "fileWithNames.txt");
    RestoreSchemas(messageFolder, temporary);
    CopyStylesheets(stylesheetFolder, messageFolder, language, errors, temporary);
    for (const std::string& kind : kKinds | std::views::reverse) {
        const fs::path stylesheet = messageFolder / helpStylesheetName(stylesheetFolder, language, kind);
        const fs::path schema = messageFolder / (kind + ".xsd");
        const bool isMade = pages ? MakePages(stylesheet, schema, *pages)
                                  : MakePageFiles(stylesheet, schema, language, temporary);
        if (!isMade) errors.Fatal(Here(), "Unable to generate help files from " + kind + ".xsd.");
    }
}

}  // namespace Zireru4
