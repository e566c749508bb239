#pragma once

#include <string_view>

#include "runtime/ascii.h"

/// Whether the id is that of a legacy catalogue; every other one names a message standard.
inline bool IsLegacyId(std::string_view catalogueId) {
    return !catalogueId.empty() && Ascii::IsDigit(catalogueId.front());
}
