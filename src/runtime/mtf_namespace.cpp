#include "runtime/mtf_namespace.h"

#include <vector>

#include <boost/algorithm/string/classification.hpp>
#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/split.hpp>

#include <dunex/identifiers.h>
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
    static const auto& pattern = *new boost::regex(R"([Bb]\.[0-9]\.[0-9]{2}\.[0-9]{2})");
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

std::string JoinStringsExcept(std::vector<std::string> parts, std::size_t index,
                              const std::string& separator) {
    parts.erase(parts.begin() + static_cast<std::ptrdiff_t>(index));
    return boost::join(parts, separator);
}

}  // namespace

bool ParseMtfNamespace(const std::string& text, MtfNamespace& parts) {
    std::vector<std::string> split;
    boost::split(split, text, boost::is_any_of(":"));
    const Layout* const layout = FindLayout(split);
    if (!layout) return false;

    parts.base = JoinStringsExcept(split, layout->name, ":");
    parts.version = split[layout->version];
    parts.name = split[layout->name];
    parts.organization = split[layout->organization];
    parts.messageType = split[layout->messageType];
    parts.standard = split[layout->standard];
    return true;
}

bool NamespaceMatchesStandard(const std::string& text, const std::string& candidate, const std::string& name,
                              const std::string& organization, const std::string& version,
                              const std::string& standard) {
    if (candidate.find("urn:mtf:") != std::string::npos) return candidate == text;

    MtfNamespace parts;
    ParseMtfNamespace(text + ":" + name, parts);
    return parts.organization == organization && parts.version == version && parts.standard == standard;
}

namespace Dunex::Engine {

SchemaReference::SchemaReference(const std::string& xmlNamespace) : targetNamespace(xmlNamespace) {
    MtfNamespace parts;
    if (!ParseMtfNamespace(xmlNamespace, parts)) {
        throw ZOLT::Exception(Here(), "Unrecognized target namespace format: " + xmlNamespace);
    }
    baseNamespace = parts.base;
    organization = parts.organization;
    messageType = parts.messageType;
    standard = parts.standard;
    version = parts.version;
    messageName = parts.name;
}

}  // namespace Dunex::Engine
