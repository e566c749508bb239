#pragma once

#include <dunex/plain_types.h>

#include "legacy/catalogue/help/page_store.h"
#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

class Catalogue;

/// Describes a message and lists its sets. `definition` is that of hosts, which knows the segments.
void WriteMessagePage(const Catalogue& catalogue, const Model::Class& messageClass,
                      const Model::Message& message, const MESSAGE_DEFINITION_T& definition,
                      PageStore& pages);

}  // namespace Legacy
