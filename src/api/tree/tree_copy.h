#pragma once

#include <dunex/mtf_node.h>

enum class CopyLines : bool { No, Yes };

/// Copies a node, the siblings that follow it and everything below them, on request with the lines of
/// unrecognised sets. Null for null.
Dunex::Engine::MtfNode* CopyTree(const Dunex::Engine::MtfNode* source, CopyLines lines = CopyLines::No);
