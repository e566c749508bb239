#include "runtime/mtf_namespace.h"

#include <string>
#include <vector>

#include <boost/algorithm/string/classification.hpp>
#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/split.hpp>

#include <dunex/internal_exception.h>

#include "runtime/regex.h"
#include "runtime/source_location.h"

namespace {

/// Which part of a namespace says what.
struct Layout {
    std::size_t version, name, organization, messageType, standard;
};

constexpr Layout kMilitary{4, 5, 2, 1, 3};
constexpr Layout kMilitaryNameFirst{5, 4, 2, 1, 3};
constexpr Layout kSixParts{4, 5, 1, 2, 3};
constexpr Layout kSevenParts{5, 6, 2, 3, 4};
constexpr Layout kEightParts{5, 7, 2, 3, 4};

bool IsBaseline(const std::string& part) {
    static const auto& pattern = *new Regex(R"([Bb]\.[0-9]\.[0-9]{2}\.[0-9]{2})");
    return boost::regex_match(part, pattern);
}

const Layout* FindLayout(const std::vector<std::string>& parts) {
    switch (parts.size()) {
    case 6:
        if (parts[2] != "mil") return &kSixParts;
        return IsBaseline(parts[4]) ? &kMilitary : &kMilitaryNameFirst;
    case 7:
        return &kSevenParts;
    case 8:
        return &kEightParts;
    default:
        return nullptr;
    }
}

}  // namespace

using Dunex::Engine::SchemaReference;

std::optional<SchemaReference> ReadMtfNamespace(std::string_view text) {
    std::vector<std::string> parts;
    boost::split(parts, text, boost::is_any_of(":"));
    const Layout* const layout = FindLayout(parts);
    if (!layout) return std::nullopt;

    SchemaReference result;
    result.targetNamespace = text;
    result.version = parts[layout->version];
    result.messageName = parts[layout->name];
    result.organization = parts[layout->organization];
    result.messageType = parts[layout->messageType];
    result.standard = parts[layout->standard];
    parts.erase(parts.begin() + static_cast<std::ptrdiff_t>(layout->name));
    result.baseNamespace = boost::join(parts, ":");
    return result;
}

SchemaReference::SchemaReference(const std::string& xmlNamespace) {
    const std::optional<SchemaReference> known = ReadMtfNamespace(xmlNamespace);
    if (!known) throw ZOLT::Exception(Here(), "Unrecognized target namespace format: " + xmlNamespace);
    *this = *known;
}
