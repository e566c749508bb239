#pragma once

#include "store/heap.h"

namespace Zireru4 {

using namespace Store;  // what the structs of a store consist of: Text, List, Ref, ...

}  // namespace Zireru4
