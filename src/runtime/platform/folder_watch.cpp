#include "runtime/platform/folder_watch.h"

#include <cerrno>
#include <utility>

#include <pthread.h>
#include <sys/inotify.h>
#include <unistd.h>

namespace {

constexpr std::uint32_t kEvents =
    IN_CREATE | IN_CLOSE_WRITE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_DELETE_SELF | IN_MOVE_SELF;

int forks = 0;  ///< that lie between the first process and this one

}  // namespace

FolderWatch& FolderWatch::Instance() {
    static auto* const instance = new FolderWatch;
    return *instance;
}

FolderWatch::FolderWatch() {
    pthread_atfork(nullptr, nullptr, [] { ++forks; });
    Begin();
}

void FolderWatch::Begin() {
    process_ = forks;
    descriptor_ = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
}

void FolderWatch::BeginAnewAfterFork() {
    if (process_ == forks) return;
    Begin();  // the old number may mean another file already: daemons close all that they have inherited
    ++changes_;
    for (const auto& [number, folder] : std::exchange(folders_, {})) Watch(folder);
}

void FolderWatch::Add(const boost::filesystem::path& folder) {
    BeginAnewAfterFork();
    Watch(folder);
}

void FolderWatch::Watch(const boost::filesystem::path& folder) {
    if (descriptor_ < 0) return;
    const int number = inotify_add_watch(descriptor_, folder.c_str(), kEvents | IN_ONLYDIR);
    if (number >= 0) {
        folders_[number] = folder;
    } else if (errno == ENOENT) {
        ++changes_;  // it may be there next time
    } else {
        close(descriptor_);
        descriptor_ = -1;
    }
}

bool FolderWatch::HasChanged(std::uint64_t& seen) {
    BeginAnewAfterFork();
    if (descriptor_ < 0 || TakeEvents()) ++changes_;
    const std::uint64_t before = std::exchange(seen, changes_);
    return before != changes_;
}

bool FolderWatch::TakeEvents() {
    alignas(inotify_event) char events[4096];
    bool any = false;
    for (ssize_t size; (size = read(descriptor_, events, sizeof events)) > 0; any = true) {
        for (const char* at = events; at < events + size;) {
            const auto* event = reinterpret_cast<const inotify_event*>(at);
            if (event->mask & IN_IGNORED) folders_.erase(event->wd);  // the folder is gone
            at += sizeof *event + event->len;
        }
    }
    return any;
}
