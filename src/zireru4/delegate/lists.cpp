#include "zireru4/convert/lists.h"

#include <dunex/functions.h>

#include "zireru4/delegate/zireru4_delegate.h"

// What the open baselines hold. None of these questions opens a definition.

namespace Dunex::Engine {

using namespace Zireru4;

int Zireru4Delegate::GetZoroIDList(TEXT_LIST_T*& ids) {
    RefreshStores();
    ListBuilder<TEXT_LIST_T> list;
    for (const auto& baseline : schemaManagers_) list.Append().text = NewText(baseline->Root().zoroId);
    ids = list.Take();
    return 0;
}

int Zireru4Delegate::GetAllZoroList(CatalogueList& catalogues) {
    RefreshStores();
    FillMtfMfmLmcLists(schemaManagers_, catalogues);
    return 0;
}

int Zireru4Delegate::GetMtfList(const std::string& catalogueId, MTF_MESSAGE_LIST_T*& messages) {
    RefreshStores();
    SchemaManager* baseline = FindBaseline(catalogueId);
    if (!baseline) return Status::kNothingFound;
    messages = CreateMtfMessageList(baseline->Root()).release();
    return 0;
}

int Zireru4Delegate::GetMtfTemplateList(char, const MessageIdList* messages, int options,
                                        MtfTemplateList*& entries) {
    RefreshStores();
    const auto listed = messages ? TemplatesOf(*messages)
                                 : ListTemplates(schemaManagers_, (options & kOnlyActiveMessages) == 0);
    std::unique_ptr<MtfTemplateList> first;
    std::unique_ptr<MtfTemplateList>* end = &first;
    for (const ListedTemplate& entry : listed) {
        *end = CreateMtfTemplateListEntry(entry);
        end = &(*end)->next;
    }
    entries = first.release();
    return 0;
}

/// Who asks for a message by name gets its templates whether or not it is valid today.
std::vector<ListedTemplate> Zireru4Delegate::TemplatesOf(const MessageIdList& messages) const {
    std::vector<ListedTemplate> list;
    for (const MessageIdList* wanted = &messages; wanted; wanted = wanted->next.get()) {
        for (const auto& store : schemaManagers_) {
            const SchemaData& baseline = store->Root();
            if (baseline.kind != RecordState::Active || baseline.title != wanted->id.className) continue;
            if (!IsNamed(baseline, wanted->id)) continue;
            for (const auto& message : baseline.messages) {
                if (message->state != RecordState::Active || message->name != wanted->id.mtfId) continue;
                for (const auto& record : message->templates) list.push_back({baseline, *message, *record});
            }
        }
    }
    return list;
}

}  // namespace Dunex::Engine
