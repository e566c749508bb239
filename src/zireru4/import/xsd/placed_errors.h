#pragma once

#include <exception>
#include <functional>
#include <string>

#include <boost/filesystem/path.hpp>

#include "runtime/report.h"
#include "zireru4/import/xsd/nodes.h"

namespace XSD {

/// Reports with the place in the schema file that the import has come to: file, line, and the name of the
/// type or element.
class PlacedErrors {
public:
    PlacedErrors(const boost::filesystem::path& file, std::function<Place()> currentPlace)
        : file_(file), currentPlace_(std::move(currentPlace)) {}

    void ReportError(const SourceLocation& place, const std::string& text) const;
    [[noreturn]] void ReportAndThrow(const SourceLocation& place, const std::string& text);

    /// Reports whatever `work` throws, and lets it go on its way.
    template <class Work> auto Watch(Work&& work) try { return work(); } catch (const std::exception& fault) {
        if (!isReported_) ReportError(Here(), fault.what());
        throw;
    }

private:
    std::string WithPlace(const std::string& text) const;

    const boost::filesystem::path file_;
    const std::function<Place()> currentPlace_;
    bool isReported_ = false;
};

}  // namespace XSD
