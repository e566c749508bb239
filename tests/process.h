#pragma once

#include <csignal>
#include <exception>
#include <iostream>
#include <stdexcept>
#include <utility>

#include <boost/filesystem/operations.hpp>
#include <dunex/exception.h>
#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

/// A part of a test that runs in a process of its own. What it needs of locks, files and stores it opens
/// itself: a child shares those that its parent has open.
class Process {
public:
    template <class Work> explicit Process(Work work) : id_(fork()) {
        if (id_ != 0) return;
        try {
            work();
        } catch (const Dunex::Engine::Exception& error) {  // its text is mostly empty
            std::cerr << "A process of the test ends: " << error.function << " throws " << error.code
                      << std::endl;
            _exit(2);
        } catch (const std::exception& error) {
            std::cerr << "A process of the test ends: " << error.what() << std::endl;
            _exit(2);
        }
        _exit(testing::Test::HasFailure() ? 1 : 0);
    }
    Process(Process&& other) noexcept : id_(std::exchange(other.id_, -1)) {}
    ~Process() { Kill(); }

    /// False also when it has ended with a failure.
    bool IsRunning() const {
        siginfo_t end{};
        return waitid(P_PID, static_cast<id_t>(id_), &end, WEXITED | WNOHANG | WNOWAIT) == 0 &&
               end.si_pid == 0;
    }
    /// True when it has ended without a failure.
    bool Succeeds() {
        int status = -1;
        if (id_ > 0) waitpid(id_, &status, 0);
        id_ = -1;
        return WIFEXITED(status) && WEXITSTATUS(status) == 0;
    }
    void Kill() {
        if (id_ <= 0) return;
        kill(id_, SIGKILL);
        waitpid(id_, nullptr, 0);
        id_ = -1;
    }

private:
    pid_t id_;
};

/// From now on the rights of files count for this process, as they do for all accounts but root.
inline void ObeyRightsOfFiles() {
    __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct none[_LINUX_CAPABILITY_U32S_3]{};
    if (syscall(SYS_capset, &header, none) != 0) throw std::runtime_error("cannot give up rights");
}

/// Something for which one process waits and which another one gives.
class Signal {
public:
    Signal() {
        if (pipe(ends_) != 0) std::terminate();
    }
    Signal(const Signal&) = delete;
    Signal& operator=(const Signal&) = delete;
    ~Signal() {
        close(ends_[0]);
        close(ends_[1]);
    }

    void Give() {
        if (write(ends_[1], "x", 1) != 1) std::terminate();
    }
    void Await() {
        char given;
        if (read(ends_[0], &given, 1) != 1) std::terminate();
    }

private:
    int ends_[2];
};

/// Throws when another process does the same at the same time. `mark` is a path that nobody else uses.
inline void BeAlone(const boost::filesystem::path& mark) {
    if (!create_directory(mark)) throw std::runtime_error("not alone");
    boost::filesystem::remove(mark);
}
