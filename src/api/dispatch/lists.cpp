#include <algorithm>
#include <iterator>
#include <memory>
#include <set>
#include <string_view>
#include <tuple>
#include <utility>

#include <dunex/functions.h>

#include "api/dispatch/delegator.h"
#include "api/dispatch/entry_lists.h"
#include "runtime/c_memory.h"

// Lists that both back-ends have a part in. 'A' answers first; a status other than 0 ends the operation.

namespace Dunex::Engine {

namespace {

std::unique_ptr<MessageIdList> MessagesOf(char key, const MessageIdList* messages) {
    std::unique_ptr<MessageIdList> result;
    std::unique_ptr<MessageIdList>* end = &result;
    for (const MessageIdList* message = messages; message; message = message->next.get()) {
        if (KeyOf(message->id.zoroId) != key) continue;
        *end = std::make_unique<MessageIdList>();
        (*end)->id = message->id;
        end = &(*end)->next;
    }
    return result;
}

/// Without the templates that one of the user's own replaces.
void RemoveShadowedTemplates(TemplateListHandle& entries) {
    const auto messageOf = [](const MtfTemplateList& entry) {
        return std::tuple<std::string_view, std::string_view, std::string_view>(
            entry.id.zoroId, entry.id.className, entry.id.mtfId);
    };

    std::set<std::tuple<std::string_view, std::string_view, std::string_view>> customised;
    for (const MtfTemplateList* entry = entries.get(); entry; entry = entry->next.get()) {
        if (entry->custom) customised.insert(messageOf(*entry));
    }

    std::unique_ptr<MtfTemplateList> first(std::exchange(entries.slot(), nullptr));
    std::unique_ptr<MtfTemplateList>* link = &first;
    while (*link) {
        if (!(*link)->custom && customised.count(messageOf(**link))) {
            *link = std::move((*link)->next);
        } else {
            link = &(*link)->next;
        }
    }
    entries.slot() = first.release();
}

}  // namespace

int Delegator::GetMtfTemplateList(char kind, const MessageIdList* messages, int options,
                                  TemplateListHandle& entries) {
    int status = 0;
    for (const char key : kAllBackEnds) {
        const std::unique_ptr<MessageIdList> own = MessagesOf(key, messages);
        if (messages && !own) continue;

        TemplateListHandle answer;
        status = BackEnd(key).GetMtfTemplateList(kind, own.get(), options, answer.slot());
        MoveBehind(entries, answer);
        if (status != 0) break;
    }
    if (!(options & kListReplaced)) RemoveShadowedTemplates(entries);
    return status;
}

int Delegator::FormatTemplate(const MtfTemplateFile* templates, int options, RAW_T& out) {
    std::string text = "<?xml version=\"1.0\"?>\n"
                       "<mtf_template_file_list xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\">\n";
    int status = 0;
    for (const MtfTemplateFile* entry = templates; entry && status == 0; entry = entry->next.get()) {
        std::string xml;
        status = BackEndOf(entry->content.GetMessage().zoroId).FormatTemplate(*entry, options, xml);
        text += xml;
    }
    text += "</mtf_template_file_list>";
    out = {static_cast<std::uint32_t>(text.size()), NewText(text)};
    return status;
}

int Delegator::GetAllZoroList(CatalogueList& catalogues) {
    for (const char key : kAllBackEnds) {
        CatalogueList answer;
        const int status = BackEnd(key).GetAllZoroList(answer);
        if (status != 0) return status;
        catalogues.insert(catalogues.end(), answer.begin(), answer.end());
    }
    return 0;
}

int Delegator::SaveAllZoroList(const CatalogueList* catalogues) {
    if (!catalogues) return 0;

    const DefinitionChange change(*this);
    for (const char key : kAllBackEnds) {
        CatalogueList own;
        std::copy_if(catalogues->begin(), catalogues->end(), std::back_inserter(own),
                     [&](const auto& catalogue) { return catalogue && KeyOf(catalogue->zoroId) == key; });
        if (own.empty()) continue;
        const int status = BackEnd(key).SaveAllZoroList(own);
        if (status != 0) return status;
    }
    return 0;
}

}  // namespace Dunex::Engine
