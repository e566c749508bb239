#pragma once

#include <array>
#include <memory>
#include <string_view>

#include <boost/filesystem/path.hpp>

#include <dunex/internal_exception.h>

struct gzFile_s;
struct CloseGzip {
    void operator()(gzFile_s* file) const;
};

struct DamagedGzipFileType {};
using DamagedGzipFile = ZOLT::DerivedException<DamagedGzipFileType>;

/// Reads what a gzip file holds, piece by piece. It counts only when the end was reached: a damaged file
/// shows there at the latest.
class GzipReader {
public:
    /// Throws ZOLT::Exception when the file cannot be opened.
    explicit GzipReader(const boost::filesystem::path& source);

    /// Valid until the next call; empty at the end. Throws DamagedGzipFile, also for what is no gzip file,
    /// and ZOLT::Exception when the file cannot be read.
    std::string_view Next();

private:
    const boost::filesystem::path source_;
    std::unique_ptr<gzFile_s, CloseGzip> file_;  // null after the end
    bool isSound_ = false;                       // known at the end
    std::array<char, 1 << 16> piece_;
};

/// Writes a compressed copy; `target` is replaced by a finished file. Throws ZOLT::Exception.
void GzipFile(const boost::filesystem::path& source, const boost::filesystem::path& target);

/// Writes an uncompressed copy. Throws ZOLT::Exception with the file's name when the source is missing or is
/// no gzip file.
void GunzipFile(const boost::filesystem::path& source, const boost::filesystem::path& target);
