#include "zireru4/import/xsd/placed_errors.h"

#include <exception>
#include <string_view>
#include <utility>

namespace XSD {
namespace {

constexpr std::size_t kListedPlaces = 20;

std::string WordsOf(std::string_view text) {
    std::string words;
    bool isName = false;
    for (const char character : text.substr(0, text.find(": "))) {
        if (character == '\'') isName = !isName;
        if (!isName) words += character;
    }
    return words;
}

}  // namespace

void PlacedErrors::ReportError(const SourceLocation& place, const std::string& text) {
    Fault& fault = faults_[WordsOf(text)];
    fault.last = WithPlace(text);
    if (++fault.count <= kListedPlaces) ::ReportError(place, fault.last);
}

void PlacedErrors::ReportAndThrow(const SourceLocation& place, const std::string& text) {
    ReportFurtherPlaces();
    isReported_ = true;
    ::ReportAndThrow(place, WithPlace(text));
}

void PlacedErrors::Watch(const std::function<void()>& work) try {
    work();
    ReportFurtherPlaces();
} catch (const std::exception& fault) {
    if (!isReported_) {
        ReportFurtherPlaces();
        ::ReportError(Here(), WithPlace(fault.what()));
    }
    throw;
}

std::string PlacedErrors::WithPlace(const std::string& text) const {
    const Place place = currentPlace_();
    std::string placed = text + " (" + file_.string();
    if (place.line > 0) placed += ", line " + std::to_string(place.line);
    if (!place.name.empty()) placed += ", '" + place.name + "'";
    return placed + ")";
}

void PlacedErrors::ReportFurtherPlaces() {
    for (const auto& [words, fault] : std::exchange(faults_, {})) {
        if (fault.count <= kListedPlaces) continue;
        ::ReportError(Here(),
                      "Further places with the same fault: " + std::to_string(fault.count - kListedPlaces) +
                          ", the last one: " + fault.last);
    }
}

}  // namespace XSD
