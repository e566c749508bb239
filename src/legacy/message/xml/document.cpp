#include <algorithm>

#include <dunex/functions.h>

#include "api/plain/ownership.h"
#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/message/fields/composite_value.h"
#include "legacy/message/processing.h"
#include "runtime/ascii.h"
#include "runtime/configuration.h"
#include "runtime/xml_writer.h"
#include "shared/message_xml/reader.h"
#include "shared/message_xml/writer.h"

namespace Legacy {

namespace {

/// The XML names of a message: catalogue.Get<MessageNames>(message).
struct MessageNames : Shared::XmlNames {
    MessageNames(const Catalogue& catalogue, const Model::Message& message)
        : XmlNames(catalogue.Get<LegacyMessageView>(message).Index()) {}
};

/// A site can give the messages of a class a namespace of its own.
std::string NamespaceOf(const Shared::DefinitionIndex& index) {
    const std::string key = std::string(index.catalogueId) + '.' + std::string(index.className);
    const Dunex::ConfigKey setting(Dunex::ConfigKeys::kEngine, key);
    const std::string configured = GetConfigString(Dunex::GetConfiguration(), setting, "");
    if (!configured.empty()) return configured;
    return "urn:mtf:xqv:" + std::string(index.catalogueId) + ':' + Shared::MakeXmlName(index.className);
}

void AppendAttribute(std::string& tag, std::string_view name, std::string_view value) {
    tag.append(" ").append(name).append("=\"");
    AppendXmlText(tag, value, "\"");
    tag += '"';
}

}  // namespace

Shared::MessageView ViewOf(const Catalogue& catalogue, const Model::Message& message) {
    const Shared::DefinitionIndex& index = catalogue.Get<LegacyMessageView>(message).Index();
    const Model::Class* const messageClass = catalogue.Root().classes.Find(message.className);
    Shared::MessageView view{&index, &catalogue.Get<MessageNames>(message), {}};
    if (!messageClass) return view;
    view.split = [&catalogue, messageClass](const Shared::FieldAlternative& field, std::string_view value) {
        const Model::Field* const stored = catalogue.Root().fields.Find(field.fieldId, field.className);
        if (!stored || value.empty()) return std::vector<std::string_view>();
        return DivideComposite({catalogue, *messageClass}, *stored, value);
    };
    return view;
}

int ParseXml(const OpenMessage& message, std::string_view text, bool buildComponents,
             std::vector<Finding>& found, Dunex::Engine::OwnedTree& tree) try {
    const Shared::MessageView view = ViewOf(message.catalogue, message.stored);
    const Shared::XmlReadOptions options{.buildComponents = buildComponents || view.index->binary};
    tree = Shared::ReadXmlMessage(view, Shared::ReadXmlDocument(Ascii::Trim(text)), options);
    return 0;
} catch (const Shared::ReadingFailed& failure) {
    const bool isBroken = failure.name.empty();
    const auto linesBefore = std::count(text.data(), Ascii::TrimLeft(text).data(), '\n');
    found.push_back({.code = isBroken ? ErrorCode::ReadingEndedEarly : ErrorCode::ElementOutOfPlace,
                     .line = failure.line + static_cast<int>(linesBefore),
                     .set_name = failure.name,
                     .element_name = failure.name});
    return failure.status;
}

int FormatXml(const OpenMessage& message, const Dunex::Engine::MtfNode* tree, int options, std::string& xml) {
    const bool withGhosts = options & Dunex::Engine::kWriteGhosts;
    const bool withLines = options & Dunex::Engine::kWriteLineBreaks;
    const Shared::MessageView view = ViewOf(message.catalogue, message.stored);
    const Shared::DefinitionIndex& index = *view.index;
    Owned<GHOST_ITEM_T> ghosts;
    if (withGhosts) {
        const bool firstRowsExclude = FirstRowsExclude(*message.grammar.MessageClass(), message.stored);
        ghosts = ListGhosts(message.grammar, tree, firstRowsExclude);
    }

    std::string body;
    const Shared::XmlWriteOptions bodyOptions{
        .lineBreaks = withLines, .identifiers = withGhosts, .allFields = withGhosts};
    const int status = Shared::WriteXmlBody(view, tree, ghosts.get(), bodyOptions, body);
    if (status != 0) return status;
    if (options & Dunex::Engine::kXmlBodyOnly) {
        xml = std::move(body);
        return 0;
    }

    xml = "<?xml version=\"1.0\"?>";
    if (withLines) xml += '\n';
    xml.append("<?zolt zoro=").append(index.catalogueId).append("?>");
    const std::string root = "mtf:" + Shared::MakeElementName(index.messageName);
    if (withLines && !body.empty()) xml += '\n';
    xml.append("<").append(root);
    if (withGhosts) AppendAttribute(xml, "zoltid", "");
    AppendAttribute(xml, "mtfid", index.messageId);
    AppendAttribute(xml, "xmlns:mtf", NamespaceOf(index));
    AppendAttribute(xml, "xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
    if (withGhosts) AppendAttribute(xml, "xmlns:ghost", "urn:zolt:ghost");
    if (body.empty()) {
        xml += "/>";
        return 0;
    }
    xml.append(">").append(body);
    if (withLines) xml += '\n';
    xml.append("</").append(root).append(">");
    return 0;
}

}  // namespace Legacy
