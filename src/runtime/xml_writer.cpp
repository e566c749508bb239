#include "runtime/xml_writer.h"

#include <exception>
#include <new>
#include <utility>

#include <libxml/xmlwriter.h>

#include "runtime/text_codec.h"

struct XmlWriter::State {
    State() : writer(xmlNewTextWriter(xmlOutputBufferCreateIO(&State::Append, nullptr, &document, nullptr))) {
        if (!writer) throw std::bad_alloc();
    }
    ~State() { xmlFreeTextWriter(writer); }

    static int Append(void* document, const char* text, int length) noexcept {
        try {
            static_cast<std::string*>(document)->append(text, static_cast<std::size_t>(length));
            return length;
        } catch (const std::exception&) {
            return -1;
        }
    }

    std::string document;
    const xmlTextWriterPtr writer;
};

namespace {

const xmlChar* XmlText(const std::string& text) {
    return reinterpret_cast<const xmlChar*>(text.c_str());
}

}  // namespace

std::string OnlyXmlCharacters(std::string_view text) {
    constexpr std::string_view kReplacement = "\uFFFD";
    std::string result;
    for (const char c : ValidUtf8(text)) {
        const bool control = static_cast<unsigned char>(c) < ' ';
        if (control && c != '\t' && c != '\n' && c != '\r') {
            result += kReplacement;
        } else {
            result += c;
            if (result.ends_with("\uFFFE") || result.ends_with("\uFFFF")) result.back() = kReplacement.back();
        }
    }
    return result;
}

XmlWriter::XmlWriter() : state_(std::make_unique<State>()) {
    xmlTextWriterStartDocument(state_->writer, nullptr, nullptr, nullptr);
}

XmlWriter::~XmlWriter() = default;

void XmlWriter::StartElement(const std::string& name) {
    xmlTextWriterStartElement(state_->writer, XmlText(name));
    if (name == "FreeText") WriteAttribute("xml:space", "preserve");
}

void XmlWriter::WriteAttribute(const std::string& name, const std::string& value) {
    const bool isNamespace = name.find("xmlns") != std::string::npos;
    const std::string text = OnlyXmlCharacters(value);
    xmlTextWriterWriteAttribute(state_->writer, XmlText(name), XmlText(isNamespace ? UriEscape(text) : text));
}

void XmlWriter::WriteString(const std::string& text) {
    xmlTextWriterWriteString(state_->writer, XmlText(OnlyXmlCharacters(text)));
}

void XmlWriter::EndElement() {
    xmlTextWriterEndElement(state_->writer);
}

std::string XmlWriter::Finish() {
    const bool written =
        xmlTextWriterEndDocument(state_->writer) >= 0 && xmlTextWriterFlush(state_->writer) >= 0;
    if (!written) throw std::bad_alloc();  // nothing else can fail
    return std::move(state_->document);
}
