#pragma once

#include <memory>
#include <string>

#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>

#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/temporary_directory.h"
#include "zireru4/store/schema_manager.h"

/// Puts what a schema import leaves behind into a baseline folder: one message more, with a definition that
/// consists of `text`, to be accepted by Commit.
inline std::unique_ptr<Zireru4::SchemaManager> ImportMessage(const boost::filesystem::path& baselineFolder,
                                                             const std::string& name,
                                                             const std::string& text) {
    static ErrorHandler::DefaultErrorHandler errors;
    const auto stage = [&](const char* extension) {
        return baselineFolder / (std::string("schemadata") + extension);
    };
    const Zireru4::BaselineUpdate update(stage(".bin2"));

    boost::filesystem::create_directories(baselineFolder / name);
    WriteWholeFile(baselineFolder / name / "standard.unc2", text);
    if (!exists(stage(".unc2")) && exists(stage(".bin2"))) ReplaceWithCopy(stage(".bin2"), stage(".unc2"));
    if (exists(stage(".unc2"))) ReplaceWithCopy(stage(".unc2"), stage(".tmp"));
    {
        Zireru4::SchemaManager store(errors, stage(".tmp"));
        Zireru4::SchemaData& root = store.Root();
        root.kind = RecordState::Active;
        root.committed = false;
        root.zoroId = baselineFolder.filename().string();
        Zireru4::MessageData* message = root.FindMessage(name);
        if (!message) {
            message = &store.CreateMessageData();
            message->name = name;
            store.CreateTemplateData(*message).name = name;
        }
        message->standardFolder = "C:\\\\Schemas\\\\Elsewhere\\\\" + name;
        message->standardCommitted = false;
        store.ShrinkToFit();
    }
    ReplaceFile(stage(".tmp"), stage(".unc2"));

    auto store = std::make_unique<Zireru4::SchemaManager>(errors, stage(".unc2"));
    store->Unlock();
    return store;
}

/// A schema folder for one test. The log lies beside it.
class BaselineTest : public testing::Test {
protected:
    BaselineTest() { Log_SetFile(log_.c_str()); }

    std::unique_ptr<Zireru4::SchemaManager> Open(const boost::filesystem::path& storeFile) {
        auto store = std::make_unique<Zireru4::SchemaManager>(errors_, storeFile);
        store->Unlock();
        return store;
    }
    std::string Log() const { return exists(log_) ? ReadFileContents(log_) : ""; }

    const TemporaryDirectory folder_;
    const boost::filesystem::path log_ = folder_.GetPath() / "log";
    const boost::filesystem::path schemas_ = folder_.GetPath() / "data" / "schemas";
    const boost::filesystem::path baseline_ = schemas_ / "ORG_1_STANDARD";
    const boost::filesystem::path store_ = baseline_ / "schemadata.bin2";
    ErrorHandler::DefaultErrorHandler errors_;
};
