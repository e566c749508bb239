#include "runtime/platform/child_process.h"

#include <cerrno>
#include <csignal>

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <boost/algorithm/string/join.hpp>

#include "runtime/report.h"

int RunProgram(const std::vector<std::string>& command) {
    std::vector<char*> texts;
    for (const std::string& text : command) texts.push_back(const_cast<char*>(text.c_str()));
    texts.push_back(nullptr);

    // Servers ignore SIGCHLD. The program would do so, too, and could not wait for its own.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGCHLD);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);

    // Without a standard stream the program would print into a file that it opens.
    posix_spawn_file_actions_t streams;
    posix_spawn_file_actions_init(&streams);
    for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) {
        const int flags = fcntl(stream, F_GETFD);
        const bool isInherited = flags != -1 && !(flags & FD_CLOEXEC);
        if (!isInherited) posix_spawn_file_actions_addopen(&streams, stream, "/dev/null", O_RDWR, 0);
    }

    pid_t child = 0;
    const int error = posix_spawn(&child, texts.front(), &streams, &attributes, texts.data(), environ);
    posix_spawn_file_actions_destroy(&streams);
    posix_spawnattr_destroy(&attributes);
    if (error != 0) {
        throw ZOLT::Exception(Here(), "failed to execute the command " + boost::join(command, " ") +
                                          " , error " + std::to_string(error));
    }
    int status = 0;
    while (waitpid(child, &status, 0) < 0) {
        if (errno == ECHILD) return 0;  // the system has dropped the status, since the host ignores SIGCHLD
        if (errno != EINTR) ThrowSystemError(Here(), "Cannot wait for " + command.front(), errno);
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}
