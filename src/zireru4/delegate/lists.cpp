/*
 * Builds its answers from baselines_ as it stands, without calling RefreshStores. Lists go out in
 * containers that own them, next to a status of 0. Templates take one of two routes, by named
 * messages or over all baselines, and meet again where the entries are made.
 */
#include <dunex/functions.h>

#include "api/plain/entry_list.h"
#include "zireru4/convert/lists.h"
#include "zireru4/delegate/zireru4_delegate.h"

// What the open baselines hold. None of these questions opens a definition.

namespace Dunex::Engine {

using namespace Zireru4;

Answer<Owned<TEXT_LIST_T>> Zireru4Delegate::GetZoroIDList() {
    ListBuilder<TEXT_LIST_T> list;
    for (const auto& baseline : baselines_) list.Append().text = NewText(baseline->Root().zoroId);
    return {0, Owned<TEXT_LIST_T>(list.Take())};
}

Answer<CatalogueList> Zireru4Delegate::GetAllZoroList() {
    Answer<CatalogueList> answer{0};
    FillMtfMfmLmcLists(baselines_, answer.result);
    return answer;
}

Answer<Owned<MTF_MESSAGE_LIST_T>> Zireru4Delegate::GetMtfList(const std::string& catalogueId) {
    SchemaManager* baseline = FindBaseline(catalogueId);
    // An unknown id gives the default answer, not an empty list with status 0.
    if (!baseline) return {};
    return {0, CreateMtfMessageList(baseline->Root())};
}

Answer<std::unique_ptr<MtfTemplateList>>
Zireru4Delegate::GetMtfTemplateList(char, const MessageIdList* messages, int options) {
    // The option bit counts only when no messages are named. It is turned round: a clear bit
    // passes true to ListTemplates.
    const auto listed =
        messages ? TemplatesOf(*messages) : ListTemplates(baselines_, (options & kOnlyActiveMessages) == 0);
    EntryListBuilder<MtfTemplateList> entries;
    for (const ListedTemplate& entry : listed) entries.Append(CreateMtfTemplateListEntry(entry));
    return {0, entries.Take()};
}

/// Who asks for a message by name gets its templates whether or not it is valid today.
std::vector<ListedTemplate> Zireru4Delegate::TemplatesOf(const MessageIdList& ids) const {
    const std::vector<ListedMessage> messages = ListMessages(baselines_);
    std::vector<ListedTemplate> list;
    // The outer loop follows the ids asked for, so the result keeps their order, and an id given
    // twice yields its templates twice.
    for (const MessageIdList* wanted = &ids; wanted; wanted = wanted->next.get()) {
        for (const ListedMessage& entry : messages) {
            const auto& [baseline, message] = entry;
            // Title, message name and IsNamed must all match, and both records must be active.
            if (baseline.kind != RecordState::Active || baseline.title != wanted->id.className) continue;
            if (message.state != RecordState::Active || message.name != wanted->id.mtfId) continue;
            if (!IsNamed(baseline, wanted->id)) continue;
            for (const auto& record : message.templates) list.push_back({baseline, message, *record});
        }
    }
    return list;
}

}  // namespace Dunex::Engine
