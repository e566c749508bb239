#pragma once

#include <cstdint>

/// What hosts have decided about a message or catalogue: MtfMfmMessageTree::state and the like.
enum class RecordState : std::int32_t { Active = 1, SetAside = 2, Deleted = 3 };
