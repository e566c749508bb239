#include "legacy/message/xml/detection.h"

#include "runtime/xml_reader.h"

namespace Legacy {

namespace {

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

}  // namespace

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

}  // namespace Legacy
