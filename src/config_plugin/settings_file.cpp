#include "settings_file.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fstream>
#include <optional>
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
    Descriptor(const Path& file, int flags) : number_(::open(file.c_str(), flags | O_CLOEXEC, 0666)) {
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

void WriteAll(const Descriptor& file, std::string_view content, const Path& name) {
    while (!content.empty()) {
        const ssize_t written = ::write(file.Number(), content.data(), content.size());
        if (written < 0 && errno != EINTR) ThrowErrno(name);
        if (written > 0) content.remove_prefix(static_cast<std::size_t>(written));
    }
}

void Flush(const Descriptor& file, const Path& name) {
    // EINVAL: a file system that has nothing to flush.
    if (::fsync(file.Number()) != 0 && errno != EINVAL) ThrowErrno(name);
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

}  // namespace

struct SettingsFile::Line {
    std::string text;
    std::optional<std::pair<std::string, Setting>> setting;
};

SettingsFile::SettingsFile(Path file, LogFunction log)
    : file_(std::move(file)), unfinished_(file_.string() + ".new"), log_(log) {}

const Settings& SettingsFile::Read() {
    const struct stat state = StateOf(file_);
    if (SameState(state, state_)) return settings_;

    const bool firstTime = state_.st_ino == 0;
    Settings settings;
    for (const Line& line : ReadLines()) {
        if (line.setting) settings.insert_or_assign(line.setting->first, line.setting->second);
        if (firstTime && !line.setting && !IsRemark(line.text)) {
            log_("%s: this is no setting: %s", file_.c_str(), line.text.c_str());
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
        const auto last = std::find_if(lines.rbegin(), lines.rend(), [&](const Line& line) {
            return line.setting && line.setting->first == path;
        });
        Line& line = last == lines.rend() ? lines.emplace_back() : *last;
        line.text = WriteLine(path, setting);
        return true;
    });
}

void SettingsFile::Remove(const std::string& path) {
    Rewrite([&](Lines& lines) {
        return std::erase_if(
                   lines, [&](const Line& line) { return line.setting && line.setting->first == path; }) > 0;
    });
}

void SettingsFile::Create(const Settings& settings) {
    Rewrite([&](Lines& lines) {
        const auto isSetting = [](const Line& line) { return line.setting.has_value(); };
        if (std::any_of(lines.begin(), lines.end(), isSetting)) return false;
        lines.push_back({"# Settings of the message engine: <path> = text|number|node <value>", {}});
        for (const auto& [path, setting] : settings) lines.push_back({WriteLine(path, setting), {}});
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
    for (std::string text; std::getline(file, text);) lines.push_back({text, ReadLine(text)});
    if (file.bad()) throw std::system_error(EIO, std::generic_category(), file_.string());
    return lines;
}

void SettingsFile::Replace(const Lines& lines) const {
    std::string content;
    for (const Line& line : lines) content += line.text + '\n';

    try {
        const Descriptor file(unfinished_, O_WRONLY | O_CREAT | O_TRUNC);
        const struct stat old = StateOf(file_);
        if (old.st_ino != 0 && ::fchmod(file.Number(), old.st_mode & 07777) != 0) ThrowErrno(unfinished_);
        WriteAll(file, content, unfinished_);
        Flush(file, unfinished_);
        rename(unfinished_, file_);
    } catch (...) {
        std::error_code ignored;
        remove(unfinished_, ignored);
        throw;
    }
    Flush(Descriptor(file_.parent_path(), O_RDONLY | O_DIRECTORY), file_);
}
