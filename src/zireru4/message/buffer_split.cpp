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
    std::string_view message = Shared::FindMessage(text, {}, nullptr);
    const Definition::Standard* const standard =
        message.empty() ? nullptr : identify(WithoutByteOrderMark({message.begin(), text.end()}));
    if (standard) {
        message = Shared::FindMessage(text, {}, [&](std::string_view name) {
            return standard->Find(Definition::kSetById, name, Definition::Report::No);
        });
    }
    if (message.empty()) return std::nullopt;
    return ExtractedParts{{text.begin(), message.begin()}, message, BehindBlank({message.end(), text.end()})};
}

}  // namespace Zireru4
