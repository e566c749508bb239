#include "zireru4/store/template_list.h"

namespace Zireru4 {

std::vector<ListedTemplate> ListTemplates(const OpenStores& stores, bool includeSetAside) {
    const auto isIncluded = [&](RecordState state) {
        return includeSetAside && state == RecordState::SetAside;
    };

    std::vector<ListedTemplate> list;
    for (const auto& store : stores) {
        const SchemaData& baseline = store->Root();
        if (baseline.kind != RecordState::Active && !isIncluded(baseline.kind)) continue;
        for (const auto& message : baseline.messages) {
            if (!message->IsActive() && !isIncluded(message->state)) continue;
            for (const auto& record : message->templates) list.push_back({baseline, *message, *record});
        }
    }
    return list;
}

}  // namespace Zireru4
