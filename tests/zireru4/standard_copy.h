#pragma once

#include <stdexcept>
#include <string>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/temporary_directory.h"

/// A copy of the sample standard that a test changes before it imports it:
///
///     StandardCopy next;
///     next.Replace("messages.xsd", "RARUVUZO:1.0:", "RARUVUZO:2.0:");
class StandardCopy {
public:
    StandardCopy() {
        const boost::filesystem::path sample = DUNEX_SOURCE_DIR "/examples/standard";
        create_directories(Schemas());
        for (const std::string file : {"schema/fields.xsd", "schema/composites.xsd", "schema/sets.xsd",
                                       "schema/messages.xsd", "Zolt-Default-Variables.xml"}) {
            CopyNew(sample / file, folder_.GetPath() / file);
        }
    }

    boost::filesystem::path Schemas() const { return folder_.GetPath() / "schema"; }
    /// What a host hands to the engine.
    std::string File() const { return (Schemas() / "messages.xsd").string(); }

    /// Names the messages differently, and the namespace after the first one.
    void RenameMessages(const std::string& first, const std::string& second, const std::string& third) {
        Replace("messages.xsd", "HUT REPORT", first);
        Replace("messages.xsd", ":HUT_REPORT", ":" + first);
        Replace("messages.xsd", "BED REQUEST", second);
        Replace("messages.xsd", "SUPPLY ORDER", third);
    }

    /// At every place; throws when there is none.
    void Replace(const std::string& file, const std::string& old, const std::string& replacement) {
        std::string text = ReadFileContents(Schemas() / file);
        std::size_t place = text.find(old);
        if (place == std::string::npos) throw std::invalid_argument(file + " has no " + old);
        for (; place != std::string::npos; place = text.find(old, place + replacement.size())) {
            text.replace(place, old.size(), replacement);
        }
        WriteWholeFile(Schemas() / file, text);
    }

private:
    const TemporaryDirectory folder_;
};
