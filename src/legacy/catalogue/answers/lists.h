#pragma once

#include <boost/shared_ptr.hpp>

#include <dunex/results.h>

#include "api/plain/ownership.h"
#include "legacy/catalogue/files/catalogue.h"

// Lists of catalogues and messages for hosts, and saving what a host has changed in them.

namespace Legacy {

/// A catalogue with its messages. One that waits to be accepted counts as available: a host that saves the
/// entry accepts it.
boost::shared_ptr<Dunex::Engine::MtfMfmLmcList> DescribeCatalogue(const Catalogue& catalogue, int state);

/// All that were accepted. One that cannot be read costs a line in the log.
Dunex::Engine::CatalogueList DescribeCatalogues();

/// Writes what differs, then removes the catalogues that are marked as deleted. Answers -1 when something
/// could not be saved; the rest is. A catalogue that is gone costs a line in the log.
int SaveCatalogues(const Dunex::Engine::CatalogueList& catalogues);

/// The ids of the catalogues that are on offer.
Owned<TEXT_LIST_T> ListAvailableCatalogues();

/// The messages that are valid now.
Owned<MTF_MESSAGE_LIST_T> ListValidMessages(const Catalogue& catalogue);

}  // namespace Legacy
