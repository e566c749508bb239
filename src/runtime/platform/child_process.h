#pragma once

#include <string>
#include <vector>

/// Runs a program with arguments, without a shell, and waits for its end. Answers its exit status; 128 and
/// the signal for one that was killed; 0 also in a host that ignores SIGCHLD, where nobody learns how it
/// ended. Throws ZOLT::Exception when it cannot be started.
int RunProgram(const std::vector<std::string>& command);
