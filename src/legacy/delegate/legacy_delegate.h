#pragma once

#include "api/back_end/delegate.h"

namespace Dunex::Engine {

/// The back-end of legacy catalogues. Not built yet: all operations.
class LegacyDelegate final : public Delegate {};

}  // namespace Dunex::Engine
