#pragma once

#include <dunex/mtf_node.h>

/// Copies a node, the siblings that follow it and everything below them, without the lines of unrecognised
/// sets. Null for null.
Dunex::Engine::MtfNode* CopyTree(const Dunex::Engine::MtfNode* source);
