#pragma once

#include <memory>
#include <string>
#include <string_view>

#include <boost/filesystem/path.hpp>
#include <libxml/xmlreader.h>

#include "runtime/xml_extent.h"

/// What a reader hands out.
enum class XmlNodes {
    Contents,  ///< no comments, and white space only where xml:space preserves it
    Everything,
};

/// Reads an XML document node by node. Never loads anything that the document refers to. CDATA arrives as
/// text. Entities that a file declares are expanded. A text that declares anything is refused, and so is a
/// document with more than a thousand attributes in a tag: libxml2 could be busy with them for hours.
///
/// Names and values are UTF-8; a text that does not exist is empty.
class XmlReader {
public:
    /// The text must outlive the reader.
    explicit XmlReader(std::string_view text, XmlNodes nodes = XmlNodes::Contents);
    explicit XmlReader(const std::string& text) : XmlReader(std::string_view(text)) {}
    explicit XmlReader(const char* text) : XmlReader(std::string_view(text)) {}
    explicit XmlReader(const boost::filesystem::path& file);
    XmlReader(const XmlReader&) = delete;
    XmlReader& operator=(const XmlReader&) = delete;
    virtual ~XmlReader() = default;

    bool IsOpen() const { return isOpen_; }  ///< false after a document that is no XML, or no file

    /// Moves to the next node; false at the end and after an error.
    bool Read();

    std::string_view NameView() const;       ///< with its prefix; valid until the next Read
    std::string_view LocalNameView() const;  ///< "#text" for text; valid until the next Read
    std::string_view ValueView() const;      ///< valid until the next Read
    std::string GetNamespaceUri() const;     ///< with URI escapes undone; throws when one is malformed
    std::string GetAttribute(const std::string& name) const;
    int GetAttributeCount() const { return xmlTextReaderAttributeCount(reader_.get()); }
    /// Of the current element, or of the closest one around it that has the attribute.
    std::string FindAttribute(const std::string& name) const;
    int GetLine() const;  ///< in the document, from 1
    /// 0 for the root element, and the same for an end tag as for its start tag.
    int GetDepth() const { return xmlTextReaderDepth(reader_.get()); }

    bool IsNil() const;  ///< xsi:nil="true", or "1"
    bool IsStartElement() const { return Type() == XML_READER_TYPE_ELEMENT; }
    bool IsStartElementNamed(std::string_view name) const {
        return IsStartElement() && LocalNameView() == name;
    }
    bool IsEndElement() const { return Type() == XML_READER_TYPE_END_ELEMENT; }
    bool IsEmptyElement() const { return xmlTextReaderIsEmptyElement(reader_.get()) == 1; }
    bool IsProcessingInstruction() const { return Type() == XML_READER_TYPE_PROCESSING_INSTRUCTION; }
    bool IsComment() const { return Type() == XML_READER_TYPE_COMMENT; }
    /// One that nobody knows, in a text with a document type.
    bool IsEntity() const { return Type() == XML_READER_TYPE_ENTITY_REFERENCE; }
    bool IsText() const;

protected:
    /// Called for everything that libxml2 reports, warnings too.
    virtual void OnError(const char* /*message*/) {}

private:
    void Open(std::string_view text, const char* file, int options, XmlDeclarations declarations);
    int Type() const { return xmlTextReaderNodeType(reader_.get()); }

    const std::string content_;  // of a file
    const XmlNodes nodes_ = XmlNodes::Contents;
    std::unique_ptr<xmlTextReader, decltype(&xmlFreeTextReader)> reader_{nullptr, &xmlFreeTextReader};
    bool isOpen_ = false;
};
