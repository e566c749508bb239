#include "api/packages/package_file.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <fstream>
#include <memory>
#include <string>

#include <archive.h>
#include <archive_entry.h>
#include <boost/filesystem/operations.hpp>

#include <dunex/exception.h>

#include "runtime/files.h"
#include "runtime/gzip_file.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"

namespace fs = boost::filesystem;

namespace Dunex::Engine {

namespace {

struct Free {
    void operator()(archive* opened) const { archive_free(opened); }
    void operator()(archive_entry* entry) const { archive_entry_free(entry); }
};
using Archive = std::unique_ptr<archive, Free>;
using Entry = std::unique_ptr<archive_entry, Free>;

ZOLT::Exception Failure(archive* opened) {
    const char* const reason = archive_error_string(opened);
    return {Here(), reason ? reason : "The archive cannot be used"};
}

/// Warnings are about names and times that the library would have liked to convert.
void Require(archive* opened, int status) {
    if (status < ARCHIVE_WARN) throw Failure(opened);
}

// ---- Writing

void WriteContent(archive* package, const fs::path& source, std::uintmax_t size) {
    std::ifstream file(source.string(), std::ios::binary);
    std::array<char, 1 << 16> piece;
    while (file.read(piece.data(), piece.size()), file.gcount() > 0) {
        const auto length = static_cast<std::size_t>(file.gcount());
        const la_ssize_t written = archive_write_data(package, piece.data(), length);
        if (written < 0) throw Failure(package);
        size -= static_cast<std::size_t>(written);
    }
    if (!file.eof() || size != 0) throw ZOLT::Exception(Here(), "Cannot read '" + source.string() + "'");
}

/// `name` is that of the folder in the package, with a "/" behind it; empty for the package itself.
void WriteFolder(archive* package, const fs::path& folder, const std::string& name) {
    for (const std::string& file : ListFolder(folder)) {
        const fs::path source = folder / file;
        const bool isFolder = fs::is_directory(source);
        const std::uintmax_t size = isFolder ? 0 : fs::file_size(source);

        const Entry entry(archive_entry_new());
        archive_entry_copy_pathname(entry.get(), (name + file).c_str());
        archive_entry_set_filetype(entry.get(), isFolder ? AE_IFDIR : AE_IFREG);
        archive_entry_set_perm(entry.get(), isFolder ? 0755 : 0644);
        archive_entry_set_mtime(entry.get(), fs::last_write_time(source), 0);
        archive_entry_set_size(entry.get(), static_cast<la_int64_t>(size));
        Require(package, archive_write_header(package, entry.get()));
        if (isFolder) {
            WriteFolder(package, source, name + file + "/");
        } else {
            WriteContent(package, source, size);
        }
    }
}

// ---- Reading

/// Hands a piece of the tar archive to the library, which must not meet an exception.
la_ssize_t ReadPiece(archive* package, void* source, const void** piece) {
    try {
        const std::string_view next = static_cast<GzipReader*>(source)->Next();
        *piece = next.data();
        return static_cast<la_ssize_t>(next.size());
    } catch (const std::exception& failure) {
        archive_set_error(package, EIO, "%s", failure.what());
        return -1;
    }
}

/// A name that cannot write lines of its own into the log.
std::string WithoutControlCharacters(std::string name) {
    std::ranges::replace_if(
        name, [](char c) { return static_cast<unsigned char>(c) < ' ' || c == '\x7F'; }, '?');
    return name;
}

/// Where an entry goes: leading slashes and "." are dropped.
fs::path PlaceOf(archive_entry* entry, const fs::path& folder) {
    const char* const name = archive_entry_pathname(entry);
    if (!name) throw ZOLT::Exception(Here(), "An entry has no name");
    fs::path place = folder;
    std::string_view rest = name;
    while (!rest.empty()) {
        const std::string_view part = rest.substr(0, rest.find('/'));
        rest.remove_prefix(std::min(part.size() + 1, rest.size()));
        if (part.empty() || part == ".") continue;
        if (!IsPlainFileName(part)) {
            throw ZOLT::Exception(Here(),
                                  "'" + WithoutControlCharacters(name) + "' leads out of the package");
        }
        place /= std::string(part);
    }
    return place;
}

struct CannotUnpackType {};
/// Such as a full disk, which says nothing against the package.
using CannotUnpack = ZOLT::DerivedException<CannotUnpackType>;

[[noreturn]] void ThrowCannotWrite(const fs::path& place, int error) {
    const std::string message =
        "Cannot write '" + place.string() + "': " + std::generic_category().message(error);
    for (const int fault : {EEXIST, EISDIR, ENOTDIR, ENAMETOOLONG}) {  // of the names in the package
        if (error == fault) throw ZOLT::Exception(Here(), message);
    }
    throw CannotUnpack(Here(), message);
}

/// A file without gaps, as these may claim any size.
void ReadContent(archive* package, la_int64_t size, const fs::path& target) {
    std::ofstream file(target.string(), std::ios::binary);
    const void* piece = nullptr;
    std::size_t length = 0;
    la_int64_t place = 0, written = 0;
    int status = ARCHIVE_OK;
    while (file && (status = archive_read_data_block(package, &piece, &length, &place)) == ARCHIVE_OK &&
           place == written) {
        file.write(static_cast<const char*>(piece), static_cast<std::streamsize>(length));
        written += static_cast<la_int64_t>(length);
    }
    if (status < ARCHIVE_OK) throw Failure(package);
    if (!file.flush()) ThrowCannotWrite(target, errno);
    if (written != size) throw ZOLT::Exception(Here(), "'" + target.filename().string() + "' has gaps");
}

void ReadEntry(archive* package, archive_entry* entry, const fs::path& folder) {
    const fs::path place = PlaceOf(entry, folder);
    const bool isFolder = archive_entry_filetype(entry) == AE_IFDIR;
    const bool isFile = archive_entry_filetype(entry) == AE_IFREG && !archive_entry_hardlink(entry);
    if (!isFolder && !isFile) {
        throw ZOLT::Exception(Here(), "'" + place.filename().string() + "' is neither file nor folder");
    }
    boost::system::error_code error;
    fs::create_directories(isFolder ? place : place.parent_path(), error);
    if (error) ThrowCannotWrite(place, error.value());
    if (isFile) ReadContent(package, archive_entry_size(entry), place);
}

}  // namespace

/// GNU tar takes names as bytes and of any length.
bool WritePackage(const fs::path& content, const fs::path& package) try {
    WriteSafelyForHost(package, [&](const fs::path& beside) {
        const Archive file(archive_write_new());
        Require(file.get(), archive_write_add_filter_gzip(file.get()));
        Require(file.get(), archive_write_set_format_gnutar(file.get()));
        Require(file.get(), archive_write_open_filename(file.get(), beside.c_str()));
        WriteFolder(file.get(), content, "");
        Require(file.get(), archive_write_close(file.get()));
    });
    return true;
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "Cannot write package '%s': %s", package.c_str(), failure.what());
    return false;
}

/// The library's own reader of gzip files would let altered bytes pass.
void UnpackPackage(const fs::path& package, const fs::path& folder) try {
    GzipReader source(package);
    const Archive tar(archive_read_new());
    Require(tar.get(), archive_read_support_format_tar(tar.get()));
    Require(tar.get(), archive_read_open(tar.get(), &source, nullptr, &ReadPiece, nullptr));
    archive_entry* entry = nullptr;
    int status;
    while ((status = archive_read_next_header(tar.get(), &entry)) != ARCHIVE_EOF) {
        Require(tar.get(), status);
        ReadEntry(tar.get(), entry, folder);
    }
    while (!source.Next().empty()) {  // the sum of all content stands at the end
    }
} catch (const CannotUnpack&) {
    throw;
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "%s", failure.what());
    Log_Write("%s is not a valid ICP file", package.c_str());
    throw Exception(40052, "ImportConfigurationPackage", -1, "");
}

}  // namespace Dunex::Engine
