#pragma once

#include <string>
#include <string_view>
#include <utility>

#include <boost/filesystem/path.hpp>

#include "runtime/files.h"
#include "zireru4/import/imported_standard.h"

/// The standard of the examples and its messages.
class SampleStandard {
public:
    /// The sample messages: what each is, and the name of its ".txt" and ".xml".
    static constexpr std::pair<const char*, const char*> kMessages[] = {{"HUT REPORT", "hut-report"},
                                                                        {"HUT REPORT", "hut-report-closed"},
                                                                        {"BED REQUEST", "bed-request"},
                                                                        {"SUPPLY ORDER", "supply-order"}};

    SampleStandard() {
        standard_.Folder(kFolder / "schema");
        Root().targetNamespace = "urn:huts:mtf:RARUVUZO:1.0:HUT_REPORT";
    }

    Zireru4::Definition::Standard& Root() { return standard_.Root(); }
    const Zireru4::Definition::MessageFormat& Format(std::string_view name) {
        return *Root().FindMessageFormat(name, Zireru4::Definition::Report::Yes);
    }

    /// A file such as "hut-report.txt", without the line end behind its last line.
    static std::string Message(const std::string& file) {
        std::string text = ReadFileContents(kFolder / "messages" / file);
        if (text.ends_with('\n')) text.pop_back();
        return text;
    }

private:
    static inline const boost::filesystem::path kFolder =
        boost::filesystem::path(DUNEX_SOURCE_DIR) / "examples/standard";
    ImportedStandard standard_;
};
