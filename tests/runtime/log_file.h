#pragma once

#include <fstream>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/log.h"
#include "runtime/temporary_directory.h"

/// A log of the test's own, in place of that of the process.
class LogFile {
public:
    explicit LogFile(unsigned maximumSize = 5'000'000, int maximumNumber = 5) {
        Log_Resume();
        Log_Init("test", Path().c_str(), maximumSize, maximumNumber);
    }

    std::string Path() const { return (folder_.GetPath() / "log").string(); }
    boost::filesystem::path Folder() const { return folder_.GetPath(); }

    /// What stands behind the prefix of each line; lines without one are whole. `copy` is such as ".001".
    std::vector<std::string> Messages(const std::string& copy = {}) const {
        std::vector<std::string> messages;
        std::ifstream file(Path() + copy);
        for (std::string line; std::getline(file, line);) {
            const std::size_t end = line.find(" : ");
            messages.push_back(end == std::string::npos ? line : line.substr(end + 3));
        }
        return messages;
    }

    /// What ReportError has written, without the places.
    std::vector<std::string> Reports() const {
        constexpr std::string_view kLine = " Line: ";
        std::vector<std::string> reports;
        for (const std::string& message : Messages()) {
            const std::size_t line = message.find(kLine);
            if (line == std::string::npos) continue;
            reports.push_back(message.substr(message.find(": ", line + kLine.size()) + 2));
        }
        return reports;
    }

private:
    TemporaryDirectory folder_;
};
