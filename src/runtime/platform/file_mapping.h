#pragma once

#include <cstddef>
#include <functional>
#include <string_view>

#include <boost/filesystem/path.hpp>

#include "runtime/platform/file_identity.h"

/// A file in memory. Its addresses hold until the object goes, also when the file grows; what is written
/// there is in the file for every process.
///
/// Failures throw ZOLT::Exception, a missing file its not-found kind.
class FileMapping {
public:
    enum class Access { Read, Write };

    /// How large a file that is open for writing can grow, if the process may have as many addresses.
    static constexpr std::size_t kMaximumSize = std::size_t{4} << 30;

    FileMapping(const boost::filesystem::path& file, Access access);
    /// A new file of `size` zero bytes, all of them taken on the disk; an old one of that name is removed
    /// first.
    FileMapping(const boost::filesystem::path& file, std::size_t size);
    FileMapping(const FileMapping&) = delete;
    FileMapping& operator=(const FileMapping&) = delete;
    ~FileMapping();

    char* Data() const { return data_; }
    std::size_t Size() const { return size_; }

    /// Lengthens or cuts a file that is open for writing. New bytes are taken on the disk; when it is full,
    /// the file stays as it was.
    void Resize(std::size_t size);
    void EndWriting();  ///< from here on a write ends the process; closes the file
    /// What is in memory stays, whatever becomes of the number that the file had.
    void CloseFile();
    /// The path leads to this file, and nobody has written into it since: cp does so with a backup. While the
    /// path can neither be looked at nor opened, this is so as long as all of the file can be read.
    bool IsNamed(const boost::filesystem::path& file) const;
    /// The same for who must know. Opens the path, and throws when that fails: a look may fail for a moment,
    /// and a network drive may answer it with what was there a few seconds ago.
    bool IsSurelyNamed(const boost::filesystem::path& file) const;
    /// All of the file is in memory, or can be brought there. To read it ends the process otherwise, as when
    /// a network drive is away.
    bool CanBeRead() const;

    /// Hands out the bytes from `start` on, in pieces. To read a large file once, this is much faster than to
    /// go through it in memory, and does not bring it there.
    void ReadFrom(std::size_t start, const std::function<void(std::string_view)>& use) const;

private:
    FileMapping(int descriptor, Access access)
        : descriptor_(descriptor), identity_(descriptor), access_(access) {}
    void Reserve(std::size_t range, std::size_t least);
    void Map(std::size_t size);

    int descriptor_;
    FileIdentity identity_;
    Access access_;
    char* data_ = nullptr;
    std::size_t size_ = 0;
    std::size_t range_ = 0;  ///< how many addresses are reserved
};
