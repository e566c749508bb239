#pragma once

#include <exception>
#include <stdexcept>
#include <utility>

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <boost/filesystem/operations.hpp>

/// A process that runs beside the test. What it needs of locks and files it opens itself: a forked process
/// shares those of the test.
class ChildProcess {
public:
    template <class Work> explicit ChildProcess(Work work) : id_(fork()) {
        if (id_ != 0) return;
        try {
            work();
            _exit(0);
        } catch (const std::exception&) {
            _exit(1);
        }
    }
    ChildProcess(ChildProcess&& other) noexcept : id_(std::exchange(other.id_, 0)) {}
    ~ChildProcess() {
        if (id_ != 0) Kill();
    }

    void Kill() {
        kill(id_, SIGKILL);
        Succeeds();
    }

    /// Waits for the end; true when `work` has returned.
    bool Succeeds() {
        int status = 0;
        return waitpid(std::exchange(id_, 0), &status, 0) > 0 && WIFEXITED(status) &&
               WEXITSTATUS(status) == 0;
    }

private:
    pid_t id_;
};

/// Throws when another process does the same at the same time. `mark` is a path that nobody else uses.
inline void BeAlone(const boost::filesystem::path& mark) {
    if (!create_directory(mark)) throw std::runtime_error("not alone");
    boost::filesystem::remove(mark);
}
