#pragma once

#include <vector>

#include "zireru4/store/schema_manager.h"

namespace Zireru4 {

struct ListedMessage {
    const SchemaData& baseline;
    const MessageData& message;
};
/// As templates belong to them: while an import waits, its new messages stand behind those that are accepted.
std::vector<ListedMessage> ListMessages(const OpenStores& stores);

/// A template with the message and the baseline that it belongs to.
struct ListedTemplate {
    const SchemaData& baseline;
    const MessageData& message;
    const TemplateData& record;
};
std::vector<ListedTemplate> ListTemplates(const OpenStores& stores, bool includeSetAside);

}  // namespace Zireru4
