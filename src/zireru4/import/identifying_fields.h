#pragma once

#include "zireru4/store/definition/standard.h"
#include "zireru4/store/records.h"

namespace Zireru4 {

/// Notes by which fields texts tell that they are messages of the standard. Messages of other imports into
/// the baseline keep theirs.
void AddIdentifyingFields(SchemaData& baseline, const Definition::Standard& standard);

}  // namespace Zireru4
