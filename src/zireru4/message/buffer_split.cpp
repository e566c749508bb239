#include "runtime/ascii.h"
#include "runtime/text_codec.h"
#include "shared/extraction/message_search.h"
#include "zireru4/message/processing.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {
namespace {

/// Without the line end, or the blank, behind a message.
std::string_view BehindBlank(std::string_view text) {
    while (text.starts_with('\r')) text.remove_prefix(1);
    return text.substr(!text.empty() && Ascii::IsSpace(text.front()) ? 1 : 0);
}

}  // namespace

std::optional<ExtractedParts> ExtractMessage(std::string_view text, const IdentifyStandard& identify) {
    text = Ascii::TrimRight(text);
    const auto positionOf = [&](std::string_view part) {
        return static_cast<std::size_t>(part.data() - text.data());
    };
    std::string_view message = Shared::FindMessage(text, {}, nullptr);
    if (message.empty()) return std::nullopt;
    const Definition::Standard* const standard =
        identify(WithoutByteOrderMark(text.substr(positionOf(message))));
    if (standard) {
        message = Shared::FindMessage(text, {}, [&](std::string_view name) {
            return standard->Find(Definition::kSetById, name, Definition::Report::No);
        });
    }
    if (message.empty()) return std::nullopt;
    const std::size_t begin = positionOf(message);
    return ExtractedParts{text.substr(0, begin), message, BehindBlank(text.substr(begin + message.size()))};
}

}  // namespace Zireru4
