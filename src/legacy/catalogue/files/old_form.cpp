#include "legacy/catalogue/files/old_form.h"

#include <sstream>
#include <vector>

#include <boost/algorithm/string/join.hpp>

#include "legacy/catalogue/mission/mission_file_error.h"
#include "runtime/configuration.h"
#include "runtime/files.h"
#include "runtime/platform/child_process.h"
#include "runtime/platform/folders.h"
#include "runtime/regex.h"
#include "runtime/source_location.h"
#include "runtime/text_codec.h"

namespace Legacy {
namespace {

constexpr char kIdentityFile[] = "ZOLTDEF.ID";
constexpr const char* kFileNames[] = {
    kIdentityFile, "FLD_STR.FIL",  "COMPFDEF.FIL", "FFIRNDEF.FIL", "FUDEXP.FIL",   "FUDNAME.FIL",
    "FLDHELP.FIL", "FLDNAME.FIL",  "FLDPOSNA.FIL", "DICODE.FIL",   "DIEXP.FIL",    "VALUE.FIL",
    "RANGE.FIL",   "CLASSDEF.FIL", "CLSCOND.FIL",  "CLASSEXT.FIL", "SETDEF.FIL",   "SETEX.FIL",
    "SETHELP.FIL", "SFLDHELP.FIL", "SETNAME.FIL",  "SETCOND.FIL",  "SETFUNC.FIL",  "MSGDEF.FIL",
    "MSGHELP.FIL", "MSETHELP.FIL", "MSGPURP.FIL",  "MSGNAME.FIL",  "MSGSICS.FIL",  "MSGCOND.FIL",
    "MSGFUNC.FIL", "MSGIGN.FIL",   "MSGUSAGE.FIL", "ODBEXTRA.ADM", "ODBUPDAT.ADM",
};

/// Each run of carriage returns, with or without a line feed behind it, becomes one line feed.
std::string ReadWithLineFeeds(const boost::filesystem::path& file) {
    static const auto& kLineEnd = *new Regex("\r+\n?");
    return boost::regex_replace(ReadFileContents(file), kLineEnd, "\n");
}

}  // namespace

OldForm ReadOldForm(const boost::filesystem::path& folder) {
    constexpr std::size_t kLongestLine = 1023;
    const boost::filesystem::path file = FindFileIgnoringCase(folder, kIdentityFile);
    if (file.empty()) throw MissionFileError("ZOLTDEF.ID is missing in " + folder.string());
    std::istringstream lines(ReadWithLineFeeds(file));
    OldForm form;
    std::string version;
    for (std::string* line : {&version, &form.name, &form.id}) {
        if (!std::getline(lines, *line) || line->size() > kLongestLine) {
            throw MissionFileError("ZOLTDEF.ID has fewer than three lines, or too long ones");
        }
    }
    form.name = DecodeText(form.name);
    return form;
}

void LoadOldForm(const boost::filesystem::path& source, const boost::filesystem::path& folder,
                 bool available) {
    const auto home = Dunex::GetConfigPath(Dunex::GetConfiguration(), Dunex::ConfigKeys::kZoltHome, "");
    if (home.empty()) {
        throw ZOLT::Exception(Here(), std::string("Old mission files need a loader: the setting ") +
                                          Dunex::ConfigKeys::kZoltHome + " says where it lies");
    }
    for (const char* name : kFileNames) {
        const boost::filesystem::path file = FindFileIgnoringCase(source, name);
        if (!file.empty()) WriteWholeFile(folder / name, ReadWithLineFeeds(file));
    }

    std::vector<std::string> command{
        (home / "bin" / "ZoltLoad").string(), "-m", folder.string(), "-d", folder.string(), "-v"};
    if (!available) command.push_back("-u");

    const int status = RunProgram(command);
    if (status == 0) return;
    throw ZOLT::Exception(Here(), boost::join(command, " ") + " error " + std::to_string(status) +
                                      " : loading failed");
}

}  // namespace Legacy
