#pragma once

#include <stdexcept>
#include <string>

#include <boost/filesystem/path.hpp>

#include "own_settings.h"
#include "runtime/log_file.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/standard_copy.h"

/// A schema folder and a log for one test, with a back-end that uses them.
class OwnSchemaFolder {
public:
    OwnSchemaFolder() {
        LoadOwnSettings();
        Dunex::GetConfiguration().SetString(Dunex::ConfigKeys::kSchemaPath, Path().string());
    }

    boost::filesystem::path Path() const { return log_.Folder() / "data" / "schemas"; }
    std::vector<std::string> Log() const { return log_.Messages(); }

private:
    const LogFile log_;
};

/// Imports one file, as the dispatcher does; its status.
inline int ImportFile(Dunex::Engine::BackEnd& backEnd, const boost::filesystem::path& file, bool accept) {
    const auto import = backEnd.BeginImport(nullptr, accept);
    const int status = import->Add(file);
    if (status == 0) import->Finish();
    return status;
}

/// The back-end of a process that has imported and accepted the sample standard, or a changed copy of it:
///
///     AcceptedStandard standard;
///     standard.BackEnd().GetMsgDef(standard.Message("HUT REPORT"));
class AcceptedStandard {
public:
    explicit AcceptedStandard(const StandardCopy& standard = {}) {
        if (ImportFile(backEnd_, standard.File(), true) != 0) {
            throw std::runtime_error("The standard is not imported");
        }
    }

    Dunex::Engine::Zireru4BackEnd& BackEnd() { return backEnd_; }
    /// The catalogue id of the sample standard.
    static std::string Id() { return "urn:huts:mtf:RARUVUZO:1.0"; }
    static Dunex::Engine::MsgId Message(const std::string& name) { return {Id(), "RARUVUZO 1.0", name}; }
    /// A field by its numbers, such as "0010/001".
    static Dunex::Engine::FieldId Field(const std::string& key) { return {Message("HUT REPORT"), key}; }

    boost::filesystem::path SchemaFolder() const { return folder_.Path(); }
    std::vector<std::string> Log() const { return folder_.Log(); }

private:
    const OwnSchemaFolder folder_;
    Dunex::Engine::Zireru4BackEnd backEnd_;
};
