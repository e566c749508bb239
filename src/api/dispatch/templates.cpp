#include <memory>
#include <utility>

#include "api/dispatch/dispatcher.h"
#include "api/plain/catalogue_id.h"
#include "api/plain/entry_list.h"
#include "shared/templates/template_codec.h"

// What templates hold, and files with them.

namespace Dunex::Engine {

Answer<std::unique_ptr<MtfTemplate>> Dispatcher::GetMtfTemplate(const TemplateId& id) {
    auto answer = BackEndOf(id).GetMtfTemplate(id);
    if (answer.result) {
        answer.result->SetMessage({id.zoroId, id.className, answer.result->GetMessage().mtfId});
    }
    return answer;
}

Answer<std::string> Dispatcher::FormatTemplate(const MtfTemplateFile* templates) {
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

Answer<std::unique_ptr<MtfTemplateFile>> Dispatcher::ParseTemplate(std::string_view text) {
    std::unique_ptr<MtfTemplateFile> rest = Shared::ParseTemplates(
        text, [this](const MsgId& message) { return BackEndOf(message).ViewOf(message); });

    EntryListBuilder<MtfTemplateFile> legacy, standards;
    while (rest) {
        std::unique_ptr<MtfTemplateFile> next = std::move(rest->next);
        const bool isLegacy = IsLegacyId(rest->content.GetMessage().zoroId);
        (isLegacy ? legacy : standards).Append(std::move(rest));
        rest = std::move(next);
    }
    legacy.Append(standards.Take());
    std::unique_ptr<MtfTemplateFile> all = legacy.Take();
    const int status = all ? 0 : Status::kNothingFound;
    return {status, std::move(all)};
}

}  // namespace Dunex::Engine
