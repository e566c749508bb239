#pragma once

#include <cstddef>
#include <cstdint>

#include "zireru4/store/definition/standard.h"
#include "zireru4/store/records.h"

namespace Zireru4 {

/// Raise it with every change of a struct that lies in stores: stores of another layout are not opened, and
/// their baselines imported anew.
inline constexpr std::uint32_t kStoreLayout = 1;

template <class... Stored> inline constexpr std::size_t kTotalSize = (sizeof(Stored) + ...);

}  // namespace Zireru4
