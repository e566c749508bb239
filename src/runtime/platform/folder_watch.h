#pragma once

#include <cstdint>
#include <ctime>
#include <set>
#include <utility>

#include <boost/filesystem/path.hpp>

/// Tells whether anything has happened in some folders: a file was written, replaced or removed, by
/// whatever process. Who has many files open asks this first, and looks at them only when it says so.
///
/// Ending a watch takes the system longer than reading a message. So a process looks at its files each time
/// at first, and has watches only when it asks often.
class FolderWatch {
public:
    /// The one of this process.
    static FolderWatch& Instance();

    /// While it lives, all who ask get one answer of the system.
    class OneAnswer {
    public:
        OneAnswer() {
            Instance().Ask();
            Instance().isAnswered_ = true;
        }
        OneAnswer(const OneAnswer&) = delete;
        OneAnswer& operator=(const OneAnswer&) = delete;
        ~OneAnswer() { Instance().isAnswered_ = false; }
    };

    /// Watches the folder from now on. Add it before you open its files: then no change is missed.
    void Add(const boost::filesystem::path& folder);

    /// True when something has happened since the caller asked last, and always when the system cannot tell.
    /// The caller keeps `seen`, which begins with 0.
    bool HasChanged(std::uint64_t& seen);

    /// Lets `look` see to it when something has happened, and once a second in any case: the system does not
    /// tell what other machines change on a network drive. When that throws, the next call asks it again.
    template <class Look> void WhenChanged(std::uint64_t& seen, Look look) {
        const std::time_t now = std::time(nullptr);
        if (std::exchange(lastSecond_, now) != now) ++changes_;
        if (!HasChanged(seen)) return;
        try {
            look();
        } catch (...) {
            seen = 0;
            throw;
        }
    }

private:
    FolderWatch() = default;
    void Ask();
    void Begin();
    /// False once the number means a file of the host.
    bool IsOurs() const;
    /// A child process has the descriptor of its parent, and would take his events.
    void BeginAnewWhenLost();
    void Watch(const boost::filesystem::path& folder);
    /// Folders and links above it: when one goes, the path may lead elsewhere.
    void WatchWayTo(const boost::filesystem::path& folder);
    bool WatchFor(std::uint32_t events, const boost::filesystem::path& path);
    bool HasEvents() const;
    void TakeEvents();

    int questions_ = 0;    ///< until the watches begin
    int descriptor_ = -1;  ///< of inotify; -1 before that, and when the system has no more
    int process_ = 0;
    std::uint64_t changes_ = 1;
    bool isAnswered_ = false;
    std::time_t lastSecond_ = 0;
    std::set<boost::filesystem::path> folders_;
};
