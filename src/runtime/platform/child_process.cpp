#include "runtime/platform/child_process.h"

#include <cerrno>

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <boost/algorithm/string/join.hpp>

#include "runtime/error_source.h"
#include "runtime/source_location.h"

int RunProgram(const std::vector<std::string>& command) {
    std::vector<char*> texts;
    for (const std::string& text : command) texts.push_back(const_cast<char*>(text.c_str()));
    texts.push_back(nullptr);

    pid_t child = 0;
    if (const int error = posix_spawn(&child, texts.front(), nullptr, nullptr, texts.data(), environ)) {
        throw ZOLT::Exception(Here(), "failed to execute the command " + boost::join(command, " ") +
                                          " , error " + std::to_string(error));
    }
    int status = 0;
    while (waitpid(child, &status, 0) < 0) {
        if (errno != EINTR) ThrowSystemError(Here(), "Cannot wait for " + command.front(), errno);
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}
