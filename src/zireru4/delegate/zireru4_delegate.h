#pragma once

#include "api/back_end/empty_delegate.h"

namespace Dunex::Engine {

/// The back-end of message standards. Not built yet: all operations.
class Zireru4Delegate final : public EmptyDelegate {};

}  // namespace Dunex::Engine
