#pragma once

#include <string_view>

namespace Legacy {

/// Removes a catalogue with all that belongs to it. One that does not exist is removed already: 0. Otherwise
/// -1, with a line in the log.
int RemoveCatalogue(std::string_view id);

/// Removes the catalogues that hosts have marked as deleted; false when one stays.
bool RemoveDeletedCatalogues();

}  // namespace Legacy
