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
#include "api/dispatch/host_text.h"
#include "runtime/c_memory.h"

// Lists that both back-ends have a part in.

namespace Dunex::Engine {

namespace {

/// The messages of those catalogues that `isWanted` names.
template <class Predicate>
std::unique_ptr<MessageIdList> MessagesOf(const MessageIdList* messages, Predicate isWanted) {
    std::unique_ptr<MessageIdList> result;
    std::unique_ptr<MessageIdList>* end = &result;
    for (const MessageIdList* message = messages; message; message = message->next.get()) {
        if (!isWanted(message->id.zoroId)) continue;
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
    for (Delegate* const backEnd : inOrder_) {
        const std::unique_ptr<MessageIdList> own =
            MessagesOf(messages, [&](const std::string& id) { return &BackEndOf(id) == backEnd; });
        if (messages && !own) continue;

        TemplateListHandle answer;
        status = backEnd->GetMtfTemplateList(kind, own.get(), options, answer.slot());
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

int Delegator::ParseTemplate(RAW_T text, int options, TemplateFileHandle& entries) {
    std::string copy = TextOf(text);
    for (Delegate* const backEnd : inOrder_) {
        TemplateFileHandle answer;
        backEnd->ParseTemplate(AsRaw(copy), options, answer.slot());
        MoveBehind(entries, answer);
    }
    return entries ? 0 : 1;
}

int Delegator::GetAllZoroList(CatalogueList& catalogues) {
    for (Delegate* const backEnd : inOrder_) {
        CatalogueList answer;
        const int status = backEnd->GetAllZoroList(answer);
        if (status != 0) return status;
        catalogues.insert(catalogues.end(), answer.begin(), answer.end());
    }
    return 0;
}

int Delegator::SaveAllZoroList(const CatalogueList* catalogues) {
    if (!catalogues) return 0;

    const DefinitionChange change(*this);
    for (Delegate* const backEnd : inOrder_) {
        CatalogueList own;
        std::copy_if(
            catalogues->begin(), catalogues->end(), std::back_inserter(own),
            [&](const auto& catalogue) { return catalogue && &BackEndOf(catalogue->zoroId) == backEnd; });
        if (own.empty()) continue;
        const int status = backEnd->SaveAllZoroList(own);
        if (status != 0) return status;
    }
    return 0;
}

}  // namespace Dunex::Engine
