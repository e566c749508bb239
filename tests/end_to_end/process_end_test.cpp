/*
 * Calls the engine while a host process runs and again from an exit handler, to see that it still
 * answers then. The fixture registers the handler ahead of the first engine call, does one piece
 * of work and leaves by std::exit, upon which the handler does its own copy of that work and turns
 * test failures into the exit code. The test gives each family of operations a host of its own.
 */
#include "end_to_end/host_folder.h"

#include <cstdlib>
#include <functional>
#include <string>

#include <dunex/engine.h>

#include "end_to_end/message_trips.h"
#include "runtime/files.h"
#include "zireru4/standard_copy.h"

// The engine works until the process ends: destructors of the host, and threads that are still running, may
// call it while exit is already destroying static objects.

namespace {

using namespace Dunex::Engine;

class ProcessEnd : public HostFolder {
protected:
    /// A host that does something while it runs, and again in the last destructor.
    static void RunHostToItsEnd(std::function<void()> work) {
        // std::exit does not unwind the stack, so what a family captures by reference, such as
        // trips, still exists when the handler calls it.
        RunHost([&] {
            // Static because a handler for atexit can capture nothing. It is constructed before
            // the handler is registered, so exit destroys it only after the handler has run.
            static std::function<void()> lastWork;
            lastWork = work;
            std::atexit([] {  // before the engine makes anything, so exit comes to it last
                lastWork();
                // _exit skips the handlers and destructors that are left and replaces the 3 given
                // to std::exit, so an exit code of 3 means that this line was not reached.
                _exit(HasFailure() ? 1 : 0);
            });
            UpdateSchemasIfNeeded(nullptr);
            work();
            std::exit(3);
        });
    }

    StandardCopy schemas_;
    const MsgId message_{"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"};
    const std::string text_ = "MSGID/HUT REPORT/RARUVUZO/1.0//\nHUT/EAGLE HUT/B 9/-//\n"
                              "WEATHER/0730/-11/SNOW/-//\nCLOSED/SEASON/15JUN//\n";
};

TEST_F(ProcessEnd, LeavesEveryFamilyOfOperationsAtWork) {
    const FieldId sky{message_, "0010/001"}, night{message_, "0051/001"};
    const MessageTrips trips(message_);
    // The first loop below does each family twice in one host, so the expectations must hold the
    // second time, too: another entry named "Mine" must again get a number above 0.
    const std::function<void()> families[] = {
        [&] { ImportMissionFile(nullptr, schemas_.File().c_str(), true); },
        [&] {
            SchemaReference standard;
            EXPECT_TRUE(IdentifyMsg(AsRaw(text_), &standard));
            int status = 0;
            EXPECT_TRUE(IdentifyAndValidateMsg(AsRaw(text_), 0, &standard, &status, false).get<1>());
            EXPECT_EQ(status, 20010);
        },
        [&] {
            const std::string xml = trips.Write(trips.Read(text_).tree, 'x');
            // Write ends without a line break, while text_ ends with one.
            EXPECT_EQ(trips.Write(trips.Read(xml).tree, 't') + "\n", text_);
            EXPECT_TRUE(MsgGhost(message_, trips.Read(text_).tree.get()));
            BuildLongVers(&message_, AsRaw(text_));
        },
        [&] {
            EXPECT_EQ(GetMsgDef(message_)->set_count, 21);
            EXPECT_TRUE(GetDeepMsgDef(message_).get<1>());
            EXPECT_TRUE(GetLegalFieldValues(sky).get<0>());
            EXPECT_EQ(ValidateElmField(&message_, &sky, 3, 1, "SUN", 'M')->code, 62);
            EXPECT_EQ(SplitField(&night, "14SEP")->count, 2);
        },
        [&] {
            EXPECT_GT(CreateBookEntry(message_, "Mine", ""), 0);
            EXPECT_TRUE(GetMtfTemplateList('A', nullptr, 0));
            const CatalogueListHandle catalogues = GetAllZoroList();
            SaveAllZoroList(catalogues.get());
        },
        [&] {
            const boost::filesystem::path page = GetHelpPath(&message_, nullptr, nullptr);
            GenerateHelp(page.parent_path().string(), message_, HelpPages(), "en");
            EXPECT_TRUE(boost::filesystem::is_regular_file(page));
        },
        [&] {
            ImportMissionFile(nullptr, DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID", true);
            const std::string arrival =
                ReadFileContents(DUNEX_SOURCE_DIR "/examples/catalogue/messages/arrival.txt");
            // Starts at -1 so that the 0 expected below can only come from the call.
            int status = -1;
            IdentifyAndValidateMsg(AsRaw(arrival), kReportAllErrors, nullptr, &status, false);
            EXPECT_EQ(status, 0);
            EXPECT_TRUE(MessageTrips({"2024061501", "HARBOR", "ARRIVAL"}).Read(arrival).tree);
        },
        [&] {
            // Here an exception is thrown and caught, so stack unwinding is tried during exit as
            // well.
            EXPECT_THROW(GetMsgDef(MsgId{"urn:nobody", "", "X"}), Exception);
        },
    };
    for (const auto& family : families) RunHostToItsEnd(family);

    // Also what is asked for the first time then.
    for (const auto& family : families) {
        RunHostToItsEnd([&, isLast = false]() mutable {
            if (std::exchange(isLast, true)) family();
        });
    }
}

}  // namespace
