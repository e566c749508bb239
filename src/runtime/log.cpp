#include "runtime/log.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdarg>
#include <cstdio>
#include <ctime>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>

#include <boost/filesystem/operations.hpp>
#include <boost/interprocess/exceptions.hpp>

#include "runtime/platform/file_lock.h"
#include "runtime/platform/process_info.h"
#include "runtime/text_codec.h"

// Every message opens the file anew and is one append, which needs no lock: a process that is stopped while
// it holds one would stop all others. Whoever finds the file full locks its first byte and renames it; who
// has waited for that lock sees that the path names another file now, and opens it. Nobody waits long.
//
// A link or a device stays in its place, and what it leads to grows: that belongs to somebody else.

namespace {

constexpr const char* kDefaultFile = "./zolt.syslog";
constexpr std::size_t kLongestLine = 1024;
constexpr std::chrono::milliseconds kPatience(50);
constexpr int kEmptyFileName = -10201;
constexpr int kCannotOpen = -10203;
constexpr int kCannotWrite = -10205;

struct Settings {
    std::string file;  ///< empty until the first message or Log_SetFile
    std::string moduleId = "(no moduleid)";
    unsigned maximumSize = 5'000'000;
    int maximumNumber = 5;
    unsigned nextNumber = 0;
    bool suspended = false;
    std::time_t zoneRead = 0;  ///< each second once: it takes as long as a write
};

/// The log of this process. Never destroyed: the last messages come while the process ends.
Settings& TheLog() {
    static Settings& log = *new Settings;
    return log;
}

std::string FormatV(const char* format, std::va_list arguments) {
    std::va_list again;
    va_copy(again, arguments);
    std::array<char, 512> text;
    const int length = std::vsnprintf(text.data(), text.size(), format, arguments);
    std::string result(text.data(), std::min(static_cast<std::size_t>(std::max(length, 0)), text.size() - 1));
    if (length >= static_cast<int>(text.size())) {
        result.resize(static_cast<std::size_t>(length));
        std::vsnprintf(result.data(), result.size() + 1, format, again);
    }
    va_end(again);
    return result;
}

std::string Format(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    std::string text = FormatV(format, arguments);
    va_end(arguments);
    return text;
}

/// The letter that message texts use for a time zone: Z for UTC, A to M without J to the east, N to Y to the
/// west.
char ZoneLetter(long secondsEast) {
    const int hours = static_cast<int>(secondsEast / 3600);
    if (hours == 0) return 'Z';
    if (hours < 0) return static_cast<char>('M' - hours);
    return static_cast<char>((hours < 10 ? 'A' - 1 : 'A') + hours);
}

std::string TimeStamp() {
    const std::time_t now = std::time(nullptr);
    if (std::exchange(TheLog().zoneRead, now) != now) tzset();
    std::tm local;
    localtime_r(&now, &local);
    char text[30];
    std::strftime(text, sizeof text, "%Y%m%d-%H%M%S", &local);
    return text + std::string(1, ZoneLetter(local.tm_gmtoff));
}

std::string LinePrefix() {
    const ProcessInfo process = ProcessInfo::Current();
    return Format("%s %5d.%-5d %d(%s) %s %u : ", TimeStamp().c_str(), process.processId, process.threadId,
                  process.accountNumber, process.userName.c_str(), TheLog().moduleId.c_str(),
                  TheLog().nextNumber++);
}

/// What the log cannot write into itself.
void Complain(const std::string& message) {
    const ProcessInfo process = ProcessInfo::Current();
    std::fprintf(stderr, "%s %d(%s) %s : %s\n", TimeStamp().c_str(), process.accountNumber,
                 process.userName.c_str(), TheLog().moduleId.c_str(), message.c_str());
}

/// The format takes the file's name and the error text.
void Complain(const char* format, const std::string& file, int errorNumber) {
    const std::string error = std::generic_category().message(errorNumber);
    Complain(Format(format, file.c_str(), Format("(errno=%2d): %s ", errorNumber, error.c_str()).c_str()));
}

/// A message ends within its first line that is too long.
std::string_view CutAtLongLine(std::string_view message) {
    for (std::size_t start = 0; start < message.size();) {
        const std::string_view line = message.substr(start, message.find('\n', start) - start);
        if (line.size() > kLongestLine)
            return message.substr(0, start + CutUtf8(line, kLongestLine - 1).size());
        start += line.size() + 1;
    }
    return message;
}

/// The file becomes copy 1, each copy the next one, and the last copy goes. The maximum may be far beyond the
/// copies that there are: behind a long gap nobody looks for more.
void Rotate(const std::string& file, int maximumNumber) {
    constexpr int kLongestGap = 1000;
    const auto copy = [&](int number) { return Format("%s.%03d", file.c_str(), number); };
    int last = 0;
    for (int number = 1; number < maximumNumber && number - last <= kLongestGap; ++number) {
        boost::system::error_code error;
        if (boost::filesystem::exists(copy(number), error)) last = number;
    }
    std::remove(copy(maximumNumber).c_str());
    for (int number = last; number >= 1; --number)
        std::rename(copy(number).c_str(), copy(number + 1).c_str());
    std::rename(file.c_str(), copy(maximumNumber == 0 ? 0 : 1).c_str());
}

bool MayRotate(const std::string& file) {
    boost::system::error_code error;
    return boost::filesystem::symlink_status(file, error).type() == boost::filesystem::regular_file;
}

int WriteLine(FileLock& file, std::string_view message) {
    std::string line = LinePrefix();
    line += CutAtLongLine(message);
    line += '\n';
    if (const int error = file.Append(line); error != 0) {
        Complain("writing to logfile <%s> failed: %s", TheLog().file, error);
        return kCannotWrite;
    }
    if (const int error = file.Close(); error != 0)
        Complain("Close of log file %s failed with error code %s", TheLog().file, error);
    return 0;
}

int Write(std::string_view message) try {
    const Settings& log = TheLog();
    for (bool rotated = false;;) {
        FileLock file(log.file);
        const std::optional<std::uint64_t> size = file.CurrentSize();
        if (!size) continue;
        // Once for each message: with a maximum of 0 the new file is full, too.
        const bool isFull = !rotated && *size >= log.maximumSize && MayRotate(log.file);
        if (!isFull || !file.LockWithin(0, FileLock::Mode::Exclusive, kPatience)) {
            return WriteLine(file, message);
        }
        if (!file.IsCurrent()) continue;  // somebody else has renamed it
        Rotate(log.file, log.maximumNumber);
        rotated = true;
    }
} catch (const boost::interprocess::interprocess_exception& error) {
    Complain("opening logfile <%s> failed: %s", TheLog().file, error.get_native_error());
    return kCannotOpen;
}

/// Takes the default when the file cannot be opened. Returns 0 or the error number.
int UseFile(const std::string& file) try {
    TheLog().file = file;
    FileLock{file};
    return 0;
} catch (const boost::interprocess::interprocess_exception& error) {
    Complain(Format("Could not use %s as log file - using default %s", file.c_str(), kDefaultFile));
    TheLog().file = kDefaultFile;
    return error.get_native_error();
}

}  // namespace

int Log_Init(const char* moduleId, const char* file, unsigned maximumSize, int maximumNumber) {
    const std::string_view id = moduleId;
    const std::string_view name = id.substr(id.rfind('/') + 1);
    TheLog().moduleId = name.empty() ? "(no moduleid)" : name;
    TheLog().maximumSize = maximumSize;
    TheLog().maximumNumber = maximumNumber;
    TheLog().nextNumber = 0;
    return file ? Log_SetFile(file) : 0;
}

int Log_SetFile(const char* file) {
    if (!*file) return kEmptyFileName;
    const int error = UseFile(file);
    if (error == 0) return 0;
    Complain("changing logfile to <%s> failed: %s", file, error);
    return kCannotOpen;
}

void Log_Suspend() {
    TheLog().suspended = true;
}

void Log_Resume() {
    TheLog().suspended = false;
}

int Log_Write(const char* format, ...) {
    if (TheLog().suspended) return 0;
    if (TheLog().file.empty()) UseFile(kDefaultFile);
    std::va_list arguments;
    va_start(arguments, format);
    const std::string message = FormatV(format, arguments);
    va_end(arguments);
    const int status = Write(message);
    if (status != 0) Complain(message);
    return status;
}

int Log_WriteAt(const SourceLocation& place, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    const std::string message = FormatV(format, arguments);
    va_end(arguments);
    return Log_Write("%s %s %d: %s", place.file, place.revision, place.line, message.c_str());
}
