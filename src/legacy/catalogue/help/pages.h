#pragma once

#include <dunex/plain_types.h>

#include "legacy/catalogue/help/page_store.h"
#include "legacy/catalogue/model/catalogue.h"

// The help pages about a message, a file for each kind. Pages of sets and fields that the store has already
// are not made again.

namespace Legacy {

class Catalogue;

/// Describes a message and lists its sets. `definition` is that of hosts, which knows the segments.
void WriteMessagePage(const Catalogue& catalogue, const Model::Class& messageClass,
                      const Model::Message& message, const MESSAGE_DEFINITION_T& definition,
                      PageStore& pages);

/// Describes a set and lists its fields. Those that repeat have a list of their own, on a page of their own.
void WriteSetPage(const Model::Set& set, PageStore& pages);
void WriteRepetitionPage(const Model::Set& set, PageStore& pages);

/// Describes a field: what it is for, how long it may be, and which values are legal. The components of a
/// composite field get pages of their own, before it.
void WriteFieldPages(const Catalogue& catalogue, const Model::Field& field, PageStore& pages);

}  // namespace Legacy
