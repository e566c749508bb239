#pragma once

#include <string>

#include <dunex/results.h>

#include "api/plain/ownership.h"
#include "shared/message_view/definition_index.h"

namespace Shared {

/// Gives a template its settings, in whatever order they come.
void AddInOrder(Dunex::Engine::MtfTemplate& content, MTF_TEMPLATE_SETTINGS_T* settings);

/// The identifiers of a message's rows, by which settings find their sets in another edition of it.
std::string RowsOf(const DefinitionIndex& message);

/// The template with settings for the rows that the message has now, where it had `formerRows`. What belongs
/// to a set that is gone is left out.
Dunex::Engine::MtfTemplate WithSettingsMoved(const Dunex::Engine::MtfTemplate& content,
                                             const std::string& formerRows, const DefinitionIndex& message);

}  // namespace Shared
