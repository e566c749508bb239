#include "legacy/message/xml/detection.h"

#include <limits>
#include <memory>

#include <libxml/parserInternals.h>

#include "legacy/message/processing.h"
#include "runtime/xml_guard.h"
#include "runtime/xml_reader.h"

namespace Legacy {

namespace {

/// "<?xm" in the encodings that a document can have before it says which one.
constexpr std::string_view kBeginnings[] = {
    "<?xm",
    std::string_view("<\0?\0x\0m\0", 8),
    std::string_view("\0<\0?\0x\0m", 8),
    std::string_view("<\0\0\0?\0\0\0x\0\0\0m\0\0\0", 16),
    std::string_view("\0\0\0<\0\0\0?\0\0\0x\0\0\0m", 16),
    std::string_view("\0\0<\0\0\0?\0\0\0x\0\0\0m\0", 16),
    std::string_view("\0<\0\0\0?\0\0\0x\0\0\0m\0\0", 16),
};

/// The catalogue that <?zolt zoro=ID?> names.
std::string CatalogueOf(std::string_view instruction) {
    constexpr std::string_view kKey = "zoro=";
    if (!instruction.starts_with(kKey)) return {};
    instruction.remove_prefix(kKey.size());
    return std::string(instruction.substr(0, instruction.find(' ')));
}

/// A message of a standard has another namespace.
bool IsOfStandard(const std::string& nameSpace) {
    constexpr std::string_view kLegacy = "urn:mtf:xqv:";
    return nameSpace.size() > kLegacy.size() && !nameSpace.starts_with(kLegacy);
}

/// Follows a document up to the end of its root element.
struct RootEnd {
    xmlParserCtxtPtr parser = nullptr;
    int depth = 0;
    long end = -1;  ///< in bytes

    static void OnStart(void* user, const xmlChar*, const xmlChar*, const xmlChar*, int, const xmlChar**, int,
                        int, const xmlChar**) {
        ++static_cast<RootEnd*>(user)->depth;
    }
    static void OnEnd(void* user, const xmlChar*, const xmlChar*, const xmlChar*) {
        auto& self = *static_cast<RootEnd*>(user);
        if (--self.depth > 0) return;
        self.end = xmlByteConsumed(self.parser);
        xmlStopParser(self.parser);
    }
};

}  // namespace

bool IsXml(std::string_view text) {
    for (const std::string_view beginning : kBeginnings) {
        if (text.starts_with(beginning)) return true;
    }
    return false;
}

std::optional<XmlIdentity> IdentifyXml(std::string_view text) {
    XmlReader reader(text);
    XmlIdentity identity;
    bool hasRoot = false;
    while (reader.Read()) {
        if (hasRoot) continue;  // the whole document must be well-formed
        if (reader.IsProcessingInstruction() && reader.NameView() == "zolt")
            identity.catalogueId = CatalogueOf(reader.ValueView());
        if (!reader.IsStartElement()) continue;
        hasRoot = true;
        if (IsOfStandard(reader.GetAttribute("xmlns:mtf"))) return std::nullopt;
        identity.messageId = reader.GetAttribute("mtfid");
        if (identity.messageId.empty()) identity.rootName = reader.GetLocalName();
    }
    if (!reader.IsOpen() || !hasRoot) return std::nullopt;
    return identity;
}

std::optional<TextRange> FindXmlDocument(std::string_view text) {
    std::size_t begin = 0;
    // All beginnings have a '<' among their first four bytes.
    while (begin < text.size() && !IsXml(text.substr(begin))) ++begin;
    const std::string_view rest = text.substr(begin);
    if (rest.empty() || rest.size() > std::numeric_limits<int>::max()) return std::nullopt;

    const XmlGuard guard;
    const XmlSilence quiet;
    const std::unique_ptr<xmlParserCtxt, decltype(&xmlFreeParserCtxt)> parser(
        xmlCreateMemoryParserCtxt(rest.data(), static_cast<int>(rest.size())), &xmlFreeParserCtxt);
    if (!parser) return std::nullopt;
    xmlSAXHandler events{};
    events.initialized = XML_SAX2_MAGIC;
    events.startElementNs = &RootEnd::OnStart;
    events.endElementNs = &RootEnd::OnEnd;
    RootEnd root{parser.get()};
    *parser->sax = events;
    parser->userData = &root;
    xmlParseDocument(parser.get());
    if (root.end < 0) return std::nullopt;
    return TextRange{begin, begin + static_cast<std::size_t>(root.end)};
}

}  // namespace Legacy
