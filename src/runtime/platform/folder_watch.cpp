#include "runtime/platform/folder_watch.h"

#include <cerrno>
#include <csignal>
#include <utility>

#include <boost/filesystem/operations.hpp>
#include <fcntl.h>
#include <sys/inotify.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include "runtime/platform/process_info.h"

namespace {

namespace fs = boost::filesystem;

constexpr int kQuestionsWithoutWatches = 100;
/// Tells the watch from a file of the host that has got its number, after a daemon has closed all that was
/// open. It is the signal that would tell of events, if anybody asked for signals.
constexpr int kMark = SIGPWR;
constexpr std::uint32_t kGone = IN_DELETE_SELF | IN_MOVE_SELF;
constexpr std::uint32_t kEvents =
    IN_CREATE | IN_CLOSE_WRITE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | kGone;

}  // namespace

FolderWatch& FolderWatch::Instance() {
    static auto* const instance = new FolderWatch;
    return *instance;
}

void FolderWatch::Begin() {
    if (IsOurs()) close(descriptor_);
    process_ = CountForks();
    descriptor_ = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    if (fcntl(descriptor_, F_SETSIG, kMark) != 0) close(std::exchange(descriptor_, -1));
    for (const fs::path& folder : std::exchange(folders_, {})) Watch(folder);
}

bool FolderWatch::IsOurs() const {
    return fcntl(descriptor_, F_GETSIG) == kMark;
}

void FolderWatch::BeginAnewWhenLost() {
    const bool isLost = process_ != CountForks() || (descriptor_ >= 0 && !IsOurs());
    if (questions_ < kQuestionsWithoutWatches || !isLost) return;
    Begin();
    ++changes_;
}

void FolderWatch::Add(const fs::path& folder) {
    BeginAnewWhenLost();
    if (questions_ < kQuestionsWithoutWatches) {
        folders_.insert(folder);
    } else {
        Watch(folder);
    }
}

void FolderWatch::Watch(const fs::path& folder) {
    if (descriptor_ < 0) return;
    boost::system::error_code unreadable;
    if (!fs::exists(folder, unreadable)) {
        ++changes_;  // it may be there next time
        return;
    }
    if (!folders_.contains(folder)) WatchWayTo(folder);
    if (WatchFor(kEvents | IN_ONLYDIR, folder)) folders_.insert(folder);
}

void FolderWatch::WatchWayTo(const fs::path& folder) {
    fs::path way;
    for (const fs::path& name : folder) {
        way /= name;
        WatchFor(kGone | IN_DONT_FOLLOW | IN_MASK_ADD, way);
        boost::system::error_code isNone;
        const fs::path target = fs::read_symlink(way, isNone);
        if (!isNone) WatchWayTo(fs::absolute(target, way.parent_path()));
    }
}

bool FolderWatch::WatchFor(std::uint32_t events, const fs::path& path) {
    if (descriptor_ < 0) return false;
    if (inotify_add_watch(descriptor_, path.c_str(), events) >= 0) return true;
    if (errno == ENOENT) {
        ++changes_;  // gone just now
    } else {
        close(std::exchange(descriptor_, -1));
    }
    return false;
}

bool FolderWatch::HasChanged(std::uint64_t& seen) {
    if (!isAnswered_) Ask();
    const std::uint64_t before = std::exchange(seen, changes_);
    return before != changes_;
}

void FolderWatch::Ask() {
    if (questions_ < kQuestionsWithoutWatches && ++questions_ == kQuestionsWithoutWatches) {
        Begin();
        ++changes_;  // nobody has seen what came before
    } else if (descriptor_ < 0 || process_ != CountForks() || HasEvents()) {
        ++changes_;
        BeginAnewWhenLost();
        TakeEvents();
    }
}

/// Takes nothing from the host if the number is his by now.
bool FolderWatch::HasEvents() const {
    int bytes = 0;
    return ioctl(descriptor_, FIONREAD, &bytes) != 0 || bytes > 0;
}

void FolderWatch::TakeEvents() {
    alignas(inotify_event) char events[4096];
    bool isGone = false;
    ssize_t size;
    while ((size = read(descriptor_, events, sizeof events)) > 0) {
        for (const char* at = events; at < events + size;) {
            const auto* event = reinterpret_cast<const inotify_event*>(at);
            isGone |= (event->mask & (kGone | IN_IGNORED)) != 0;
            at += sizeof *event + event->len;
        }
    }
    if (isGone) Begin();  // the paths may lead to other folders now
}
