#pragma once

#include <cstdint>
#include <memory>

class FileLock;

namespace Legacy {

/// Keeps other processes from working on the catalogues. Nobody needs a lock to read, but who opens a
/// catalogue waits until an import has renewed its settings. Who needs both takes that of imports first; a
/// catalogue is opened before that of changes is taken, since opening may import it anew.
class RootLock {
public:
    enum class For : std::int64_t { Changes = 0, Imports = 1 };
    enum class Patience { None, Usual };

    /// Waits up to 20 seconds, then throws. Without patience it tries once: ask the lock whether it is held.
    explicit RootLock(For purpose, Patience patience = Patience::Usual);
    ~RootLock();

    explicit operator bool() const { return isHeld_; }

private:
    std::unique_ptr<FileLock> file_;
    bool isHeld_;
};

}  // namespace Legacy
