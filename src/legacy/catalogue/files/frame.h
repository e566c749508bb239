#pragma once

#include <functional>
#include <string_view>

#include "api/plain/status.h"
#include "legacy/catalogue/files/catalogue.h"

namespace Legacy {

namespace Status = Dunex::Engine::Status;  ///< what operations answer besides 0

/// Thrown by what cannot make its answer, since the catalogue lacks something: no failure for the log.
struct NoAnswer {
    int status;
};

/// What a catalogue was searched for. Throws NoAnswer with the status when there is none.
template <class Found> Found& Require(Found* found, int status) {
    if (!found) throw NoAnswer{status};
    return *found;
}

/// The frame of an operation on one catalogue, which is opened when it is not open yet. The answer of `work`
/// is the operation's status, or that of the NoAnswer that it throws. What fails is logged here, once: a
/// catalogue that cannot be opened answers 10 (cannot be read), 19 (has another id) or 20 (does not exist),
/// an exception -1.
int WithCatalogue(const char* operation, std::string_view id,
                  const std::function<int(const Catalogue&)>& work);

/// The same for what hosts change: copies the settings, lets `work` change the copy, and puts it in place
/// when that answers 0. `afterwards` does what goes with the change, before anybody else can change
/// something.
int ChangeSettings(const char* operation, std::string_view id,
                   const std::function<int(const Catalogue&, Model::Settings&)>& work,
                   const std::function<void()>& afterwards = {});

}  // namespace Legacy
