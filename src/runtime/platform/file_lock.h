#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string_view>

#include <boost/filesystem/path.hpp>

#include "runtime/platform/file_identity.h"

/// Locks single bytes of one file, between processes and between objects of one process.
///
/// An object is one open file. Its locks end with it, and with the process, however that ends. A forked child
/// shares them, but does not end them when its copy of the object goes.
class FileLock {
public:
    enum class Mode { Shared, Exclusive };
    enum class Links { Followed, Refused };

    /// Opens the file, made when it is missing. Throws boost::interprocess::interprocess_exception, with
    /// errno as native error.
    explicit FileLock(boost::filesystem::path file, Links links = Links::Followed);
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;
    ~FileLock();

    /// Takes a lock, or turns a held one into the other mode. False when another object holds the byte.
    bool TryLock(std::int64_t byte, Mode mode);
    bool LockWithin(std::int64_t byte, Mode mode, std::chrono::milliseconds patience);
    void Lock(std::int64_t byte, Mode mode);  ///< waits
    void Unlock(std::int64_t byte) noexcept;

    const boost::filesystem::path& Path() const { return file_; }
    /// False once the host has closed the file, see FileIdentity. The locks are gone then.
    bool IsOpen() const { return identity_.IsOpenAs(descriptor_); }
    /// The size of the file; none when the path names another one by now.
    std::optional<std::uint64_t> CurrentSize() const;
    bool IsCurrent() const { return CurrentSize().has_value(); }

    /// Appends the whole text with one write call, or nothing of it; 0, or the error number.
    int Append(std::string_view text);

    /// Ends the locks and closes the file before the object goes; 0, or the error number.
    int Close();

private:
    boost::filesystem::path file_;
    int descriptor_;
    FileIdentity identity_;
    int forks_;  ///< of the process that opened the file
};
