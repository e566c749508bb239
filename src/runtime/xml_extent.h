#pragma once

#include <cstddef>
#include <functional>
#include <string_view>

// Looks at the tags of an XML document without reading it. That is quick whatever the document is, and
// libxml2 is not: it compares each attribute of a tag with all others, complains about each "--" in a
// comment, looks again and again for the end of an open "&", and a few hundred bytes of declarations can keep
// it busy for ever.

/// Of the document at the beginning of a text, in bytes.
struct XmlExtent {
    std::size_t root = 0;  ///< behind its root element; 0 when that does not end
    /// How far libxml2 may read: the whole text, or up to the first character of what it cannot
    /// read, or only slowly.
    std::size_t readable = 0;
};

/// Documents from a site's own files may declare entities and the like.
enum class XmlDeclarations { Refused, Admitted };

XmlExtent MeasureXml(std::string_view text, XmlDeclarations declarations = XmlDeclarations::Refused);

// Is this text XML? Hosts see the answers, and each has its reason.

/// For standards, whose sets never begin with '<': false only for a text that a reader would give up at the
/// first character.
bool MayBeXml(std::string_view text);

/// For legacy catalogues, whose documents begin with a declaration: true for "<?xm", in any encoding that a
/// document can have before it says which one. That of UTF-16 may stand behind its byte-order mark.
bool BeginsAsXml(std::string_view text);

/// For the dispatcher, which looks only behind this declaration for the namespace of a standard.
constexpr bool DeclaresXml(std::string_view text) {
    return text.starts_with(R"(<?xml version="1.0")");
}

/// The first XML document in a longer text that is the wanted one; empty when there is none.
std::string_view FindXmlDocument(std::string_view text,
                                 const std::function<bool(std::string_view document)>& isWanted);
