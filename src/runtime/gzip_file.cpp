#include "runtime/gzip_file.h"

#include <cerrno>
#include <fstream>
#include <new>

#include <boost/filesystem/operations.hpp>
#include <zlib.h>

#include "runtime/files.h"
#include "runtime/platform/file_mapping.h"
#include "runtime/report.h"

namespace fs = boost::filesystem;

void CloseGzip::operator()(gzFile_s* file) const {
    gzclose(file);
}

namespace {

using OpenGzip = std::unique_ptr<gzFile_s, CloseGzip>;

OpenGzip Open(const fs::path& file, const char* mode) {
    OpenGzip opened(gzopen(file.c_str(), mode));
    if (!opened) ThrowSystemError(Here(), "Cannot open '" + file.string() + "'", errno);
    return opened;
}

}  // namespace

GzipReader::GzipReader(const fs::path& source) : source_(source) {
    RequireFile(source);
    file_ = Open(source, "rb");
}

std::string_view GzipReader::Next() {
    if (file_) {
        const int length = gzread(file_.get(), piece_.data(), static_cast<unsigned>(piece_.size()));
        int error = Z_OK;
        gzerror(file_.get(), &error);
        if (error == Z_ERRNO) ThrowSystemError(Here(), "Cannot read '" + source_.string() + "'", errno);
        if (error == Z_MEM_ERROR) throw std::bad_alloc();
        const bool isPlain = gzdirect(file_.get());  // Such a file is passed through as it is.
        // That a file was cut is told once: with the last that it holds, or when it is closed.
        isSound_ = error == Z_OK && !isPlain;
        if (isSound_ && length > 0) return {piece_.data(), static_cast<std::size_t>(length)};
        isSound_ = gzclose(file_.release()) == Z_OK && isSound_;
    }
    if (!isSound_) {
        throw DamagedGzipFile(Here(), "'" + source_.string() + "' is no gzip file or a damaged one");
    }
    return {};
}

void GzipFile(const fs::path& source, const fs::path& target) {
    const FileMapping content(source, FileMapping::Access::Read);
    WriteSafely(target, [&](const fs::path& beside) {
        OpenGzip file = Open(beside, "wb");
        bool written = true;
        content.ReadFrom(0, [&](std::string_view piece) {
            written = written && gzfwrite(piece.data(), 1, piece.size(), file.get()) == piece.size();
        });
        if (gzclose(file.release()) != Z_OK || !written)
            throw ZOLT::IOException(Here(), "Cannot write '" + target.string() + "'");
    });
}

void GunzipFile(const fs::path& source, const fs::path& target) {
    GzipReader reader(source);
    WriteSafely(target, [&](const fs::path& beside) {
        std::ofstream file(beside.string(), std::ios::binary);
        for (std::string_view piece = reader.Next(); !piece.empty(); piece = reader.Next()) file << piece;
        if (!file.flush()) throw ZOLT::IOException(Here(), "Cannot write '" + target.string() + "'");
    });
}
