#pragma once

#include <string>
#include <string_view>
#include <vector>

/// Appends a text to a document. '&', '<' and whatever else would not come back as it was are escaped, and so
/// are the characters of `alsoEscaped`, which may be any of `>"\n\t`: an attribute needs all but the first.
/// U+FFFD stands for what XML cannot hold: bytes that are no UTF-8, most control characters, U+FFFE and
/// U+FFFF have no form there, not even an escaped one.
void AppendXmlText(std::string& document, std::string_view text, std::string_view alsoEscaped = {});

/// Writes an XML document into memory.
class XmlWriter {
public:
    void StartElement(std::string_view name);  ///< "FreeText" gets xml:space="preserve" first
    void WriteAttribute(std::string_view name, std::string_view value);
    void WriteString(std::string_view text);
    void EndElement();

    /// Closes all open elements and answers the document.
    std::string Finish();

private:
    /// Where a name stands in the document.
    struct Name {
        std::size_t position, length;
    };

    void EndStartTag();

    std::string document_ = "<?xml version=\"1.0\"?>\n";
    std::vector<Name> open_;
    bool isInStartTag_ = false;
};
