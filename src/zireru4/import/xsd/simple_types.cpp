#include <algorithm>
#include <cstdint>
#include <iterator>
#include <limits>
#include <string_view>

#include <boost/lexical_cast.hpp>

#include "zireru4/import/xsd/frame.h"

namespace XSD {
namespace {

/// An element of a restriction, and the member that takes its value.
template <class Type, class Value> struct Facet {
    std::string_view name;
    Value Type::*member;
};

constexpr Facet<String, std::int32_t> kLengths[] = {
    {"length", &String::length},
    {"minLength", &String::minLength},
    {"maxLength", &String::maxLength},
};
constexpr Facet<Integer, mpz_class> kIntegerBounds[] = {
    {"minInclusive", &Integer::minInclusive},
    {"maxInclusive", &Integer::maxInclusive},
};
constexpr Facet<Decimal, std::string> kDecimalBounds[] = {
    {"minInclusive", &Decimal::minInclusive},
    {"maxInclusive", &Decimal::maxInclusive},
};

void Assign(std::int32_t& length, const std::string& value) {
    length = boost::lexical_cast<std::int32_t>(value);
}

void Assign(mpz_class& bound, const std::string& value) {
    const std::string digits = value.substr(value.starts_with('+') ? 1 : 0);  // GMP knows no plus sign
    if (!value.empty()) bound = mpz_class(digits, 10);
}

void Assign(std::string& bound, const std::string& value) {
    bound = value;
}

/// What the engine's regular expressions understand in another way; empty when there is nothing.
std::string_view FindForeignSyntax(std::string_view pattern) {
    bool isInBrackets = false;
    for (std::size_t i = 0; i + 1 < pattern.size(); ++i) {
        const std::string_view pair = pattern.substr(i, 2);
        if (pair == "-[" && isInBrackets) return pair;  // all characters but these
        if (pair.front() == '\\') {
            if (std::string_view("pPiIcC").find(pair.back()) != pair.npos) return pair;
            ++i;
        } else if (pair.front() == '[' || pair.front() == ']') {
            isInBrackets = pair.front() == '[';
        }
    }
    return {};
}

void AddPattern(const Source& source, std::vector<std::string>& patterns) {
    const std::string& pattern = patterns.emplace_back(source.reader.GetAttribute("value"));
    const std::string_view foreign = FindForeignSyntax(pattern);
    if (foreign.empty()) return;
    Report(source.errors, "Patterns with '%s' do not mean what they do in XML Schema, in simpleType '%s': %s",
           foreign, source.typeName, pattern);
}

/// Reads one element of a restriction; `kind` names the restriction in reports.
template <class Type>
void ReadFacet(const Source& source, std::string_view name, Type& type, const auto& facets,
               const char* kind) {
    const auto* const facet =
        std::ranges::find_if(facets, [&](const auto& candidate) { return candidate.name == name; });
    if (facet != std::end(facets)) {
        Assign(type.*facet->member, source.reader.GetAttribute("value"));
    } else if (name == "pattern") {
        // It has an end tag when something stands inside.
        if (source.reader.IsStartElement()) AddPattern(source, type.patterns);
    } else if (name == "annotation") {
        type.AddAnnotation(ReadAnnotation(source.reader));
    } else {
        Report(source.errors, "Error parsing %s simpleType '%s', unsupported field in restriction '%s'", kind,
               source.typeName, name);
    }
}

std::shared_ptr<Enumeration> ReadEnumeration(XmlReader& reader) {
    auto enumeration = std::make_shared<Enumeration>();
    enumeration->name = reader.GetAttribute("value");
    ForEachNode(reader, [&](std::string_view name) {
        if (name == "annotation") enumeration->AddAnnotation(ReadAnnotation(reader));
    });
    return enumeration;
}

std::shared_ptr<String> ReadStringRestriction(const Source& source) {
    auto type = std::make_shared<String>();
    type->name = source.typeName;
    if (source.reader.IsEmptyElement()) {
        Report(source.errors, "Error parsing string simpleType '%s', xsd:restriction is empty.",
               source.typeName);
        type->minLength = 0;
        type->maxLength = std::numeric_limits<std::int32_t>::max();
    }
    ForEachNode(source.reader, [&](std::string_view name) {
        if (name == "enumeration") {
            type->children.push_back(ReadEnumeration(source.reader));
        } else {
            ReadFacet(source, name, *type, kLengths, "string");
        }
    });
    return type;
}

template <class Type>
std::shared_ptr<Type> ReadNumberRestriction(const Source& source, const auto& bounds, const char* kind) {
    auto type = std::make_shared<Type>();
    type->name = source.typeName;
    ForEachNode(source.reader, [&](std::string_view name) { ReadFacet(source, name, *type, bounds, kind); });
    return type;
}

/// Null, after a report, for a restriction that is not supported.
std::shared_ptr<Node> ReadRestriction(const Source& source) {
    if (source.reader.GetAttributeCount() == 0) {
        Report(source.errors,
               "Error parsing restriction-element of simpleType '%s', no attributes are defined",
               source.typeName);
        return nullptr;
    }
    const std::string base = source.reader.GetAttribute("base");
    if (base == "xsd:string") return ReadStringRestriction(source);
    if (base == "xsd:decimal") return ReadNumberRestriction<Decimal>(source, kDecimalBounds, "decimal");
    if (base == "xsd:integer") return ReadNumberRestriction<Integer>(source, kIntegerBounds, "integer");
    Report(source.errors, "Error parsing simpleType-element '%s'. '%s' restriction is not supported.",
           source.typeName, base);
    return nullptr;
}

}  // namespace

std::shared_ptr<Node> ReadSimpleType(XmlReader& reader, PlacedErrors& errors) {
    if (reader.GetAttributeCount() == 0)
        Report(errors, "Error parsing simpleType-element, no attributes are defined");
    const std::string typeName = reader.GetAttribute("name");

    std::shared_ptr<Node> type;
    std::shared_ptr<Annotation> annotation;
    ForEachNode(reader, [&](std::string_view name) {
        if (name == "restriction") {
            if (const auto restriction = ReadRestriction({reader, errors, typeName})) type = restriction;
        } else if (name == "annotation") {
            annotation = ReadAnnotation(reader, annotation);
        } else {
            Report(errors, "Error parsing simpleType-element '%s'. '%s' element is not supported.", typeName,
                   name);
        }
    });
    if (type) type->AddAnnotation(annotation);
    return type;
}

}  // namespace XSD
