#pragma once

#include <cstddef>
#include <functional>
#include <string_view>

// Looks at the tags of an XML document without reading it. That is quick whatever the document is, and
// libxml2 is not: it compares each attribute of a tag with all others, and declarations of a few hundred
// bytes can keep it busy for ever.

/// Where the document at the beginning of a text ends.
struct XmlExtent {
    enum class Kind {
        Whole,    ///< behind its root element
        Open,     ///< the text ends first, or another document begins
        Refused,  ///< in front of a tag with too many attributes, or of declarations
    };
    Kind kind;
    std::size_t end;
};

/// Documents from a site's own files may declare entities and the like.
enum class XmlDeclarations { Refused, Admitted };

XmlExtent MeasureXml(std::string_view text, XmlDeclarations declarations = XmlDeclarations::Refused);

/// True for a text that begins with "<?xm", in any encoding that a document can have before it says which
/// one.
bool BeginsAsXml(std::string_view text);

/// The first XML document in a longer text that is the wanted one; empty when there is none.
std::string_view FindXmlDocument(std::string_view text,
                                 const std::function<bool(std::string_view document)>& isWanted);
