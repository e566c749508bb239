#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

#include "legacy/catalogue/files/catalogue.h"

namespace Legacy {

/// Why a catalogue cannot be opened. Without a text the log says it already.
class CannotOpenCatalogue : public std::runtime_error {
public:
    enum Status { kUnreadable = 10, kOtherId = 19, kMissing = 20 };

    CannotOpenCatalogue(Status why, const std::string& text) : std::runtime_error(text), status(why) {}

    Status status;
};

/// The catalogues that this process has open, each since the first question about it.
class OpenCatalogues {
public:
    static OpenCatalogues& Instance();

    /// Throws CannotOpenCatalogue. Definitions that cannot be read, as after an update of the engine, are
    /// imported anew from the mission file that lies in the catalogue's folder. Who keeps the pointer goes on
    /// with the same definitions, whatever happens to the files.
    std::shared_ptr<Catalogue> Get(std::string_view id);

    /// Takes over what other processes have changed.
    void Refresh();
    void Close(std::string_view id);
    void CloseAll();

private:
    std::shared_ptr<Catalogue> Open(const std::string& id);

    std::map<std::string, std::shared_ptr<Catalogue>, std::less<>> open_;
    /// When to import them anew again: what was in the way may have passed.
    std::map<std::string, std::chrono::steady_clock::time_point> unreadable_;
    std::uint64_t seenChanges_ = 0;  ///< of FolderWatch
};

}  // namespace Legacy
