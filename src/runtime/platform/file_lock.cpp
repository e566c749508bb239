#include "runtime/platform/file_lock.h"

#include <cerrno>
#include <string>
#include <thread>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <boost/interprocess/exceptions.hpp>

#include "runtime/platform/process_info.h"

// Locks of the open file description. The older kind belongs to the process: a second object of the same
// process would get the lock too, and closing any descriptor of the file would end it.

namespace {

/// Names the file, which the exceptions of Boost do not.
class LockError : public boost::interprocess::interprocess_exception {
public:
    LockError(const boost::filesystem::path& file, int errorNumber)
        : interprocess_exception(errorNumber),
          message_("Cannot lock '" + file.string() + "': " + interprocess_exception::what()) {}

    const char* what() const noexcept override { return message_.c_str(); }

private:
    std::string message_;
};

/// Calls fcntl for `length` bytes, all when 0. Returns 0 or the error number.
int SetLock(int descriptor, int command, int type, std::int64_t byte, std::int64_t length) {
    struct flock request {};
    request.l_type = static_cast<short>(type);
    request.l_whence = SEEK_SET;
    request.l_start = byte;
    request.l_len = length;
    int result;
    do {
        result = fcntl(descriptor, command, &request);
    } while (result == -1 && errno == EINTR);
    return result == -1 ? errno : 0;
}

int TypeOf(FileLock::Mode mode) {
    return mode == FileLock::Mode::Shared ? F_RDLCK : F_WRLCK;
}

}  // namespace

FileLock::FileLock(boost::filesystem::path file, Links links)
    : file_(std::move(file)),
      descriptor_(open(file_.c_str(),
                       O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC | (links == Links::Refused ? O_NOFOLLOW : 0),
                       0666)),
      identity_(descriptor_), forks_(CountForks()) {
    if (descriptor_ == -1) throw LockError(file_, errno);
}

FileLock::~FileLock() {
    Close();
}

bool FileLock::TryLock(std::int64_t byte, Mode mode) {
    const int error = SetLock(descriptor_, F_OFD_SETLK, TypeOf(mode), byte, 1);
    if (error != 0 && error != EAGAIN && error != EACCES) throw LockError(file_, error);
    return error == 0;
}

bool FileLock::LockWithin(std::int64_t byte, Mode mode, std::chrono::milliseconds patience) {
    const auto deadline = std::chrono::steady_clock::now() + patience;
    while (!TryLock(byte, mode)) {
        if (std::chrono::steady_clock::now() >= deadline) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

void FileLock::Lock(std::int64_t byte, Mode mode) {
    const int error = SetLock(descriptor_, F_OFD_SETLKW, TypeOf(mode), byte, 1);
    if (error != 0) throw LockError(file_, error);
}

void FileLock::Unlock(std::int64_t byte) noexcept {
    if (IsOpen()) SetLock(descriptor_, F_OFD_SETLK, F_UNLCK, byte, 1);
}

std::optional<std::uint64_t> FileLock::CurrentSize() const {
    return identity_.SizeAt(file_);
}

int FileLock::Append(std::string_view text) {
    ssize_t written;
    do {
        written = write(descriptor_, text.data(), text.size());
    } while (written == -1 && errno == EINTR);
    if (written == -1) return errno;
    if (static_cast<std::size_t>(written) == text.size()) return 0;

    // The disk is full. Half a line would swallow the beginning of the next one.
    const off_t end = lseek(descriptor_, 0, SEEK_CUR);
    return ftruncate(descriptor_, end - written) == 0 ? ENOSPC : errno;
}

int FileLock::Close() {
    if (!IsOpen()) return 0;
    // A child that was forked meanwhile keeps the file open, and with it locks that are not ended here.
    if (forks_ == CountForks()) SetLock(descriptor_, F_OFD_SETLK, F_UNLCK, 0, 0);
    const int result = close(descriptor_);
    descriptor_ = -1;
    return result == 0 ? 0 : errno;
}
