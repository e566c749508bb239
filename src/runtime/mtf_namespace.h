#pragma once

#include <optional>
#include <string_view>

#include <dunex/identifiers.h>

/// What the namespace of a message standard, or of one of its messages, says. None when it has none of the
/// known forms.
std::optional<Dunex::Engine::SchemaReference> ReadMtfNamespace(std::string_view text);
