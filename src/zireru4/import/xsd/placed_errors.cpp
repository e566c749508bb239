#include "zireru4/import/xsd/placed_errors.h"

namespace XSD {

void PlacedErrors::ReportError(const SourceLocation& place, const std::string& text) const {
    ::ReportError(place, WithPlace(text));
}

void PlacedErrors::ReportAndThrow(const SourceLocation& place, const std::string& text) {
    isReported_ = true;
    ::ReportAndThrow(place, WithPlace(text));
}

std::string PlacedErrors::WithPlace(const std::string& text) const {
    const Place place = currentPlace_();
    std::string placed = text + " (" + file_.string();
    if (place.line > 0) placed += ", line " + std::to_string(place.line);
    if (!place.name.empty()) placed += ", '" + place.name + "'";
    return placed + ")";
}

}  // namespace XSD
