#pragma once

#include <string>

/// Who writes a line of the log.
struct ProcessInfo {
    int processId;
    int threadId;
    int accountNumber;     ///< the user id; -1 when the system does not know the account
    std::string userName;  ///< the user id in digits when the system does not know the account

    static ProcessInfo Current();
};
