#pragma once

#include <dunex/results.h>

#include "api/plain/ownership.h"

namespace Shared {

/// Gives a template its settings, in whatever order they come.
void AddInOrder(Dunex::Engine::MtfTemplate& content, MTF_TEMPLATE_SETTINGS_T* settings);

}  // namespace Shared
