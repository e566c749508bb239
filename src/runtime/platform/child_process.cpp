#include "runtime/platform/child_process.h"

#include <cerrno>

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "runtime/error_source.h"
#include "runtime/source_location.h"

int RunProgram(const boost::filesystem::path& program, const std::vector<std::string>& arguments) {
    std::vector<char*> texts{const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments) texts.push_back(const_cast<char*>(argument.c_str()));
    texts.push_back(nullptr);

    pid_t child = 0;
    if (const int error = posix_spawn(&child, program.c_str(), nullptr, nullptr, texts.data(), environ)) {
        ThrowSystemError(Here(), "failed to execute the command " + program.string(), error);
    }
    int status = 0;
    while (waitpid(child, &status, 0) < 0) {
        if (errno != EINTR) ThrowSystemError(Here(), "Cannot wait for " + program.string(), errno);
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}
