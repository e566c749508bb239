#include "runtime/xml_reader.h"

#include <limits>
#include <stdexcept>

#include <libxml/tree.h>
#include <libxml/xmlreader.h>

#include "runtime/files.h"
#include "runtime/source_location.h"
#include "runtime/text_codec.h"
#include "runtime/xml_extent.h"
#include "runtime/xml_guard.h"

struct XmlReader::State {
    /// Hands libxml2 nothing with which it could be busy for long: the text seems to end there.
    State(std::string_view text, const char* file, int options, XmlDeclarations declarations) {
        text = text.substr(0, MeasureXml(text, declarations).readable);
        if (text.empty() || text.size() > std::numeric_limits<int>::max()) return;
        const XmlSilence quiet;
        reader = xmlReaderForMemory(text.data(), static_cast<int>(text.size()), file, nullptr, options);
        open = reader != nullptr;
    }
    State(const State&) = delete;
    State& operator=(const State&) = delete;
    ~State() { xmlFreeTextReader(reader); }

    static void Report(void* reader, const char* message, xmlParserSeverities, xmlTextReaderLocatorPtr) {
        static_cast<XmlReader*>(reader)->OnError(message);
    }

    xmlTextReaderPtr reader = nullptr;
    bool open = false;  // false again after a read error
    XmlNodes nodes = XmlNodes::Contents;
};

namespace {

// libxml2 delivers valid UTF-8 whatever the encoding of the document, so that its texts are only copied.

std::string_view View(const xmlChar* text) {
    return text ? std::string_view(reinterpret_cast<const char*>(text)) : std::string_view();
}

const xmlChar* XmlText(const std::string& text) {
    return reinterpret_cast<const xmlChar*>(text.c_str());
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

const xmlNode* TextNode(xmlTextReaderPtr reader) {
    const xmlNode* const node = xmlTextReaderCurrentNode(reader);
    return node && node->type == XML_TEXT_NODE ? node : nullptr;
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

XmlReader::XmlReader(std::string_view text, XmlNodes nodes)
    : state_(std::make_unique<State>(text, nullptr, XML_PARSE_NOCDATA, XmlDeclarations::Refused)) {
    state_->nodes = nodes;
    if (state_->open) xmlTextReaderSetErrorHandler(state_->reader, &State::Report, this);
}

XmlReader::XmlReader(const boost::filesystem::path& file)
    : content_(ContentOf(file)),
      state_(std::make_unique<State>(content_, file.c_str(),
                                     XML_PARSE_NOENT | XML_PARSE_NOBLANKS | XML_PARSE_NOCDATA,
                                     XmlDeclarations::Admitted)) {
    if (state_->open) xmlTextReaderSetErrorHandler(state_->reader, &State::Report, this);
}

XmlReader::~XmlReader() = default;

bool XmlReader::IsOpen() const {
    return state_->open;
}

void XmlReader::OnError(const char*) {}

bool XmlReader::Read() {
    if (!state_->open) return false;

    const XmlGuard guard;
    const XmlSilence quiet;
    int result;
    do {
        result = xmlTextReaderRead(state_->reader);
    } while (result == 1 && state_->nodes == XmlNodes::Contents && IsPassedOver(state_->reader));
    if (result < 0) state_->open = false;
    return result == 1;
}

std::string_view XmlReader::NameView() const {
    return View(xmlTextReaderConstName(state_->reader));
}

std::string_view XmlReader::LocalNameView() const {
    return View(xmlTextReaderConstLocalName(state_->reader));
}

std::string_view XmlReader::ValueView() const {
    return View(xmlTextReaderConstValue(state_->reader));
}

std::string XmlReader::GetLocalName() const {
    return std::string(LocalNameView());
}

std::string XmlReader::GetNamespaceUri() const try {
    return ValidUtf8(UriUnescape(View(xmlTextReaderConstNamespaceUri(state_->reader))));
} catch (const std::runtime_error& malformed) {
    throw ZOLT::Exception(Here(), malformed.what());
}

std::string XmlReader::GetAttribute(const std::string& name) const {
    return TakeText(xmlTextReaderGetAttribute(state_->reader, XmlText(name)));
}

std::string XmlReader::GetAttributeNs(const std::string& localName, const std::string& namespaceUri) const {
    return TakeText(xmlTextReaderGetAttributeNs(state_->reader, XmlText(localName), XmlText(namespaceUri)));
}

bool XmlReader::HasAttribute(const std::string& name) const {
    return !GetAttribute(name).empty();
}

int XmlReader::GetAttributeCount() const {
    return xmlTextReaderAttributeCount(state_->reader);
}

std::string XmlReader::FindAttribute(const std::string& name) const {
    const xmlNode* node = state_->open ? xmlTextReaderCurrentNode(state_->reader) : nullptr;
    for (; node && node->type != XML_DOCUMENT_NODE; node = node->parent) {
        if (node->type != XML_ELEMENT_NODE) continue;
        std::string value = TakeText(xmlGetNoNsProp(const_cast<xmlNode*>(node), XmlText(name)));
        if (!value.empty()) return value;
    }
    return "";
}

int XmlReader::GetLine() const {
    const xmlNode* const node = state_->open ? xmlTextReaderCurrentNode(state_->reader) : nullptr;
    return node ? static_cast<int>(xmlGetLineNo(node)) : xmlTextReaderGetParserLineNumber(state_->reader);
}

int XmlReader::GetDepth() const {
    return xmlTextReaderDepth(state_->reader);
}

bool XmlReader::IsNil() const {
    return GetAttributeNs("nil", "http://www.w3.org/2001/XMLSchema-instance") == "true";
}

bool XmlReader::IsStartElement() const {
    return xmlTextReaderNodeType(state_->reader) == XML_READER_TYPE_ELEMENT;
}

bool XmlReader::IsStartElementNamed(std::string_view name) const {
    return IsStartElement() && LocalNameView() == name;
}

bool XmlReader::IsEndElement() const {
    return xmlTextReaderNodeType(state_->reader) == XML_READER_TYPE_END_ELEMENT;
}

bool XmlReader::IsEndElementNamed(std::string_view name) const {
    return IsEndElement() && LocalNameView() == name;
}

bool XmlReader::IsEmptyElement() const {
    return xmlTextReaderIsEmptyElement(state_->reader) == 1;
}

bool XmlReader::IsProcessingInstruction() const {
    return xmlTextReaderNodeType(state_->reader) == XML_READER_TYPE_PROCESSING_INSTRUCTION;
}

bool XmlReader::IsEntity() const {
    return xmlTextReaderNodeType(state_->reader) == XML_READER_TYPE_ENTITY_REFERENCE;
}

bool XmlReader::IsComment() const {
    return xmlTextReaderNodeType(state_->reader) == XML_READER_TYPE_COMMENT;
}

bool XmlReader::IsText() const {
    return TextNode(state_->reader) != nullptr;
}
