#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

int Zireru4Delegate::GenerateHelp(const std::string& folder, const MsgId& message, const HelpPages& pages,
                                  const std::string& language) {
    return EmptyDelegate::GenerateHelp(folder, message, pages, language);
}

int Zireru4Delegate::GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field,
                                 std::string& path) {
    return EmptyDelegate::GetHelpPath(message, set, field, path);
}

}  // namespace Dunex::Engine
