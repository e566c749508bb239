#include "zireru4/import/xsd/placed_errors.h"

#include <cstdlib>

namespace XSD {

void PlacedErrors::Error(const SourceLocation& place, const std::string& message) {
    errors_.Error(place, WithPlace(message));
}

void PlacedErrors::Fatal(const SourceLocation& place, const std::string& message) {
    isReported_ = true;
    errors_.Fatal(place, WithPlace(message));
    std::abort();  // never reached, but g++ does not know that of a virtual function
}

std::string PlacedErrors::WithPlace(const std::string& message) const {
    const Place place = currentPlace_();
    std::string text = message + " (" + file_.string();
    if (place.line > 0) text += ", line " + std::to_string(place.line);
    if (!place.name.empty()) text += ", '" + place.name + "'";
    return text + ")";
}

}  // namespace XSD
