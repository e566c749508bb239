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

}  // namespace
