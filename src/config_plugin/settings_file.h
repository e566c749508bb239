#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include <sys/stat.h>

#include "settings_line.h"

/// Writes a line to the log of the engine, with a format as for printf.
using LogFunction = int (*)(const char* format, ...);

/// Settings in a text file that people may edit and that several processes write:
///
///     # a comment
///     Shared/LogFile = text /var/log/dunex.log
///     Shared/LogFileMaxSize = number 5000000
///     DefaultVariables/DefaultValues = node
///
/// Comments and lines that make no sense stay where they are. Whoever writes puts a finished file in the
/// place of the old one, so that readers need no lock. Failures are exceptions.
class SettingsFile {
public:
    SettingsFile(std::filesystem::path file, LogFunction log);

    /// The settings as they stand now; none when there is no file. Valid until the next call.
    const Settings& Read();

    void RemoveUnfinished();  ///< what a killed writer has left

    bool IsWritable() const;
    void Set(const std::string& path, const Setting& setting);
    void Remove(const std::string& path);

    /// Makes the file with these settings, unless there is one that holds any.
    void Create(const Settings& settings);

private:
    using Lines = std::vector<std::string>;

    Lines ReadLines() const;
    template <class Change> void Rewrite(Change change);
    void Replace(const Lines& lines) const;

    std::filesystem::path file_;
    std::filesystem::path unfinished_;  ///< the next content, until it takes the place of the file
    LogFunction log_;
    Settings settings_;
    struct stat state_ = {};  // of the file when settings_ were read
};
