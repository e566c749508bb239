#include "legacy/back_end/legacy_back_end.h"
#include "legacy/catalogue/help/generate.h"

// Help pages lie in the folder of their catalogue.

namespace Dunex::Engine {

int LegacyBackEnd::GenerateHelp(const std::string&, const MsgId& message, const HelpPages& pages,
                                const std::string&) {
    return Legacy::GenerateHelp(message.zoroId, message.mtfId, message.className, pages.get());
}

Answer<std::string> LegacyBackEnd::GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field) {
    using Legacy::HelpTopic;
    const auto pathOf = [](const MsgId& id, HelpTopic::Kind kind, const std::string& name) {
        return Answer<std::string>{0, Legacy::HelpPathOf(id.zoroId, {kind, id.className, name}).string()};
    };
    if (set) return pathOf(*set, HelpTopic::Set, set->setId);
    if (message) return pathOf(*message, HelpTopic::Message, message->mtfId);
    return pathOf(*field, HelpTopic::Field, field->fieldKey);
}

}  // namespace Dunex::Engine
