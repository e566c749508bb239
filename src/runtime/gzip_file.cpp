#include "runtime/gzip_file.h"

#include <array>
#include <cerrno>
#include <memory>
#include <optional>

#include <boost/filesystem/operations.hpp>
#include <zlib.h>

#include "runtime/error_source.h"
#include "runtime/files.h"
#include "runtime/platform/file_mapping.h"
#include "runtime/source_location.h"

namespace fs = boost::filesystem;

namespace {

struct CloseGzip {
    void operator()(gzFile file) const { gzclose(file); }
};
using OpenGzip = std::unique_ptr<gzFile_s, CloseGzip>;

OpenGzip Open(const fs::path& file, const char* mode) {
    OpenGzip opened(gzopen(file.c_str(), mode));
    if (!opened) ThrowSystemError(Here(), "Cannot open '" + file.string() + "'", errno);
    return opened;
}

/// What was written is complete, and what was read had an end, only when closing succeeds.
bool Close(OpenGzip file) {
    return gzclose(file.release()) == Z_OK;
}

/// Nothing when the file is damaged.
std::optional<std::string> ReadGzip(const fs::path& source) {
    OpenGzip file = Open(source, "rb");
    std::string content;
    std::array<char, 1 << 16> part;
    int length;
    while ((length = gzread(file.get(), part.data(), part.size())) > 0)
        content.append(part.data(), static_cast<std::size_t>(length));
    int error = Z_OK;
    gzerror(file.get(), &error);
    if (error == Z_ERRNO) ThrowSystemError(Here(), "Cannot read '" + source.string() + "'", errno);
    const bool isPlain = gzdirect(file.get());  // Such a file is passed through as it is.
    if (!Close(std::move(file)) || length < 0 || isPlain) return std::nullopt;
    return content;
}

}  // namespace

void GzipFile(const fs::path& source, const fs::path& target) {
    const FileMapping content(source, FileMapping::Access::Read);
    WriteSafely(target, [&](const fs::path& beside) {
        OpenGzip file = Open(beside, "wb");
        bool written = true;
        content.ReadFrom(0, [&](std::string_view piece) {
            written = written && gzfwrite(piece.data(), 1, piece.size(), file.get()) == piece.size();
        });
        if (!Close(std::move(file)) || !written)
            throw ZOLT::Exception(Here(), "Cannot write '" + target.string() + "'");
    });
}

void GunzipFile(const fs::path& source, const fs::path& target) {
    const std::optional<std::string> content = ReadGzip(source);
    if (!content) throw ZOLT::Exception(Here(), "'" + source.string() + "' is no gzip file or a damaged one");
    WriteWholeFile(target, *content);
}

bool IsSoundGzipFile(const fs::path& file) {
    return fs::exists(file) && ReadGzip(file);
}
