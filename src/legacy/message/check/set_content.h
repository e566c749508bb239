#pragma once

#include <vector>

#include "legacy/message/processing.h"

namespace Legacy {

/// What is wrong with the fields of one set of a tree, by the options of ValidateMsg: with code, field and
/// component.
std::vector<Finding> CheckSetContent(const OpenMessage& message, const Shared::IndexedSet& set,
                                     const Dunex::Engine::MtfNode* fields, int options);

}  // namespace Legacy
