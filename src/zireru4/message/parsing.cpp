#include <utility>

#include "api/plain/error_codes.h"
#include "runtime/text_codec.h"
#include "runtime/xml_extent.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/set_parser.h"
#include "zireru4/message/set_placement.h"
#include "zireru4/message/tree_builder.h"
#include "zireru4/message/tree_errors.h"
#include "zireru4/message/xml_parser.h"

namespace Zireru4 {
namespace {

using Definition::MessageFormat;

/// The sets between two places of a message.
SetWindow FindWindow(const MessageFormat& format, int first, int last) {
    SetWindow window;
    if (first == 0 || last == 0) return window;
    for (const auto& [number, component] : format.components) {
        const Definition::SetFormatPosition* place = component->AsSetPosition();
        if (number < first || number > last || !place) continue;
        if (window.first == 0) window.first = place->setSequenceNumber;
        window.last = place->setSequenceNumber;
    }
    return window;
}

ParseResult ParseText(std::string_view text, const MessageFormat& format, ValidationErrors& errors,
                      const ParseOptions& options) {
    const MessageIndex& index = MessageIndex::ForOperation(format);
    ParsedMessage message;
    std::string plain;
    const std::size_t errorCount = errors.size();
    const bool isRead =
        ParseSets(index, WithPlainBlanks(text, plain), options.acceptUnrecognised, message, errors);
    if (message.sets.empty()) return {};

    const SetWindow window = FindWindow(format, options.first, options.last);
    std::size_t stopped = isRead ? 0 : message.sets.size() - 1;
    if (isRead && PlaceSets(index, window, message.sets, stopped) &&
        window.Contains(*message.sets.front().place)) {
        ParseResult result{.tree = BuildTree(index, message), .locations = std::move(message.locations)};
        TreeErrors places(errors, result.tree.get());
        for (ValidationError& error : errors) places.FixLocation(error);
        return result;
    }
    if (isRead || errors.size() == errorCount) {
        const ParsedSet& set = message.sets[stopped];
        AddTextError(errors, ErrorCode::SetOutOfPlace, message.locations->Find(set.node),
                     std::string(set.format->format->identifier));
    }
    for (ValidationError& error : errors) error.node = nullptr;  // there is no tree
    return {};
}

}  // namespace

ParseResult ParseMessage(std::string_view text, const MessageFormat& format, ValidationErrors& errors,
                         const ParseOptions& options) {
    if (MayBeXml(text)) {
        ParseResult result = ParseMessageAs(MessageForm::Xml, text, format, errors, options);
        if (result.tree || !errors.empty()) return result;
    }
    return ParseMessageAs(MessageForm::Text, text, format, errors, options);
}

ParseResult ParseMessageAs(MessageForm form, std::string_view text, const MessageFormat& format,
                           ValidationErrors& errors, const ParseOptions& options) {
    if (form == MessageForm::Text) return ParseText(text, format, errors, options);
    ParseResult result;
    result.form = MessageForm::Xml;
    result.tree = ParseXml(format, text, &errors);
    return result;
}

}  // namespace Zireru4
