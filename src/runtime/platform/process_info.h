#pragma once

#include <string>

/// How many forks lead to this process. Tells it from its parent as the process id does, without a system
/// call.
int CountForks();

/// Who writes a line of the log.
struct ProcessInfo {
    int processId;
    int threadId;
    int accountNumber;     ///< the user id; -1 when the system does not know the account
    std::string userName;  ///< the user id in digits when the system does not know the account

    static ProcessInfo Current();
};
