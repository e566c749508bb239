#include "legacy/catalogue/files/root_lock.h"

#include <boost/filesystem/operations.hpp>

#include "legacy/catalogue/files/root_folder.h"
#include "runtime/platform/file_lock.h"
#include "runtime/source_location.h"

namespace Legacy {
namespace {

constexpr std::chrono::seconds kPatience{20};

}  // namespace

RootLock::RootLock(For purpose, Patience patience) {
    boost::filesystem::create_directories(RootFolder());
    file_ = std::make_unique<FileLock>(RootFolder() / "zoro.lock");
    const auto time = patience == Patience::Usual ? kPatience : std::chrono::seconds(0);
    isHeld_ = file_->LockWithin(static_cast<std::int64_t>(purpose), FileLock::Mode::Exclusive, time);
    if (!isHeld_ && patience == Patience::Usual) throw ZOLT::Exception(Here(), "Timed out getting lock");
}

RootLock::~RootLock() = default;

}  // namespace Legacy
