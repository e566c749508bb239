#include <dunex/functions.h>

#include "api/back_end/message_selection.h"
#include "api/plain/entry_list.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/convert/lists.h"

// What the open baselines hold. None of these questions opens a definition.

namespace Dunex::Engine {

using namespace Zireru4;

namespace {

struct ListedMessage {
    const SchemaData& baseline;
    const MessageData& message;
};

/// As templates belong to them: while an import waits, its new messages stand behind those that are accepted.
std::vector<ListedMessage> ListMessages(const OpenStores& stores) {
    std::vector<ListedMessage> list;
    for (const auto& store : stores) {
        SchemaManager* const accepted = store->Accepted();
        if (accepted) {
            const SchemaData& baseline = accepted->Root();
            for (const auto& message : baseline.messages) list.push_back({baseline, *message});
        }
        if (accepted == store.get()) continue;
        const SchemaData& waiting = store->Root();
        for (const auto& message : waiting.messages) {
            if (!accepted || !accepted->Root().FindMessage(message->name))
                list.push_back({waiting, *message});
        }
    }
    return list;
}

/// Whether the templates of the message are among all.
bool IsListed(const ListedMessage& entry, bool withSetAside) {
    const auto isIncluded = [&](RecordState state) { return withSetAside && state == RecordState::SetAside; };
    const auto& [baseline, message] = entry;
    return (baseline.state == RecordState::Active || isIncluded(baseline.state)) &&
           (message.IsActive() || isIncluded(message.state));
}

}  // namespace

Answer<Owned<TEXT_LIST_T>> Zireru4BackEnd::GetZoroIDList() {
    ListBuilder<TEXT_LIST_T> list;
    for (const auto& baseline : baselines_) list.Append().text = NewText(baseline->Root().zoroId);
    return {0, Owned<TEXT_LIST_T>(list.Take())};
}

Answer<CatalogueList> Zireru4BackEnd::GetAllZoroList() {
    Answer<CatalogueList> answer{0};
    FillMtfMfmLmcLists(baselines_, answer.result);
    return answer;
}

Answer<Owned<MTF_MESSAGE_LIST_T>> Zireru4BackEnd::GetMtfList(const std::string& catalogueId) {
    SchemaManager* baseline = FindBaseline(catalogueId);
    if (!baseline) return {};
    return {0, CreateMtfMessageList(*baseline)};
}

Answer<std::unique_ptr<MtfTemplateList>>
Zireru4BackEnd::GetMtfTemplateList(char, const MessageIdList* messages, int options) {
    const std::vector<ListedMessage> all = ListMessages(baselines_);
    EntryListBuilder<MtfTemplateList> entries;
    const auto appendWhere = [&](const auto& isWanted) {
        for (const ListedMessage& entry : all) {
            if (!isWanted(entry)) continue;
            for (const auto& record : entry.message.templates)
                entries.Append(CreateMtfTemplateListEntry(entry.baseline, entry.message, *record));
        }
    };
    const bool withSetAside = !(options & kOnlyActiveMessages);
    if (!messages) appendWhere([&](const ListedMessage& entry) { return IsListed(entry, withSetAside); });
    // Who asks for a message by name gets its templates whether or not it is valid today.
    for (const MessageIdList* wanted = messages; wanted; wanted = wanted->next.get()) {
        appendWhere([&id = wanted->id](const ListedMessage& entry) {
            const auto& [baseline, message] = entry;
            return baseline.state == RecordState::Active && IsClassNamed(baseline.title, id.className) &&
                   message.state == RecordState::Active && message.name == id.mtfId && IsNamed(baseline, id);
        });
    }
    return {0, entries.Take()};
}

}  // namespace Dunex::Engine
