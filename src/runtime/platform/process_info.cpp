#include "runtime/platform/process_info.h"

#include <array>

#include <pthread.h>
#include <pwd.h>
#include <unistd.h>

#include "runtime/text_codec.h"

namespace {

int forks = 0;
[[maybe_unused]] const int watched = pthread_atfork(nullptr, nullptr, [] { ++forks; });

struct Ids {
    int forks = -1;
    int process = 0;
    int thread = 0;
};

/// An account as the log names it. Without destructor: the last lines are written while the process ends.
struct Account {
    uid_t id = static_cast<uid_t>(-1);
    int number = -1;
    char name[256] = "";
};

Account LookUp(uid_t id) {
    std::array<char, 4096> texts;
    struct passwd entry, *found = nullptr;
    const bool known = getpwuid_r(id, &entry, texts.data(), texts.size(), &found) == 0 && found;
    Account account{id, known ? static_cast<int>(id) : -1};
    CopyText(account.name, known ? found->pw_name : std::to_string(id));
    return account;
}

}  // namespace

int CountForks() {
    return forks;
}

ProcessInfo ProcessInfo::Current() {
    thread_local Ids ids;
    if (ids.forks != forks) ids = {forks, getpid(), gettid()};

    // Remembered, because the system may have to ask another machine for it.
    thread_local Account account;
    if (account.id != geteuid()) account = LookUp(geteuid());
    return {ids.process, ids.thread, account.number, account.name};
}
