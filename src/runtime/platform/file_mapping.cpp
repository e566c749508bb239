#include "runtime/platform/file_mapping.h"

#include <algorithm>
#include <cerrno>
#include <utility>
#include <vector>

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "runtime/report.h"

// Addresses are reserved first, without memory behind them. The file lies at their beginning, so that there
// is room for it to grow in place.

namespace {

/// Does not wait for whoever writes into a pipe; that one has no size.
int Open(const boost::filesystem::path& file, int flags) {
    const int descriptor = open(file.c_str(), flags | O_CLOEXEC | O_NONBLOCK, 0666);
    if (descriptor == -1) ThrowSystemError(Here(), "Cannot open '" + file.string() + "'", errno);
    return descriptor;
}

/// Removing the old file first leaves it to those who have it in memory.
int OpenNew(const boost::filesystem::path& file) {
    unlink(file.c_str());
    return Open(file, O_RDWR | O_CREAT | O_EXCL);
}

std::size_t FileSize(int descriptor) {
    struct stat status {};
    if (fstat(descriptor, &status) != 0) ThrowSystemError(Here(), "Cannot read the size of a file", errno);
    return static_cast<std::size_t>(status.st_size);
}

/// Takes the bytes on the disk now: a page that finds no place later would end the process with a signal.
void Lengthen(int descriptor, std::size_t from, std::size_t to) {
    int error;
    do {
        error = posix_fallocate(descriptor, static_cast<off_t>(from), static_cast<off_t>(to - from));
    } while (error == EINTR);
    if (error == 0) return;
    if (ftruncate(descriptor, static_cast<off_t>(from)) != 0) error = errno;
    ThrowSystemError(Here(), "Cannot lengthen a file to " + std::to_string(to) + " bytes", error);
}

/// Null when the process may not have as many.
char* FindAddresses(std::size_t range) {
    void* const start = mmap(nullptr, range, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    return start == MAP_FAILED ? nullptr : static_cast<char*>(start);
}

bool MayHaveAddresses(std::size_t range) {
    char* const start = FindAddresses(range);
    return start && munmap(start, range) == 0;
}

std::size_t PageSize() {
    return static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
}

}  // namespace

FileMapping::FileMapping(const boost::filesystem::path& file, Access access)
    : FileMapping(Open(file, access == Access::Write ? O_RDWR : O_RDONLY), access) {
    const std::size_t size = FileSize(descriptor_);
    Reserve(access == Access::Write ? std::max(size, kMaximumSize) : size, size);
    Map(size);
}

FileMapping::FileMapping(const boost::filesystem::path& file, std::size_t size)
    : FileMapping(OpenNew(file), Access::Write) {
    try {
        Reserve(kMaximumSize, size);
        Resize(size);
    } catch (...) {
        unlink(file.c_str());
        throw;
    }
}

FileMapping::~FileMapping() {
    if (data_) munmap(data_, range_);
    CloseFile();
}

void FileMapping::CloseFile() {
    if (descriptor_ != -1) close(std::exchange(descriptor_, -1));
}

/// Who may have few addresses gets fewer, and as many are left: for the host, and for other files.
void FileMapping::Reserve(std::size_t range, std::size_t least) {
    if (range == 0) return;
    while (range / 2 >= least && !MayHaveAddresses(2 * range)) range /= 2;
    data_ = FindAddresses(range);
    if (!data_) ThrowSystemError(Here(), "No addresses for a file in memory", errno);
    range_ = range;
}

void FileMapping::Resize(std::size_t size) {
    if (size > size_) {
        if (size > range_) ThrowSystemError(Here(), "A file in memory cannot grow further", EFBIG);
        Lengthen(descriptor_, size_, size);
        Map(size);
    } else {
        if (ftruncate(descriptor_, static_cast<off_t>(size)) != 0)
            ThrowSystemError(Here(), "Cannot cut a file", errno);
        size_ = size;
    }
}

/// Puts what is new of the file behind what is mapped already.
void FileMapping::Map(std::size_t size) {
    if (size == 0) return;
    const std::size_t start = size_ / PageSize() * PageSize();
    const int protection = access_ == Access::Write ? PROT_READ | PROT_WRITE : PROT_READ;
    if (mmap(data_ + start, size - start, protection, MAP_SHARED | MAP_FIXED, descriptor_,
             static_cast<off_t>(start)) == MAP_FAILED)
        ThrowSystemError(Here(), "Cannot bring a file into memory", errno);
    size_ = size;
}

void FileMapping::EndWriting() {
    if (access_ == Access::Read) return;
    if (mprotect(data_, size_, PROT_READ) != 0)
        ThrowSystemError(Here(), "Cannot protect a file in memory", errno);
    access_ = Access::Read;
    const std::size_t used = (size_ + PageSize() - 1) / PageSize() * PageSize();
    if (munmap(data_ + used, range_ - used) == 0) range_ = used;  // it does not grow any more
    identity_ = FileIdentity(descriptor_);
    CloseFile();
}

bool FileMapping::IsNamed(const boost::filesystem::path& file) const {
    if (access_ == Access::Write) return identity_.IsAt(file);
    const std::optional<bool> isUnchanged = identity_.IsUnchangedAt(file);
    try {
        return isUnchanged ? *isUnchanged : IsSurelyNamed(file);
    } catch (const ZOLT::Exception&) {
        return CanBeRead();
    }
}

bool FileMapping::IsSurelyNamed(const boost::filesystem::path& file) const try {
    const int descriptor = Open(file, O_RDONLY);
    const bool isUnchanged = identity_.IsUnchangedIn(descriptor);
    close(descriptor);
    return isUnchanged;
} catch (const ZOLT::NotFoundException&) {
    return false;
}

bool FileMapping::CanBeRead() const {
    return madvise(data_, size_, MADV_POPULATE_READ) == 0 || errno != EFAULT;  // old systems cannot tell
}

void FileMapping::ReadFrom(std::size_t start, const std::function<void(std::string_view)>& use) const {
    constexpr std::size_t kPiece = 120 * 1024;  // from 128 KB on, malloc maps new pages each time
    std::vector<char> piece(std::min(size_ - start, kPiece));
    while (start < size_) {
        const ssize_t length = pread(descriptor_, piece.data(), piece.size(), static_cast<off_t>(start));
        if (length < 0 && errno == EINTR) continue;
        if (length < 0) ThrowSystemError(Here(), "Cannot read a file", errno);
        if (length == 0) return;  // somebody has cut it
        use({piece.data(), static_cast<std::size_t>(length)});
        start += static_cast<std::size_t>(length);
    }
}
