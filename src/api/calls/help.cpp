/*
 * Writes help pages and finds their paths through the back-end of the element in question, hands
 * changed error texts to the dispatcher and tells the version.
 */
#include <dunex/functions.h>

#include "api/calls/check.h"
#include "api/dispatch/dispatcher.h"
#include "runtime/own_exceptions.h"

namespace Dunex::Engine {

void GenerateHelp(const std::string& folder, const MsgId& message, const HelpPages& pages,
                  const std::string& language) {
    WithOwnExceptions(
        [&] { Dispatcher::Call()->BackEndOf(message).GenerateHelp(folder, message, pages, language); });
}

std::string GetHelpPath(const MsgId* message, const SetId* set, const FieldId* field) {
    // The first id that is not null chooses the back-end, in the order message, set, field. With a
    // set and a field given, the set decides.
    const MsgId* const first = message ? message : set ? set : static_cast<const MsgId*>(field);
    const auto [status, path] = WithOwnExceptions(
        [&] { return Dispatcher::Call()->BackEndOf(first).GetHelpPath(message, set, field); });
    Check(status < 0, 40009, status);
    return path;
}

void SetErrorString(unsigned int code, const char* text) {
    Dispatcher::Call()->SetErrorString(code, text);
}

std::string Version() {
    return DUNEX_VERSION;
}

}  // namespace Dunex::Engine
