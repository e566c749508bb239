#include "shared/long_version/long_version.h"

#include "api/dispatch/dispatcher.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "runtime/xml_extent.h"

namespace Dunex::Engine {

Answer<OptionalText> Dispatcher::BuildLongVers(const MsgId* message, std::string_view text) {
    std::unique_ptr<MessageIdList> candidates;
    if (!message) {
        SchemaReference standard;
        auto identified = IdentifyMsg(text, standard);
        if (identified.status != 0) {
            Log_WriteAt(Here(), "Cant identify message uniquely.");
            return {identified.status};
        }
        candidates = std::move(identified.result);
        message = &candidates->id;
    }

    BackEnd& backEnd = BackEndOf(*message);
    const bool isStandard = &backEnd == &Standards();
    const Shared::MessageView view = backEnd.ViewOf(*message);
    MessageParts parts;  // of a transmission, whose header has told the message
    if (candidates && view.index && view.index->binary && !BeginsAsXml(text)) {
        parts = backEnd.ExtractBuffer(text, message, true).result;
        if (parts.content) text = *parts.content;
    }
    const MessageAnswer parsed = backEnd.ParseMsg(message, text, 0, 0, 0, false);
    if (parsed.status == Status::kBinaryMessageFailed) return {parsed.status};
    if (parsed.status < 0 || !parsed.tree || !view.index) return {isStandard ? Status::kNothingFound : -4};

    std::string longVersion = Shared::LongVersion(*view.index, parsed.tree.get());
    if (isStandard) longVersion += '\0';  // hosts know it with the closing byte
    return {0, std::move(longVersion)};
}

}  // namespace Dunex::Engine
