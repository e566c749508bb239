#include "runtime/xml_reader.h"

#include <limits>
#include <stdexcept>

#include "runtime/ascii.h"
#include "runtime/files.h"
#include "runtime/source_location.h"
#include "runtime/text_codec.h"
#include "runtime/xml_guard.h"

namespace {

// libxml2 delivers valid UTF-8 whatever the encoding of the document, so that its texts are only copied.

std::string_view View(const xmlChar* text) {
    return text ? std::string_view(reinterpret_cast<const char*>(text)) : std::string_view();
}

const xmlChar* XmlText(const char* text) {
    return reinterpret_cast<const xmlChar*>(text);
}

std::string TakeText(xmlChar* text) {
    const std::unique_ptr<xmlChar, decltype(xmlFree)> owner(text, xmlFree);
    return std::string(View(text));
}

/// Empty for what is no file.
std::string ContentOf(const boost::filesystem::path& file) try {
    return ReadFileContents(file);
} catch (const ZOLT::Exception&) {
    return {};
}

bool IsBlank(const xmlNode& text) {
    return View(text.content).find_first_not_of(" \t\n") == std::string_view::npos;
}

/// Comments, and white space unless xml:space preserves it: only elements know that setting.
bool IsPassedOver(xmlTextReaderPtr reader) {
    const xmlNode* const node = xmlTextReaderCurrentNode(reader);
    if (node->type == XML_COMMENT_NODE) return true;
    return node->type == XML_TEXT_NODE && IsBlank(*node) && xmlNodeGetSpacePreserve(node->parent) != 1;
}

}  // namespace

XmlReader::XmlReader(std::string_view text, XmlNodes nodes) : nodes_(nodes) {
    Open(text, nullptr, XML_PARSE_NOCDATA, XmlDeclarations::Refused);
}

XmlReader::XmlReader(const boost::filesystem::path& file) : content_(ContentOf(file)) {
    Open(content_, file.c_str(), XML_PARSE_NOENT | XML_PARSE_NOBLANKS | XML_PARSE_NOCDATA,
         XmlDeclarations::Admitted);
}

/// Hands libxml2 nothing with which it could be busy for long: the text seems to end there.
void XmlReader::Open(std::string_view text, const char* file, int options, XmlDeclarations declarations) {
    text = text.substr(0, MeasureXml(text, declarations).readable);
    if (text.empty() || text.size() > std::numeric_limits<int>::max()) return;
    const XmlSilence quiet;
    reader_.reset(xmlReaderForMemory(text.data(), static_cast<int>(text.size()), file, nullptr, options));
    isOpen_ = reader_ != nullptr;
    const auto report = [](void* self, const char* message, xmlParserSeverities, xmlTextReaderLocatorPtr) {
        static_cast<XmlReader*>(self)->OnError(message ? message : "");  // without memory there is no text
    };
    if (isOpen_) xmlTextReaderSetErrorHandler(reader_.get(), report, this);
}

bool XmlReader::Read() {
    if (!isOpen_) return false;

    const XmlGuard guard;
    const XmlSilence quiet;
    int result;
    do {
        result = xmlTextReaderRead(reader_.get());
    } while (result == 1 && nodes_ == XmlNodes::Contents && IsPassedOver(reader_.get()));
    if (result < 0) isOpen_ = false;
    return result == 1;
}

std::string_view XmlReader::NameView() const {
    return View(xmlTextReaderConstName(reader_.get()));
}

std::string_view XmlReader::LocalNameView() const {
    return View(xmlTextReaderConstLocalName(reader_.get()));
}

std::string_view XmlReader::ValueView() const {
    return View(xmlTextReaderConstValue(reader_.get()));
}

std::string XmlReader::GetNamespaceUri() const try {
    return ValidUtf8(UriUnescape(View(xmlTextReaderConstNamespaceUri(reader_.get()))));
} catch (const std::runtime_error& malformed) {
    throw ZOLT::Exception(Here(), malformed.what());
}

std::string XmlReader::GetAttribute(const std::string& name) const {
    return TakeText(xmlTextReaderGetAttribute(reader_.get(), XmlText(name.c_str())));
}

std::string XmlReader::FindAttribute(const std::string& name) const {
    const xmlNode* node = isOpen_ ? xmlTextReaderCurrentNode(reader_.get()) : nullptr;
    for (; node && node->type != XML_DOCUMENT_NODE; node = node->parent) {
        if (node->type != XML_ELEMENT_NODE) continue;
        std::string value = TakeText(xmlGetNoNsProp(const_cast<xmlNode*>(node), XmlText(name.c_str())));
        if (!value.empty()) return value;
    }
    return "";
}

int XmlReader::GetLine() const {
    const xmlNode* const node = isOpen_ ? xmlTextReaderCurrentNode(reader_.get()) : nullptr;
    return node ? static_cast<int>(xmlGetLineNo(node)) : xmlTextReaderGetParserLineNumber(reader_.get());
}

bool XmlReader::IsNil() const {
    constexpr char kInstance[] = "http://www.w3.org/2001/XMLSchema-instance";
    const std::string attribute =
        TakeText(xmlTextReaderGetAttributeNs(reader_.get(), XmlText("nil"), XmlText(kInstance)));
    const std::string_view nil = Ascii::Trim(attribute);
    return nil == "true" || nil == "1";
}

bool XmlReader::IsText() const {
    const xmlNode* const node = xmlTextReaderCurrentNode(reader_.get());
    return node && node->type == XML_TEXT_NODE;
}
