#include <algorithm>
#include <optional>
#include <vector>

#include "legacy/catalogue/answers/identification.h"
#include "legacy/message/binary/application_header.h"
#include "legacy/message/processing.h"
#include "runtime/ascii.h"
#include "shared/extraction/message_search.h"

namespace Legacy {

using Dunex::Engine::MsgId;

namespace {

using Catalogues = std::vector<std::shared_ptr<const Catalogue>>;

/// A part of a text.
struct TextRange {
    std::size_t begin = 0, end = 0;
};

/// How little speaks for a header. Other data often look like one, but hardly ever like that of a message
/// which a catalogue has.
int DoubtsAbout(const HeaderMessage& message, bool isAtBegin, const Catalogues& catalogues) {
    const std::optional<HeaderIdentity> identity = IdentityOf(message);
    const bool isKnown = identity && std::ranges::any_of(catalogues, [&](const auto& catalogue) {
                             return catalogue->Root().messages.Find(identity->messageId, identity->className);
                         });
    if (isKnown) return 0;
    return identity || isAtBegin ? 1 : 2;
}

/// The message that a host means, else the first one. A receipt has no body, but the same message behind it
/// may have one.
const HeaderMessage& Chosen(const std::vector<HeaderMessage>& messages, const MsgId* named) {
    const auto likeness = [&](const HeaderMessage& message) {
        const std::optional<HeaderIdentity> identity = IdentityOf(message);
        if (!named || !identity || identity->messageId != named->mtfId) return 0;
        return identity->className == named->className ? 2 : 1;
    };
    const HeaderMessage& chosen = *std::ranges::max_element(messages, {}, likeness);
    if (!chosen.isReceipt) return chosen;
    const auto same = std::ranges::find_if(messages, [&](const HeaderMessage& message) {
        return !message.isReceipt && message.functionalArea == chosen.functionalArea &&
               message.messageNumber == chosen.messageNumber;
    });
    return same != messages.end() ? *same : chosen;
}

/// A header can begin at every byte: the first one with the fewest doubts counts.
std::optional<TextRange> FindBinary(std::string_view data, const MsgId* named) {
    const Catalogues catalogues = AvailableCatalogues();
    std::vector<HeaderMessage> messages;
    std::optional<TextRange> best;
    int fewest = 3;
    for (std::size_t begin = 0; begin < data.size() && fewest > 0; ++begin) {
        if (ReadApplicationHeader(data.substr(begin), messages) != HeaderError::None) continue;
        const HeaderMessage& message = Chosen(messages, named);
        const int doubts = DoubtsAbout(message, begin == 0, catalogues);
        if (doubts >= fewest) continue;
        fewest = doubts;
        const std::size_t start =
            message.body.data() ? static_cast<std::size_t>(message.body.data() - data.data()) : data.size();
        best = TextRange{start, start + message.body.size()};
    }
    return best;
}

/// Where a message of this class stands. Its sets have the markers of the class, also those that others know.
std::optional<TextRange> FindText(std::string_view text, const Model::Catalogue& catalogue,
                                  const Model::Class& messageClass, bool isNamed) {
    const Shared::SetMarkers markers{messageClass.fieldMarker, messageClass.endOfSetMarker,
                                     messageClass.setContinuation};
    if (Shared::FindNamingSet(text, markers).empty() == isNamed) return std::nullopt;
    const std::string_view message =
        Shared::FindMessage(text, markers, [&](std::string_view name) { return catalogue.sets.Find(name); });
    if (message.empty()) return std::nullopt;
    const auto begin = static_cast<std::size_t>(message.data() - text.data());
    return TextRange{begin, begin + message.size()};
}

/// Of the messages that a host may mean: all with the id, unless it names the class.
std::vector<const Model::Class*> ClassesOf(const Model::Catalogue& catalogue, const MsgId& message) {
    std::vector<const Model::Class*> classes;
    const Model::Message* const named = catalogue.messages.Find(message.mtfId, message.className);
    for (const auto& known : catalogue.messages.all) {
        const bool isMeant =
            named && !message.className.empty() ? known.get() == named : known->id == message.mtfId;
        const Model::Class* const messageClass = isMeant ? catalogue.classes.Find(known->className) : nullptr;
        if (messageClass && !Model::IsBinary(*messageClass)) classes.push_back(messageClass);
    }
    return classes;
}

/// In all catalogues. Where a line names the message, the others do not count.
std::optional<TextRange> FindText(std::string_view text, const MsgId& message) {
    std::optional<TextRange> range;
    const Catalogues catalogues = AvailableCatalogues();
    for (const bool isNamed : {true, false}) {
        for (const auto& catalogue : catalogues) {
            for (const Model::Class* const messageClass : ClassesOf(catalogue->Root(), message)) {
                const auto found = FindText(text, catalogue->Root(), *messageClass, isNamed);
                if (!found) continue;
                if (!range) range = found;
                range = TextRange{std::min(range->begin, found->begin), std::max(range->end, found->end)};
            }
        }
        if (range) break;
    }
    return range;
}

}  // namespace

std::optional<ExtractedParts> ExtractMessage(std::string_view text, const Dunex::Engine::MsgId* message,
                                             bool binary) {
    if (!binary) text = Ascii::TrimRight(text);
    std::optional<TextRange> range;
    if (binary) {
        range = FindBinary(text, message);
    } else if (message && !message->mtfId.empty()) {
        range = FindText(text, *message);
    }
    if (!range) return std::nullopt;
    return ExtractedParts{text.substr(0, range->begin), text.substr(range->begin, range->end - range->begin),
                          text.substr(range->end)};
}

}  // namespace Legacy
