#include "runtime/xml_writer.h"

#include <utility>

#include <unicode/utf8.h>

#include "runtime/text_codec.h"

namespace {

/// The form of a character that is not written as it is, or nothing.
std::string_view EscapeOf(UChar32 character) {
    switch (character) {
    case '&':
        return "&amp;";
    case '<':
        return "&lt;";
    case '>':
        return "&gt;";
    case '"':
        return "&quot;";
    case '\n':
        return "&#10;";
    case '\r':
        return "&#13;";  // readers make a line feed of a bare one
    case '\t':
        return "&#9;";
    default:
        return character < ' ' || character == 0xFFFE || character == 0xFFFF ? "\uFFFD" : "";
    }
}

}  // namespace

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wconversion"  // U8_NEXT narrows

void AppendXmlText(std::string& document, std::string_view text, std::string_view alsoEscaped) {
    constexpr std::string_view kOptional = ">\"\n\t";
    std::size_t copied = 0;
    for (std::size_t position = 0; position < text.size();) {
        const std::size_t start = position;
        UChar32 character;
        U8_NEXT(text.data(), position, text.size(), character);
        if (character > '>' && character < 0x80) continue;  // most of them
        const std::string_view escape = EscapeOf(character);
        if (escape.empty()) continue;
        const char c = text[start];
        const bool mayStay =
            kOptional.find(c) != kOptional.npos && !text.substr(0, position).ends_with("]]>");
        if (mayStay && alsoEscaped.find(c) == alsoEscaped.npos) continue;
        document.append(text, copied, start - copied).append(escape);
        copied = position;
    }
    document.append(text, copied);
}

#pragma GCC diagnostic pop

void XmlWriter::StartElement(std::string_view name) {
    EndStartTag();
    document_ += '<';
    open_.push_back({document_.size(), name.size()});
    document_ += name;
    isInStartTag_ = true;
    if (name == "FreeText") WriteAttribute("xml:space", "preserve");
}

void XmlWriter::WriteAttribute(std::string_view name, std::string_view value) {
    document_.append(" ").append(name).append("=\"");
    const bool isNamespace = name.find("xmlns") != name.npos;
    AppendXmlText(document_, isNamespace ? UriEscape(value) : value, ">\"\n\t");
    document_ += '"';
}

void XmlWriter::WriteString(std::string_view text) {
    EndStartTag();
    AppendXmlText(document_, text, ">\"");
}

void XmlWriter::EndElement() {
    const Name name = open_.back();
    open_.pop_back();
    if (std::exchange(isInStartTag_, false)) {
        document_ += "/>";
    } else {
        document_ += "</";
        document_.append(document_, name.position, name.length).append(">");
    }
}

void XmlWriter::EndStartTag() {
    if (std::exchange(isInStartTag_, false)) document_ += '>';
}

std::string XmlWriter::Finish() {
    while (!open_.empty()) EndElement();
    document_ += '\n';
    return std::move(document_);
}
