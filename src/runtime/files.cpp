#include "runtime/files.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <optional>
#include <system_error>

#include <boost/filesystem/operations.hpp>

#include "runtime/platform/file_lock.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"

namespace fs = boost::filesystem;

namespace {

/// False for a folder, a device or a pipe.
bool IsFileOrMissing(const fs::path& file) {
    boost::system::error_code ignored;
    const fs::file_status status = fs::status(file, ignored);
    return !exists(status) || is_regular_file(status);
}

struct CloseFile {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using OpenFile = std::unique_ptr<std::FILE, CloseFile>;

/// For a failed function of the C library: "fopen() failed <name>. Permission denied".
ZOLT::IOException FileError(const SourceLocation& place, const std::string& function, const fs::path& file) {
    return {place, function + " failed <" + file.string() + ">. " + std::generic_category().message(errno)};
}

std::string ReadAll(const fs::path& path) {
    RequireFile(path);
    const OpenFile file(std::fopen(path.c_str(), "rb"));
    if (!file) throw FileError(Here(), "fopen()", path);
    std::string content;
    std::array<char, 1 << 16> part;
    while (const std::size_t length = std::fread(part.data(), 1, part.size(), file.get()))
        content.append(part.data(), length);
    if (std::ferror(file.get())) throw FileError(Here(), "fread()", path);
    return content;
}

/// Errors name the file that the caller knows.
void WriteNew(const fs::path& path, std::string_view content, const fs::path& name) {
    OpenFile file(std::fopen(path.c_str(), "wb"));
    if (!file) throw FileError(Here(), "fopen()", name);
    const bool written =
        content.empty() || std::fwrite(content.data(), 1, content.size(), file.get()) == content.size();
    if (!written || std::fflush(file.get()) != 0) throw FileError(Here(), "fwrite()", name);
}

/// What a link leads to is replaced, never the link.
fs::path FollowLink(const fs::path& file) {
    boost::system::error_code error;
    const fs::path found = fs::canonical(AbsolutePath(file), "/", error);
    return error ? file : found;
}

void WriteBeside(const fs::path& file, const fs::path& beside,
                 const std::function<void(const fs::path&)>& write) {
    try {
        write(beside);
        ReplaceFile(beside, file);
    } catch (...) {
        boost::system::error_code ignored;
        fs::remove(beside, ignored);
        throw;
    }
}

}  // namespace

void WriteWholeFile(const fs::path& file, std::string_view content) {
    WriteSafely(file, [&](const fs::path& beside) { WriteNew(beside, content, file); });
}

void WriteWholeFiles(const std::vector<std::pair<fs::path, std::string>>& files) {
    constexpr std::size_t kMany = 20;  // for fewer it is not worth while to wait for what others write
    if (files.size() < kMany) {
        for (const auto& [file, content] : files) WriteWholeFile(file, content);
        return;
    }
    const auto besideOf = [](const fs::path& file) { return fs::path(file.string() + ".new"); };
    try {
        for (const auto& [file, content] : files) WriteNew(besideOf(file), content, file);
        FlushFileSystem(files.front().first.parent_path());
        for (const auto& [file, content] : files) fs::rename(besideOf(file), file);
        FlushToDisk(files.front().first.parent_path());
    } catch (...) {
        boost::system::error_code ignored;
        for (const auto& [file, content] : files) fs::remove(besideOf(file), ignored);
        throw;
    }
}

void CopyNew(const fs::path& source, const fs::path& target) {
    // That of Boost fails between two file systems on Linux 5.19 and newer.
    using std::filesystem::copy_options;
    std::error_code error;
    std::filesystem::copy_file(source.c_str(), target.c_str(), copy_options::none, error);
    while (error == std::errc::interrupted)  // by a signal of the host
        std::filesystem::copy_file(source.c_str(), target.c_str(), copy_options::overwrite_existing, error);
    using std::errc;
    if (error == errc::operation_not_permitted || error == errc::function_not_supported ||
        error == errc::operation_not_supported) {  // some network drives refuse the rights of the source
        std::filesystem::remove(target.c_str(), error);
        return WriteNew(target, ReadAll(source), target);
    }
    if (error) ThrowSystemError(Here(), "Cannot copy '" + source.string() + "'", error.value());
}

void ReplaceWithCopy(const fs::path& source, const fs::path& target) {
    WriteSafely(target, [&](const fs::path& beside) { CopyNew(source, beside); });
}

void WriteSafely(const fs::path& target, const std::function<void(const fs::path&)>& write) {
    const fs::path file = FollowLink(target);
    if (!IsFileOrMissing(file)) return write(file);  // a device or a pipe is not replaced
    WriteBeside(file, file.parent_path() / fs::unique_path("%%%%%%%%%%%%.new"), write);
}

void WriteSafelyForHost(const fs::path& target, const std::function<void(const fs::path&)>& write) {
    const fs::path file = FollowLink(target);
    if (!IsFileOrMissing(file)) return write(file);  // a device or a pipe is not replaced
    const fs::path beside = file.string() + ".new";
    boost::system::error_code ignored;
    if (fs::is_symlink(beside, ignored))
        fs::remove(beside, ignored);  // it would lead to a file of somebody else
    // Behind all content: on a Windows share nobody can write a byte that somebody else has locked, and
    // `write` opens the file anew.
    constexpr std::int64_t kByte = std::int64_t{1} << 62;
    std::optional<FileLock> lock;
    do {  // who had it before has put the file in its place
        lock.emplace(beside, FileLock::Links::Refused);
        if (!lock->LockWithin(kByte, FileLock::Mode::Exclusive, std::chrono::seconds(5))) {
            throw ZOLT::Exception(Here(), "Another process is writing '" + file.string() + "'");
        }
    } while (!lock->IsCurrent());
    WriteBeside(file, beside, write);
}

void WriteWholeFileForHost(const fs::path& file, std::string_view content) {
    WriteSafelyForHost(file, [&](const fs::path& beside) { WriteNew(beside, content, file); });
}

void ReplaceFile(const fs::path& finished, const fs::path& target) {
    boost::system::error_code error;
    const fs::file_status old = fs::status(target, error);
    if (exists(old)) fs::permissions(finished, old.permissions(), error);
    FlushToDisk(finished);
    fs::rename(finished, target, error);
    if (error) ThrowSystemError(Here(), "Cannot replace '" + target.string() + "'", error.value());
    FlushToDisk(target.has_parent_path() ? target.parent_path() : ".");
}

void RequireFile(const fs::path& file) {
    if (!IsFileOrMissing(file)) throw ZOLT::Exception(Here(), "'" + file.string() + "' is no file");
}

std::string ReadFileContents(const fs::path& file) try {
    return ReadAll(file);
} catch (const ZOLT::Exception& error) {
    throw ZOLT::IOException(Here(), "Unable to read from file '" + file.string() + "'.", error);
}

bool IsLeftByMac(const fs::path& file) {
    const std::string name = file.filename().string();
    return name.starts_with("._") || name == ".DS_Store";
}

bool IsPlainFileName(std::string_view name) {
    const auto isForbidden = [](char c) {
        return c == '/' || c == '\\' || static_cast<unsigned char>(c) < ' ' || c == '\x7F';
    };
    return !name.empty() && name != "." && name != ".." &&
           std::none_of(name.begin(), name.end(), isForbidden);
}
