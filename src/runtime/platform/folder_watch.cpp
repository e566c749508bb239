#include "runtime/platform/folder_watch.h"

#include <cerrno>
#include <utility>

#include <boost/filesystem/operations.hpp>
#include <sys/inotify.h>
#include <unistd.h>

#include "runtime/platform/process_info.h"

namespace {

namespace fs = boost::filesystem;

constexpr int kQuestionsWithoutWatches = 100;
constexpr std::uint32_t kGone = IN_DELETE_SELF | IN_MOVE_SELF;
constexpr std::uint32_t kEvents =
    IN_CREATE | IN_CLOSE_WRITE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | kGone;

}  // namespace

FolderWatch& FolderWatch::Instance() {
    static auto* const instance = new FolderWatch;
    return *instance;
}

void FolderWatch::Begin() {
    process_ = CountForks();
    descriptor_ = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    for (const fs::path& folder : std::exchange(folders_, {})) Watch(folder);
}

void FolderWatch::BeginAnewAfterFork() {
    if (questions_ < kQuestionsWithoutWatches || process_ == CountForks()) return;
    Begin();  // the old number may mean another file already: daemons close all that they have inherited
    ++changes_;
}

void FolderWatch::Add(const fs::path& folder) {
    BeginAnewAfterFork();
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
    BeginAnewAfterFork();
    if (questions_ < kQuestionsWithoutWatches && ++questions_ == kQuestionsWithoutWatches) {
        Begin();
        ++changes_;  // nobody has seen what came before
    } else if (descriptor_ < 0 || TakeEvents()) {
        ++changes_;
    }
    const std::uint64_t before = std::exchange(seen, changes_);
    return before != changes_;
}

bool FolderWatch::TakeEvents() {
    alignas(inotify_event) char events[4096];
    bool any = false, isGone = false;
    for (ssize_t size; (size = read(descriptor_, events, sizeof events)) > 0; any = true) {
        for (const char* at = events; at < events + size;) {
            const auto* event = reinterpret_cast<const inotify_event*>(at);
            isGone |= (event->mask & (kGone | IN_IGNORED)) != 0;
            at += sizeof *event + event->len;
        }
    }
    if (isGone) {  // the paths may lead to other folders now
        close(descriptor_);
        Begin();
    }
    return any;
}
