#pragma once

#include <memory>
#include <string_view>

#include <dunex/results.h>

namespace Shared {

/// The templates in a text of the binary form that was written before XML. What follows a damaged place is
/// missing, with a line in the log.
std::unique_ptr<Dunex::Engine::MtfTemplateFile> ReadOldTemplates(std::string_view text);

}  // namespace Shared
