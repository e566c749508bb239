/*
 * Finds the messages that a text may be by trying three forms in a fixed order, XML, sets with
 * markers and binary data, going on to the next form only while there are no candidates. Each
 * finder draws a message id, or for XML perhaps a root name, out of the text and looks it up in
 * the MessageIds of the catalogues; messages that are not current are passed over. All three add
 * to the one list that IdentifyMessage empties at the start, and its length at the end decides the
 * status.
 */
#include <algorithm>
#include <deque>

#include "legacy/message/binary/application_header.h"
#include "legacy/message/identify/identifying_set.h"
#include "legacy/message/processing.h"
#include "runtime/text_codec.h"
#include "runtime/xml_extent.h"
#include "runtime/xml_reader.h"

namespace Legacy {

using Dunex::Engine::MsgId;

namespace {

using Catalogues = std::vector<std::shared_ptr<const Catalogue>>;
using Candidates = std::vector<MsgId>;

MsgId IdOf(const Catalogue& catalogue, std::string_view className, std::string_view id) {
    return {std::string(catalogue.Root().id), std::string(className), std::string(id)};
}

/// What a document says of its message. Texts that it does not have are empty.
struct XmlIdentity {
    std::string catalogueId;
    std::string messageId;
    std::string rootName;  ///< without prefix; only when there is no message id
};

/// The catalogue that <?zolt zoro=ID?> names.
std::string CatalogueOf(std::string_view instruction) {
    constexpr std::string_view kKey = "zoro=";
    if (!instruction.starts_with(kKey)) return {};
    instruction.remove_prefix(kKey.size());
    // "zoro=AB x=1" gives "AB". With no blank behind the id, find() returns npos and substr()
    // takes all that is left.
    return std::string(instruction.substr(0, instruction.find(' ')));
}

/// A message of a standard has another namespace.
bool IsOfStandard(const std::string& nameSpace) {
    constexpr std::string_view kLegacy = "urn:mtf:xqv:";
    // A namespace no longer than the 12 characters of the prefix does not count as that of a
    // standard, so an empty one does not rule the document out.
    return nameSpace.size() > kLegacy.size() && !nameSpace.starts_with(kLegacy);
}

/// Nothing when the text is no well-formed document, or none of a legacy message.
std::optional<XmlIdentity> IdentifyXml(std::string_view text) {
    XmlReader reader(text);
    XmlIdentity identity;
    bool hasRoot = false;
    while (reader.Read()) {
        if (hasRoot) continue;  // the whole document must be well-formed
        // Only instructions in front of the root get this far; of several, the last one counts.
        if (reader.IsProcessingInstruction() && reader.NameView() == "zolt")
            identity.catalogueId = CatalogueOf(reader.ValueView());
        if (!reader.IsStartElement()) continue;
        hasRoot = true;
        if (IsOfStandard(reader.GetAttribute("xmlns:mtf"))) return std::nullopt;
        identity.messageId = reader.GetAttribute("mtfid");
        if (identity.messageId.empty()) identity.rootName = reader.LocalNameView();
    }
    if (!reader.IsOpen() || !hasRoot) return std::nullopt;
    return identity;
}

void FindXml(const Catalogues& catalogues, std::string_view text, Candidates& candidates) {
    const std::optional<XmlIdentity> identity = IdentifyXml(text);
    if (!identity) return;
    for (const auto& catalogue : catalogues) {
        // A document that names no catalogue is looked up in all of them and so may give several
        // candidates.
        if (!identity->catalogueId.empty() && catalogue->Root().id != identity->catalogueId) continue;
        const MessageIds& ids = catalogue->Get<MessageIds>(catalogue->Root());
        const MessageIds::Messages& messages = identity->messageId.empty()
                                                   ? ids.WithXmlName(identity->rootName)
                                                   : ids.WithId(identity->messageId);
        for (const Model::Message* const message : messages) {
            if (IsCurrent(*catalogue, *message))
                candidates.push_back(IdOf(*catalogue, message->className, message->id));
        }
    }
}

void FindText(const Catalogues& catalogues, std::string_view text, Candidates& candidates) {
    // Lives across all catalogues, so that the text is cut into sets once for each kind of markers
    // and not once for each class. The entries refer to classes, which `catalogues` keeps alive
    // during the search.
    std::deque<NotedSets> noted;  // for each kind of markers
    const auto notedFor = [&](const Model::Class& messageClass) -> NotedSets& {
        const auto known = std::ranges::find_if(
            noted, [&](const NotedSets& sets) { return sets.HasMarkersOf(messageClass); });
        return known == noted.end() ? noted.emplace_back(text, messageClass) : *known;
    };
    for (const auto& catalogue : catalogues) {
        for (const ClassIndex::Entry& entry : catalogue->Get<ClassIndex>(catalogue->Root()).Classes()) {
            if (entry.binary) continue;
            NotedSets& sets = notedFor(*entry.messageClass);
            const std::optional<std::string> id = FindMessageId(*catalogue, entry, sets);
            if (!id) continue;
            // Several classes can have a message with this id. Each one is a candidate once, whose class ever
            // it was that has shown the id; first those that are written with the markers which showed it.
            const MessageIds::Messages& messages = catalogue->Get<MessageIds>(catalogue->Root()).WithId(*id);
            // When classes X and Y have the same markers and both show the id, the entry of X adds
            // the first of their two messages; the entry of Y finds that one listed and adds the
            // other.
            const Model::Message* found = nullptr;
            for (const Model::Message* const message : messages) {
                const bool isListed = std::ranges::any_of(candidates, [&](const MsgId& known) {
                    return known.zoroId == catalogue->Root().id && known.className == message->className &&
                           known.mtfId == message->id;
                });
                if (isListed || !IsCurrent(*catalogue, *message)) continue;
                const Model::Class* const its = catalogue->Root().classes.Find(message->className);
                const bool hasTheseMarkers = its && sets.HasMarkersOf(*its);
                // A message with other markers is held only until one with these markers turns up,
                // which replaces it and ends the loop.
                if (!found || hasTheseMarkers) found = message;
                if (hasTheseMarkers) break;
            }
            if (found) candidates.push_back(IdOf(*catalogue, found->className, found->id));
        }
    }
}

void FindBinary(const Catalogues& catalogues, std::string_view data, Candidates& candidates) {
    std::vector<HeaderMessage> messages;
    // The header must stand at the very beginning of the data, and only its first message is asked
    // for the id.
    if (ReadApplicationHeader(data, messages) != HeaderError::None) return;
    const std::optional<HeaderIdentity> identity = IdentityOf(messages.front());
    if (!identity) return;
    std::optional<MsgId> ofOtherClass;  // when the class itself does not have the message
    for (const auto& catalogue : catalogues) {
        const auto& classes = catalogue->Get<ClassIndex>(catalogue->Root()).Classes();
        const bool hasClass = std::ranges::any_of(classes, [&](const ClassIndex::Entry& entry) {
            return entry.binary && entry.messageClass->name == identity->className;
        });
        // A catalogue without a binary class of that name is passed over before its ids are looked
        // up, so it cannot supply a second choice either.
        if (!hasClass) continue;
        const MessageIds& ids = catalogue->Get<MessageIds>(catalogue->Root());
        for (const Model::Message* const message : ids.WithId(identity->messageId)) {
            if (!IsCurrent(*catalogue, *message)) continue;
            MsgId found = IdOf(*catalogue, message->className, message->id);
            if (found.className == identity->className) {
                candidates.push_back(std::move(found));
                // A match of both id and class ends the search through the catalogues and drops a
                // second choice noted before, so binary data never give more than one candidate.
                return;
            }
            if (!ofOtherClass) ofOtherClass = std::move(found);
        }
    }
    if (ofOtherClass) candidates.push_back(std::move(*ofOtherClass));
}

}  // namespace

int IdentifyMessage(std::string_view text, Candidates& candidates) {
    const Catalogues catalogues = AvailableCatalogues();
    candidates.clear();
    // A text that begins as XML but gives no candidate still goes through the two other searches.
    if (BeginsAsXml(text)) FindXml(catalogues, text, candidates);
    // Declared outside the call because the view that FindText works on may lie in it. FindBinary
    // gets the unchanged `text`.
    std::string plain;
    if (candidates.empty()) FindText(catalogues, WithPlainBlanks(text, plain), candidates);
    if (candidates.empty()) FindBinary(catalogues, text, candidates);
    if (candidates.empty()) return Status::kNotIdentified;
    return candidates.size() == 1 ? 0 : Status::kSeveralCandidates;
}

}  // namespace Legacy
