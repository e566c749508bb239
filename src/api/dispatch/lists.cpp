#include <algorithm>
#include <iterator>
#include <memory>
#include <set>
#include <string_view>
#include <tuple>
#include <utility>

#include <dunex/functions.h>

#include "api/dispatch/dispatcher.h"
#include "api/plain/entry_list.h"

// Lists that both back-ends have a part in.

namespace Dunex::Engine {

namespace {

/// The messages of those catalogues that `isWanted` names.
template <class Predicate>
std::unique_ptr<MessageIdList> MessagesOf(const MessageIdList* messages, Predicate isWanted) {
    std::vector<MsgId> wanted;
    for (const MessageIdList* message = messages; message; message = message->next.get()) {
        if (isWanted(message->id.zoroId)) wanted.push_back(message->id);
    }
    return MakeIdList(std::move(wanted));
}

/// Without the templates that one of the user's own replaces.
void RemoveShadowedTemplates(std::unique_ptr<MtfTemplateList>& entries) {
    const auto messageOf = [](const MtfTemplateList& entry) {
        return std::tuple<std::string_view, std::string_view, std::string_view>(
            entry.id.zoroId, entry.id.className, entry.id.mtfId);
    };

    std::set<std::tuple<std::string_view, std::string_view, std::string_view>> customised;
    for (const MtfTemplateList* entry = entries.get(); entry; entry = entry->next.get()) {
        if (entry->custom) customised.insert(messageOf(*entry));
    }

    std::unique_ptr<MtfTemplateList>* link = &entries;
    while (*link) {
        if (!(*link)->custom && customised.count(messageOf(**link))) {
            *link = std::move((*link)->next);
        } else {
            link = &(*link)->next;
        }
    }
}

}  // namespace

Answer<std::unique_ptr<MtfTemplateList>>
Dispatcher::GetMtfTemplateList(char kind, const MessageIdList* messages, int options) {
    int status = 0;
    EntryListBuilder<MtfTemplateList> all;
    for (BackEnd* const backEnd : inOrder_) {
        const std::unique_ptr<MessageIdList> own =
            MessagesOf(messages, [&](const std::string& id) { return &BackEndOf(id) == backEnd; });
        if (messages && !own) continue;

        auto answer = backEnd->GetMtfTemplateList(kind, own.get(), options);
        status = answer.status;
        all.Append(std::move(answer.result));
        if (status != 0) break;
    }
    std::unique_ptr<MtfTemplateList> entries = all.Take();
    if (!(options & kListReplaced)) RemoveShadowedTemplates(entries);
    return {status, std::move(entries)};
}

Answer<CatalogueList> Dispatcher::GetAllZoroList() {
    Answer<CatalogueList> all{0};
    for (BackEnd* const backEnd : inOrder_) {
        const Answer<CatalogueList> answer = backEnd->GetAllZoroList();
        all.status = answer.status;
        if (all.status != 0) break;
        all.result.insert(all.result.end(), answer.result.begin(), answer.result.end());
    }
    return all;
}

BackEnd::Texts Dispatcher::ExportToFolder(const Path& folder, const BackEnd::Texts& items,
                                          BackEnd::Texts& exportedCatalogues, MtfProgress* progress,
                                          bool& proceed) {
    BackEnd::Texts missing;
    for (BackEnd* const backEnd : inOrder_) {
        const BackEnd::Texts own =
            backEnd->ExportToFolder(folder, items, exportedCatalogues, progress, proceed);
        missing.insert(missing.end(), own.begin(), own.end());
        if (!proceed) break;
    }
    return missing;
}

int Dispatcher::SaveAllZoroList(const CatalogueList& catalogues) {
    for (BackEnd* const backEnd : inOrder_) {
        CatalogueList own;
        std::ranges::copy_if(catalogues, std::back_inserter(own), [&](const auto& catalogue) {
            return catalogue && &BackEndOf(catalogue->zoroId) == backEnd;
        });
        if (own.empty()) continue;
        const int status = backEnd->SaveAllZoroList(own);
        if (status != 0) return status;
    }
    return 0;
}

}  // namespace Dunex::Engine
