#include "zireru4/store/template_list.h"

namespace Zireru4 {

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

std::vector<ListedTemplate> ListTemplates(const OpenStores& stores, bool includeSetAside) {
    const auto isIncluded = [&](RecordState state) {
        return includeSetAside && state == RecordState::SetAside;
    };

    std::vector<ListedTemplate> list;
    for (const ListedMessage& entry : ListMessages(stores)) {
        const auto& [baseline, message] = entry;
        if (baseline.kind != RecordState::Active && !isIncluded(baseline.kind)) continue;
        if (!message.IsActive() && !isIncluded(message.state)) continue;
        for (const auto& record : message.templates) list.push_back({baseline, message, *record});
    }
    return list;
}

}  // namespace Zireru4
