#pragma once

#include <functional>

#include "legacy/message/processing.h"

namespace Legacy {

/// Judges the fields of one set of a tree, by the options of ValidateMsg. `report` gets each finding with
/// code, field and component; it may throw to end the check.
void CheckSetContent(const OpenMessage& message, const Shared::IndexedSet& set,
                     const Dunex::Engine::MtfNode* fields, int options,
                     const std::function<void(Finding)>& report);

}  // namespace Legacy
