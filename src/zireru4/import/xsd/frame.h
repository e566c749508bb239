#pragma once

#include <memory>
#include <string>
#include <string_view>

#include <boost/format.hpp>

#include "runtime/xml_reader.h"
#include "zireru4/import/xsd/nodes.h"
#include "zireru4/import/xsd/placed_errors.h"

namespace XSD {

// The reading functions, and what they share. Each begins on the start tag of its element, and ends on the
// end tag or, for an element in empty form, where it began.

/// Where the inside of a type comes from, and where its faults go.
struct Source {
    XmlReader& reader;
    PlacedErrors& errors;
    const std::string& typeName;  ///< for reports
};

/// Reads the current element with all that it holds.
void PassOver(XmlReader& reader);

/// Calls handle(localName) for the nodes inside the current element: start tags, end tags, and the inside of
/// whatever handle leaves unread. So an unknown element is met twice, and what it holds counts as if it stood
/// in the current element. Words for people do not count: documentation is passed over, with examples in it.
template <class Handler> void ForEachNode(XmlReader& reader, Handler&& handle) {
    if (reader.IsEmptyElement()) return;
    const int depth = reader.GetDepth();
    while (reader.Read() && reader.GetDepth() > depth) {
        if (reader.IsStartElementNamed("documentation")) {
            PassOver(reader);
        } else if (!reader.IsText()) {
            handle(reader.LocalNameView());
        }
    }
}

/// Reports something that a schema should not have; reading goes on. Every "%s" of the text stands for an
/// argument.
template <class... Arguments>
void Report(PlacedErrors& errors, const char* text, const Arguments&... arguments) {
    errors.ReportError(Here(), (boost::format(text) % ... % arguments).str());
}

inline Place PlaceOf(const XmlReader& reader) {
    return {reader.GetLine(), reader.FindAttribute("name")};
}

std::shared_ptr<Import> ReadImport(const XmlReader& reader);
/// The definition of a group of elements, or a reference to one. Reports it.
void PassOverGroup(XmlReader& reader, PlacedErrors& errors);
/// Answers `otherwise` for an annotation without appinfo, which only people read.
std::shared_ptr<Annotation> ReadAnnotation(XmlReader& reader,
                                           const std::shared_ptr<Annotation>& otherwise = nullptr);

/// A named simple type: String, Integer or Decimal. Null when it restricts anything else. Prefixes count:
/// only "xsd:string", "xsd:integer" and "xsd:decimal" are known.
std::shared_ptr<Node> ReadSimpleType(XmlReader& reader, PlacedErrors& errors);

/// The node of its content, so null for a type without content. `name` is for one that has none of its own.
std::shared_ptr<ComplexType> ReadComplexType(XmlReader& reader, PlacedErrors& errors,
                                             const std::string& name);

/// The type that a global element defines. It has the name of the element, unless it has one of its own.
std::shared_ptr<ComplexType> ReadGlobalElement(XmlReader& reader, PlacedErrors& errors);

/// An attribute that holds a URI, with its escapes undone. Fatal for a malformed one.
std::string ReadUri(const XmlReader& reader, const std::string& attribute, PlacedErrors& errors);

}  // namespace XSD
