#pragma once

#include "legacy/catalogue/mission/records.h"

namespace Legacy {

/// Throws MissionFileError for definitions that would harm whoever works with them: numbers that others use
/// as an index or a bound, and segments without an end. Nobody behind the import looks at these again.
void CheckDefinitions(const Mission::File& file);

}  // namespace Legacy
