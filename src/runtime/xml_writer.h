#pragma once

#include <memory>
#include <string>
#include <string_view>

/// A copy with U+FFFD in place of what XML cannot hold: bytes that are no UTF-8, most control characters,
/// U+FFFE and U+FFFF have no form there, not even an escaped one.
std::string OnlyXmlCharacters(std::string_view text);

/// Writes an XML document into memory. Texts are UTF-8; characters that XML cannot hold become U+FFFD.
class XmlWriter {
public:
    XmlWriter();
    XmlWriter(const XmlWriter&) = delete;
    XmlWriter& operator=(const XmlWriter&) = delete;
    ~XmlWriter();

    void StartElement(const std::string& name);  ///< "FreeText" gets xml:space="preserve" first
    void WriteAttribute(const std::string& name, const std::string& value);
    void WriteString(const std::string& text);
    void EndElement();

    /// Closes all open elements and answers the document.
    std::string Finish();

private:
    struct State;
    std::unique_ptr<State> state_;
};
