#pragma once

#include <functional>
#include <string_view>

#include "legacy/catalogue/files/catalogue.h"

namespace Legacy {

/// The frame of an operation on one catalogue, which is opened when it is not open yet. The answer of `work`
/// is the operation's status. What fails is logged here, once: a catalogue that cannot be opened answers 10
/// (cannot be read), 19 (has another id) or 20 (does not exist), an exception -1.
int WithCatalogue(const char* operation, std::string_view id,
                  const std::function<int(const Catalogue&)>& work);

/// The same for what hosts change: copies the settings, lets `work` change the copy, and puts it in place
/// when that answers 0. `afterwards` does what goes with the change, before anybody else can change
/// something.
int ChangeSettings(const char* operation, std::string_view id,
                   const std::function<int(const Catalogue&, Model::Settings&)>& work,
                   const std::function<void()>& afterwards = {});

}  // namespace Legacy
