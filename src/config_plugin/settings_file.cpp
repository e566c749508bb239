#include "settings_file.h"

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <system_error>
#include <tuple>
#include <utility>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace {

using Path = std::filesystem::path;

[[noreturn]] void ThrowErrno(const Path& file) {
    throw std::system_error(errno, std::generic_category(), file.string());
}

/// An open file.
class Descriptor {
public:
    Descriptor(const Path& file, int flags, mode_t rights = 0666)
        : number_(::open(file.c_str(), flags | O_CLOEXEC, rights)) {
        if (number_ < 0) ThrowErrno(file);
    }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    ~Descriptor() { ::close(number_); }

    int Number() const { return number_; }

private:
    int number_;
};

/// Keeps other writers out, also those of other processes. The lock ends with the process that holds it.
class WriteLock {
public:
    explicit WriteLock(const Path& settings) : companion_(settings.string() + ".lock", O_RDWR | O_CREAT) {
        while (::flock(companion_.Number(), LOCK_EX) != 0) {
            if (errno != EINTR) ThrowErrno(settings);
        }
    }

private:
    Descriptor companion_;  // stays as a file: who deletes it lets a second writer in
};

void Flush(const Path& fileOrFolder) {
    const Descriptor opened(fileOrFolder, O_RDONLY);
    // EINVAL: a file system that has nothing to flush.
    if (::fsync(opened.Number()) != 0 && errno != EINVAL) ThrowErrno(fileOrFolder);
}

/// All zero when there is no file.
struct stat StateOf(const Path& file) {
    struct stat state = {};
    if (::stat(file.c_str(), &state) != 0 && errno != ENOENT) ThrowErrno(file);
    return state;
}

bool SameState(const struct stat& a, const struct stat& b) {
    const auto key = [](const struct stat& state) {
        return std::tuple(state.st_ino, state.st_size, state.st_mtim.tv_sec, state.st_mtim.tv_nsec);
    };
    return key(a) == key(b);
}

/// For lines that set this path.
auto Sets(const std::string& path) {
    return [&path](const std::string& line) {
        const auto setting = ReadLine(line);
        return setting && setting->first == path;
    };
}

}  // namespace

SettingsFile::SettingsFile(Path file, LogFunction log)
    : file_(std::move(file)), unfinished_(file_.string() + ".new"), log_(log) {}

const Settings& SettingsFile::Read() {
    const struct stat state = StateOf(file_);
    if (SameState(state, state_)) return settings_;

    const bool firstTime = state_.st_ino == 0;
    Settings settings;
    for (const std::string& line : ReadLines()) {
        if (const auto setting = ReadLine(line)) {
            settings.insert_or_assign(setting->first, setting->second);
        } else if (firstTime && !IsRemark(line)) {
            log_("%s: this is no setting: %s", file_.c_str(), line.c_str());
        }
    }
    settings_ = std::move(settings);
    state_ = state;
    return settings_;
}

void SettingsFile::RemoveUnfinished() {
    if (!IsWritable() || !exists(unfinished_)) return;
    const WriteLock lock(file_);
    remove(unfinished_);
}

bool SettingsFile::IsWritable() const {
    return ::access(file_.parent_path().c_str(), W_OK | X_OK) == 0;
}

void SettingsFile::Set(const std::string& path, const Setting& setting) {
    Rewrite([&](Lines& lines) {
        const auto last = std::find_if(lines.rbegin(), lines.rend(), Sets(path));
        (last == lines.rend() ? lines.emplace_back() : *last) = WriteLine(path, setting);
        return true;
    });
}

void SettingsFile::Remove(const std::string& path) {
    Rewrite([&](Lines& lines) { return std::erase_if(lines, Sets(path)) > 0; });
}

void SettingsFile::Create(const Settings& settings) {
    Rewrite([&](Lines& lines) {
        if (std::any_of(lines.begin(), lines.end(), ReadLine)) return false;
        lines.push_back("# Settings of the message engine: <path> = text|number|node <value>");
        for (const auto& [path, setting] : settings) lines.push_back(WriteLine(path, setting));
        return true;
    });
}

template <class Change> void SettingsFile::Rewrite(Change change) {
    const WriteLock lock(file_);
    Lines lines = ReadLines();
    if (change(lines)) Replace(lines);
    state_.st_size = -1;  // the next Read looks again
}

SettingsFile::Lines SettingsFile::ReadLines() const {
    Lines lines;
    if (!exists(file_)) return lines;

    std::ifstream file(file_);
    if (!file) ThrowErrno(file_);
    for (std::string text; std::getline(file, text);) lines.push_back(text);
    if (file.bad()) throw std::system_error(EIO, std::generic_category(), file_.string());
    return lines;
}

void SettingsFile::Replace(const Lines& lines) const {
    try {
        const std::filesystem::file_status old = status(file_);
        // Some network drives refuse to change rights: nobody gets more than he had from the beginning.
        if (exists(old)) {
            const auto rights = static_cast<mode_t>(old.permissions());
            Descriptor(unfinished_, O_WRONLY | O_CREAT, rights | S_IWUSR);
        }
        std::ofstream file(unfinished_);
        std::error_code ignored;
        if (exists(old)) permissions(unfinished_, old.permissions(), ignored);
        for (const std::string& line : lines) file << line << '\n';
        if (!file.flush()) ThrowErrno(unfinished_);
        Flush(unfinished_);
        rename(unfinished_, file_);
    } catch (...) {
        std::error_code ignored;
        remove(unfinished_, ignored);
        throw;
    }
    Flush(file_.parent_path());
}
