#include <memory>
#include <utility>

#include "api/dispatch/delegator.h"
#include "api/dispatch/entry_lists.h"
#include "shared/templates/template_codec.h"

// Files with templates, answered once for both back-ends.

namespace Dunex::Engine {

Answer<std::string> Delegator::FormatTemplate(const MtfTemplateFile* templates) {
    int status = 0;
    std::string elements;
    for (const MtfTemplateFile* entry = templates; entry && status == 0; entry = entry->next.get()) {
        const MsgId& message = entry->content.GetMessage();
        if (const auto element = Shared::FormatTemplateEntry(*entry, BackEndOf(message).ViewOf(message)))
            elements += *element;
        else
            status = -1;
    }
    return {status, Shared::TemplateFileText(elements)};
}

Answer<std::unique_ptr<MtfTemplateFile>> Delegator::ParseTemplate(std::string_view text) {
    std::unique_ptr<MtfTemplateFile> rest = Shared::ParseTemplates(
        text, [this](const MsgId& message) { return BackEndOf(message).ViewOf(message); });

    std::unique_ptr<MtfTemplateFile> legacy, standards;
    std::unique_ptr<MtfTemplateFile>*legacyEnd = &legacy, *standardsEnd = &standards;
    while (rest) {
        std::unique_ptr<MtfTemplateFile> next = std::move(rest->next);
        const bool isLegacy = &BackEndOf(rest->content.GetMessage()) == &Legacy();
        std::unique_ptr<MtfTemplateFile>*& end = isLegacy ? legacyEnd : standardsEnd;
        *end = std::move(rest);
        end = &(*end)->next;
        rest = std::move(next);
    }
    MoveBehind(legacy, std::move(standards));
    const int status = legacy ? 0 : Status::kNothingFound;
    return {status, std::move(legacy)};
}

}  // namespace Dunex::Engine
