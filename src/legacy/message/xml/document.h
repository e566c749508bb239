#pragma once

#include "legacy/catalogue/model/catalogue.h"
#include "shared/message_view/message_view.h"

namespace Legacy {

class Catalogue;

/// A message for code that serves both back-ends. It lasts as long as the catalogue is open.
Shared::MessageView ViewOf(const Catalogue& catalogue, const Model::Message& message);

}  // namespace Legacy
