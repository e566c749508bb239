#pragma once

#include <memory>
#include <string>
#include <string_view>

#include <boost/filesystem/path.hpp>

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
    virtual ~XmlReader();

    bool IsOpen() const;  ///< false after a document that is no XML, or no file

    /// Moves to the next node; false at the end and after an error.
    bool Read();

    std::string GetLocalName() const;        ///< "#text" for text
    std::string_view NameView() const;       ///< with its prefix; valid until the next Read
    std::string_view LocalNameView() const;  ///< valid until the next Read
    std::string_view ValueView() const;      ///< valid until the next Read
    std::string GetNamespaceUri() const;     ///< with URI escapes undone; throws when one is malformed
    std::string GetAttribute(const std::string& name) const;
    std::string GetAttributeNs(const std::string& localName, const std::string& namespaceUri) const;
    bool HasAttribute(const std::string& name) const;  ///< false for an empty value
    int GetAttributeCount() const;
    /// Of the current element, or of the closest one around it that has the attribute.
    std::string FindAttribute(const std::string& name) const;
    int GetLine() const;   ///< in the document, from 1
    int GetDepth() const;  ///< 0 for the root element, and the same for an end tag as for its start tag

    bool IsNil() const;  ///< xsi:nil="true"; "1" does not count
    bool IsStartElement() const;
    bool IsStartElementNamed(std::string_view name) const;
    bool IsEndElement() const;
    bool IsEndElementNamed(std::string_view name) const;
    bool IsEmptyElement() const;
    bool IsProcessingInstruction() const;
    bool IsComment() const;
    bool IsEntity() const;  ///< one that nobody knows, in a text with a document type
    bool IsText() const;

protected:
    /// Called for everything that libxml2 reports, warnings too.
    virtual void OnError(const char* message);

private:
    struct State;
    const std::string content_;  // of a file
    std::unique_ptr<State> state_;
};
