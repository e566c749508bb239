#pragma once

#include <vector>

#include "zireru4/store/schema_manager.h"

namespace Zireru4 {

/// A template with the message and the baseline that it belongs to.
struct ListedTemplate {
    const SchemaData& baseline;
    const MessageData& message;
    const TemplateData& record;
};
std::vector<ListedTemplate> ListTemplates(const OpenStores& stores, bool includeSetAside);

}  // namespace Zireru4
