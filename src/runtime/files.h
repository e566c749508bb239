#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <boost/filesystem/path.hpp>

// Whole files.

/// Replaces the file by a finished one: a crash leaves the old or the new content. Throws ZOLT::Exception.
void WriteWholeFile(const boost::filesystem::path& file, std::string_view content);

/// The same for new files in one folder. Many take little longer than one: they wait for the disk together.
void WriteWholeFiles(const std::vector<std::pair<boost::filesystem::path, std::string>>& files);

/// Makes the file `target`, which must not exist yet. Throws ZOLT::Exception.
void CopyNew(const boost::filesystem::path& source, const boost::filesystem::path& target);

/// Replaces `target` by a finished copy of `source`. Throws ZOLT::Exception.
void ReplaceWithCopy(const boost::filesystem::path& source, const boost::filesystem::path& target);

/// Puts a finished file in the place of another, whose rights it gets; on the disk when it returns. Throws
/// ZOLT::Exception.
void ReplaceFile(const boost::filesystem::path& finished, const boost::filesystem::path& target);

/// Replaces `target` by the file that `write` makes: it gets the path of a new one beside it. When it throws,
/// `target` stays as it was.
void WriteSafely(const boost::filesystem::path& target,
                 const std::function<void(const boost::filesystem::path&)>& write);

/// The same in a folder of the host, where nobody looks for what killed processes have left: the new file is
/// `target` with ".new" behind it, and the next call takes it over. Waits up to 5 seconds for another process
/// that writes it; then it throws.
void WriteSafelyForHost(const boost::filesystem::path& target,
                        const std::function<void(const boost::filesystem::path&)>& write);
void WriteWholeFileForHost(const boost::filesystem::path& file, std::string_view content);

/// Throws ZOLT::Exception for a folder, a device or a pipe: who opens a pipe waits for somebody to write into
/// it. A missing file shows when it is opened.
void RequireFile(const boost::filesystem::path& file);

/// Throws ZOLT::Exception when the file cannot be read.
std::string ReadFileContents(const boost::filesystem::path& file);

/// Whether a Mac has left the file in a folder, on a stick or in an archive: "._ZOLTDEF.ID" beside
/// "ZOLTDEF.ID", or ".DS_Store".
bool IsLeftByMac(const boost::filesystem::path& file);

/// True for a text from outside that may become the name of a file or folder: not empty, not "." or "..",
/// without separators and control characters.
bool IsPlainFileName(std::string_view name);
