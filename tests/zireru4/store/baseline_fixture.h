#pragma once

#include <memory>
#include <string>
#include <vector>

#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>

#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/temporary_directory.h"
#include "zireru4/store/baseline_import.h"
#include "zireru4/store/schema_manager.h"
#include "zireru4/store/store_files.h"

/// Adds a schema set of one message, with a definition that consists of `text`.
inline void AddMessage(Zireru4::BaselineImport& import, const std::string& name, const std::string& text) {
    const auto build = [&](const boost::filesystem::path& folder) {
        WriteWholeFile(folder / "standard.bin2", text);
        Zireru4::SchemaData& root = import.Root();
        root.state = RecordState::Active;
        root.zoroId = import.BaselineFolder().filename().string();
        if (!root.FindMessage(name)) {
            Zireru4::MessageData& message = root.AddMessage();
            message.name = name;
            root.AddTemplate(message).name = name;
        }
        return std::vector{name};
    };
    import.Add(name, build);
}

/// The same as an import that waits to be accepted.
inline std::unique_ptr<Zireru4::SchemaManager> ImportMessage(const boost::filesystem::path& baselineFolder,
                                                             const std::string& name,
                                                             const std::string& text) {
    Zireru4::BaselineImport import(baselineFolder);
    AddMessage(import, name, text);
    import.Offer();
    return std::make_unique<Zireru4::SchemaManager>(Zireru4::WaitingStore(baselineFolder));
}

/// A schema folder for one test. The log lies beside it.
class BaselineTest : public testing::Test {
protected:
    BaselineTest() { Log_SetFile(log_.c_str()); }

    static std::unique_ptr<Zireru4::SchemaManager> Open(const boost::filesystem::path& storeFile) {
        return std::make_unique<Zireru4::SchemaManager>(storeFile);
    }
    std::string Log() const { return exists(log_) ? ReadFileContents(log_) : ""; }
    /// What the definition consists of by which the message is judged; "none" without one.
    static std::string Definition(Zireru4::SchemaManager& store, const std::string& message) {
        const boost::filesystem::path folder = store.FindStandardFolder(message);
        return folder.empty() ? "none" : ReadFileContents(folder / "standard.bin2");
    }

    const TemporaryDirectory folder_;
    const boost::filesystem::path log_ = folder_.GetPath() / "log";
    const boost::filesystem::path schemas_ = folder_.GetPath() / "data" / "schemas";
    const boost::filesystem::path baseline_ = schemas_ / "ORG_1_STANDARD";
    const boost::filesystem::path store_ = baseline_ / "schemadata.bin2";
};
