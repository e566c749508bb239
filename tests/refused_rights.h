#pragma once

#include <cerrno>
#include <cstddef>

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/syscall.h>

/// For a process of a test: from here on nobody changes the rights of files, as on some network drives.
/// Answers false where the system cannot do that.
inline bool RefuseRights() {
    constexpr auto kNumber = BPF_LD | BPF_W | BPF_ABS, kIsEqual = BPF_JMP | BPF_JEQ | BPF_K,
                   kAnswer = BPF_RET | BPF_K;
    sock_filter filter[] = {
        BPF_STMT(kNumber, offsetof(seccomp_data, nr)),
#ifdef SYS_chmod
        BPF_JUMP(kIsEqual, SYS_chmod, 2, 0),
#else
        BPF_JUMP(kIsEqual, SYS_fchmod, 2, 0),
#endif
        BPF_JUMP(kIsEqual, SYS_fchmod, 1, 0),
        BPF_JUMP(kIsEqual, SYS_fchmodat, 0, 1),  // others pass by the next line
        BPF_STMT(kAnswer, SECCOMP_RET_ERRNO | EPERM),
        BPF_STMT(kAnswer, SECCOMP_RET_ALLOW),
    };
    const sock_fprog program{sizeof filter / sizeof *filter, filter};
    return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
           prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}
