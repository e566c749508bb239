#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <string>

#include <boost/filesystem/path.hpp>

#include "runtime/report.h"
#include "zireru4/import/xsd/nodes.h"

namespace XSD {

/// Reports with the place in the schema file that the import has come to: file, line, and the name of the
/// type or element. Schemas may have one fault in thousands of places: behind the first twenty, one line says
/// how many more there are. Texts with the same words are about the same fault: they differ in names, which
/// stand in single quotes, and in what follows a colon.
class PlacedErrors {
public:
    PlacedErrors(const boost::filesystem::path& file, std::function<Place()> currentPlace)
        : file_(file), currentPlace_(std::move(currentPlace)) {}

    void ReportError(const SourceLocation& place, const std::string& text);
    [[noreturn]] void ReportAndThrow(const SourceLocation& place, const std::string& text);

    /// Reports whatever `work` throws, and lets it go on its way.
    void Watch(const std::function<void()>& work);

private:
    struct Fault {
        std::size_t count = 0;
        std::string last;  ///< with its place
    };

    std::string WithPlace(const std::string& text) const;
    void ReportFurtherPlaces();

    const boost::filesystem::path file_;
    const std::function<Place()> currentPlace_;
    std::map<std::string, Fault, std::less<>> faults_;  ///< by their words
    bool isReported_ = false;
};

}  // namespace XSD
