#include <dunex/functions.h>

#include "api/calls/check.h"
#include "api/dispatch/delegator.h"

namespace Dunex::Engine {

void GenerateHelp(const std::string& folder, const MsgId& message, const HelpPages& pages,
                  const std::string& language) {
    Delegator::Instance().GenerateHelp(folder, message, pages, language);
}

std::string GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field) {
    std::string path;
    const int status = Delegator::Instance().GetHelpPath(message, set, field, path);
    Check(status < 0, 40009, "GetHelpPath", status);
    return path;
}

void SetErrorString(unsigned int code, const char* text) {
    Delegator::Instance().SetErrorString(code, text);
}

std::string Version() {
    return "1.0";
}

}  // namespace Dunex::Engine
