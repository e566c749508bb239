#pragma once

#include <exception>
#include <functional>

#include <boost/filesystem/path.hpp>

#include "runtime/error_handler.h"
#include "runtime/source_location.h"
#include "zireru4/import/xsd/nodes.h"

namespace XSD {

/// Adds to each report the place in the schema file that the import has come to: file, line, and the name of
/// the type or element.
class PlacedErrors final : public ErrorHandler::IErrorHandler {
public:
    PlacedErrors(ErrorHandler::IErrorHandler& errors, const boost::filesystem::path& file,
                 std::function<Place()> currentPlace)
        : errors_(errors), file_(file), currentPlace_(std::move(currentPlace)) {}

    void Error(const SourceLocation& place, const std::string& message) override;
    [[noreturn]] void Fatal(const SourceLocation& place, const std::string& message) override;

    /// Reports whatever `work` throws, and lets it go on its way.
    template <class Work> auto Watch(Work&& work) try { return work(); } catch (const std::exception& fault) {
        if (!isReported_) Error(Here(), fault.what());
        throw;
    }

private:
    std::string WithPlace(const std::string& message) const;

    ErrorHandler::IErrorHandler& errors_;
    const boost::filesystem::path file_;
    const std::function<Place()> currentPlace_;
    bool isReported_ = false;
};

}  // namespace XSD
