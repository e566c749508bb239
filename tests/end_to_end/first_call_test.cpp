#include "end_to_end/host_folder.h"

#include <string>

#include <dunex/engine.h>

#include "runtime/files.h"

namespace {

using namespace Dunex::Engine;

TEST_F(HostFolder, AFailingCallLeavesALineInTheLogThatNamesTheUser) {
    EXPECT_THROW(GetMsgDef(MsgId{"1234567890", "", "X"}), Exception);

    const std::string log = ReadFileContents(folder_ / "settings/log/dunex.log");
    EXPECT_NE(log.find("Error in Dunex Engine while calling: GetMsgDef"), std::string::npos) << log;
    EXPECT_NE(log.find("Dunex Engine"), std::string::npos) << log;
}

/// What a host learns from a call that fails.
template <class Work> std::string FailureOf(Work work) {
    try {
        work();
        return "none";
    } catch (const ZOLT::Exception& failure) {
        return failure.what();
    }
}

constexpr char kSchemas[] = DUNEX_SOURCE_DIR "/examples/standard/schema/messages.xsd";

TEST_F(HostFolder, HostsMeetTheEnginesOwnExceptionsAboutFiles) {
    RunHost([] {
        const MsgId message{"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"};
        for (const char* const folder : {"", "missing"}) {
            EXPECT_EQ(FailureOf([&] { GenerateHelp(folder, message, HelpPages(), "en"); }),
                      "Help generation failed: No standard lies in '" + std::string(folder) + "'");
        }
        ImportMissionFile(nullptr, kSchemas, true);
    });
    const boost::filesystem::path lock = folder_ / "settings/.locks/huts_1.0_RARUVUZO.lock";
    boost::filesystem::remove(lock);
    boost::filesystem::create_directory(lock);
    RunHost([&] {
        UpdateSchemasIfNeeded(nullptr);  // who only reads needs no lock
        EXPECT_EQ(FailureOf([] { ImportMissionFile(nullptr, kSchemas, true); }),
                  "Cannot lock '" + lock.string() + "': Is a directory");
    });
}

}  // namespace
