#include "legacy/catalogue/mission/old_form.h"

#include <sstream>

#include "legacy/catalogue/mission/sources.h"
#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "runtime/regex.h"

namespace Legacy::Mission {
namespace {

constexpr const char* kFileNames[] = {
    "ZOLTDEF.ID",  "FLD_STR.FIL",  "COMPFDEF.FIL", "FFIRNDEF.FIL", "FUDEXP.FIL",   "FUDNAME.FIL",
    "FLDHELP.FIL", "FLDNAME.FIL",  "FLDPOSNA.FIL", "DICODE.FIL",   "DIEXP.FIL",    "VALUE.FIL",
    "RANGE.FIL",   "CLASSDEF.FIL", "CLSCOND.FIL",  "CLASSEXT.FIL", "SETDEF.FIL",   "SETEX.FIL",
    "SETHELP.FIL", "SFLDHELP.FIL", "SETNAME.FIL",  "SETCOND.FIL",  "SETFUNC.FIL",  "MSGDEF.FIL",
    "MSGHELP.FIL", "MSETHELP.FIL", "MSGPURP.FIL",  "MSGNAME.FIL",  "MSGSICS.FIL",  "MSGCOND.FIL",
    "MSGFUNC.FIL", "MSGIGN.FIL",   "MSGUSAGE.FIL", "ODBEXTRA.ADM", "ODBUPDAT.ADM",
};

/// Each run of carriage returns, with or without a line feed behind it, becomes one line feed.
std::string WithLineFeeds(const std::string& text) {
    static const auto& kLineEnd = *new boost::regex("\r+\n?");
    return boost::regex_replace(text, kLineEnd, "\n");
}

void ReadIdentity(const std::string& content, OldForm& form) {
    constexpr std::size_t kLongestLine = 1023;
    std::istringstream lines(content);
    for (std::string* line : {&form.version, &form.name, &form.id}) {
        if (!std::getline(lines, *line) || line->size() > kLongestLine) {
            throw MissionFileError("ZOLTDEF.ID has fewer than three lines, or too long ones");
        }
    }
    std::getline(lines, form.description);
    for (std::string* text : {&form.version, &form.name, &form.description}) *text = DecodeText(*text);
}

}  // namespace

OldForm ReadOldForm(const boost::filesystem::path& folder) {
    OldForm form;
    for (const char* name : kFileNames) {
        const boost::filesystem::path file = FindFileIgnoringCase(folder, name);
        if (file.empty()) continue;
        try {
            form.files.push_back({name, WithLineFeeds(ReadFileContents(file))});
        } catch (const std::exception& error) {
            throw MissionFileError(error.what());
        }
    }
    if (form.files.empty() || form.files.front().name != kFileNames[0]) {
        throw MissionFileError("ZOLTDEF.ID is missing in " + folder.string());
    }
    ReadIdentity(form.files.front().content, form);
    return form;
}

}  // namespace Legacy::Mission
