/*
 * Plays out imports, acceptances and deletions between processes that share one schema folder, and
 * checks what each back end lists and what the disk holds. Signals fix the order of the steps: one
 * process gives a signal when its step is done, and the other awaits it before going on. The test
 * itself then asks both processes whether they succeeded and often looks at the folder afterwards,
 * directly or with a fresh back end. An import is either accepted at once or waits until somebody
 * accepts it or gives it up.
 */
#include <chrono>
#include <set>
#include <thread>

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

#include "process.h"
#include "zireru4/accepted_standard.h"
#include "zireru4/store/store_files.h"

// Several hosts work with the same schema folder, each in a process of its own.

namespace Dunex::Engine {
namespace {

namespace fs = boost::filesystem;

// The helpers call Refresh before they act, because another process may have changed the folder
// since the back end last looked.
class Processes : public testing::Test {
protected:
    // With other names for its three messages, this copy adds to the sample instead of replacing
    // it, so both together list 6.
    Processes() { roof_.RenameMessages("ROOF", "SHINGLE", "LADDER"); }

    static int Import(Zireru4BackEnd& backEnd, const StandardCopy& standard, bool accept) {
        backEnd.Refresh();
        return ImportFile(backEnd, standard.File(), accept);
    }
    // The catalogue has only the id and the state, no messages. That is enough to accept whatever
    // waits in the baseline.
    static void Accept(Zireru4BackEnd& backEnd) {
        const auto catalogue = boost::make_shared<MtfMfmLmcList>();
        catalogue->zoroId = AcceptedStandard::Id();
        catalogue->state = 1;
        backEnd.Refresh();
        EXPECT_EQ(backEnd.SaveAllZoroList({catalogue}), 0);
    }
    // Besides bringing the back end up to date, this gives up imports that wait, which several
    // tests rely on.
    static void Update(Zireru4BackEnd& backEnd) {
        backEnd.Refresh();
        EXPECT_TRUE(backEnd.UpdateSchemas(nullptr).result);
    }

    /// How many messages the back-end lists.
    static std::size_t Listed(Zireru4BackEnd& backEnd) {
        backEnd.Refresh();
        // Waiting imports count for a back end that has itself imported into the baseline. In the
        // first test the host thus lists 6 while the other process still lists 3.
        std::size_t count = 0;
        for (const auto& catalogue : backEnd.GetAllZoroList().result) count += catalogue->messages.size();
        return count;
    }

    /// An accepted definition of the message is there and can be read.
    bool IsDefined(const std::string& message) const {
        // This looks at the files themselves, past any back end, so the test can ask it after the
        // processes have ended.
        const fs::path folder =
            Zireru4::SchemaManager(baseline_ / "schemadata.bin2").FindStandardFolder(message);
        using Zireru4::Definition::Report, Zireru4::Definition::Standard;
        // A store that cannot be opened counts as not defined, and its root is not touched.
        const auto store = Zireru4::OpenStore<Standard>(folder / "standard.bin2");
        return store && store->FindRoot<Standard>()->FindMessageFormat(message, Report::No);
    }

    // Members are initialised in the order of their declaration, so this one has to stand before
    // the path that is built from it.
    const OwnSchemaFolder schemas_;
    const fs::path baseline_ = schemas_.Path() / "huts_1.0_RARUVUZO";
    const StandardCopy sample_;
    StandardCopy roof_;
};

TEST_F(Processes, AnImportCountsForOthersWhenItIsAccepted) {
    // The signals are declared before the processes because both lambdas hold them by reference.
    Signal isListening, hasStandard, isWaiting, hasLooked, isAccepted;
    Process other([&] {
        Zireru4BackEnd backEnd;
        Update(backEnd);
        EXPECT_EQ(Listed(backEnd), 0);
        isListening.Give();
        hasStandard.Await();
        Update(backEnd);
        EXPECT_EQ(Listed(backEnd), 3);

        isWaiting.Await();
        Update(backEnd);  // gives up imports of its own, not those of others
        EXPECT_EQ(Listed(backEnd), 3);
        // A waiting import is invisible to others in the list and as a definition on the disk.
        EXPECT_FALSE(IsDefined("LADDER"));
        hasLooked.Give();
        // No Update is needed to see the acceptance; the Refresh inside Listed is enough to go
        // from 3 to 6.
        isAccepted.Await();
        EXPECT_EQ(Listed(backEnd), 6);
        EXPECT_TRUE(IsDefined("LADDER"));
    });
    Process host([&] {
        Zireru4BackEnd backEnd;
        isListening.Await();
        EXPECT_EQ(Import(backEnd, sample_, true), 0);
        hasStandard.Give();
        EXPECT_EQ(Import(backEnd, roof_, false), 0);
        EXPECT_EQ(Listed(backEnd), 6);
        isWaiting.Give();
        hasLooked.Await();
        Accept(backEnd);
        isAccepted.Give();
    });
    EXPECT_TRUE(host.Succeeds());
    EXPECT_TRUE(other.Succeeds());
}

TEST_F(Processes, WhoJudgesWhileOthersImportGetsTheOldAnswerOrTheNewOne) {
    Signal isListening;
    Process user([&] {
        Zireru4BackEnd backEnd;
        EXPECT_EQ(Import(backEnd, sample_, true), 0);
        // The signal comes after the first import, so the message is there before the host starts
        // to replace it, and each later lookup has to find it.
        isListening.Give();
        int judged = 0;
        for (const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(3);
             std::chrono::steady_clock::now() < end; ++judged) {
            backEnd.Refresh();
            ASSERT_TRUE(backEnd.LocateMessageFormat(AcceptedStandard::Message("HUT REPORT"))) << judged;
        }
    });
    isListening.Await();
    Process host([&] {
        Zireru4BackEnd backEnd;
        // The host imports for two seconds while the user judges for three, so that lookups run
        // during the imports and after them.
        for (const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);
             std::chrono::steady_clock::now() < end;) {
            EXPECT_EQ(Import(backEnd, sample_, true), 0);
        }
    });
    EXPECT_TRUE(host.Succeeds());
    EXPECT_TRUE(user.Succeeds());
}

// Three messages each from the sample, the roof and the tower make 9. The sample is accepted at
// once, and the other two wait together.
TEST_F(Processes, WhoAcceptsABaselineAcceptsEveryImportThatWaitsInIt) {
    StandardCopy tower;
    tower.RenameMessages("TOWER", "STAIR", "BELL");
    Signal isWaiting, isAccepted;
    Process host([&] {
        Zireru4BackEnd backEnd;
        EXPECT_EQ(Import(backEnd, sample_, true), 0);
        EXPECT_EQ(Import(backEnd, roof_, false), 0);
        isWaiting.Give();
        // The host does nothing while it waits, so its own import is accepted by the other process
        // alone.
        isAccepted.Await();
        EXPECT_EQ(Listed(backEnd), 9);
        Update(backEnd);  // nothing is left to give up
        EXPECT_EQ(Listed(backEnd), 9);
    });
    Process other([&] {
        isWaiting.Await();
        Zireru4BackEnd backEnd;
        Update(backEnd);
        // The roof is hidden at first. Once this process imports the tower into the same baseline,
        // its list goes from 3 to 9 and includes the roof.
        EXPECT_EQ(Listed(backEnd), 3);
        EXPECT_EQ(Import(backEnd, tower, false), 0);
        EXPECT_EQ(Listed(backEnd), 9);  // so the host sees what it accepts
        Accept(backEnd);
        isAccepted.Give();
    });
    EXPECT_TRUE(other.Succeeds());
    EXPECT_TRUE(host.Succeeds());
    EXPECT_TRUE(IsDefined("LADDER"));
    EXPECT_TRUE(IsDefined("BELL"));
}

TEST_F(Processes, WhoGivesUpTheImportOfAnotherOneDoesNotLetItSeemAccepted) {
    StandardCopy tower;
    tower.RenameMessages("TOWER", "STAIR", "BELL");
    // The first round starts from an empty folder, the second from an accepted sample. The counts
    // differ by its 3 messages.
    for (const bool isStandardKnown : {false, true}) {
        Signal isWaiting, isGivenUp;
        Process host([&] {
            Zireru4BackEnd backEnd;
            if (isStandardKnown) {
                EXPECT_EQ(Import(backEnd, sample_, true), 0);
            }
            EXPECT_EQ(Import(backEnd, roof_, false), 0);
            isWaiting.Give();
            isGivenUp.Await();
            backEnd.Refresh();
            // The host tries to save what it now sees, but its import is gone. The save has to
            // fail, or the host would take the roof for accepted.
            EXPECT_EQ(backEnd.SaveAllZoroList(backEnd.GetAllZoroList().result), -1);
            EXPECT_EQ(Listed(backEnd), isStandardKnown ? 3U : 0U);
            EXPECT_EQ(Import(backEnd, roof_, false), 0);
            Accept(backEnd);
            EXPECT_EQ(Listed(backEnd), isStandardKnown ? 6U : 3U);
            EXPECT_TRUE(IsDefined("LADDER"));
        });
        Process other([&] {
            isWaiting.Await();
            Zireru4BackEnd backEnd;
            // The first Update leaves the import of the host alone. The tower then joins it, and
            // the second Update gives up both.
            Update(backEnd);
            EXPECT_EQ(Import(backEnd, tower, false), 0);
            Update(backEnd);
            isGivenUp.Give();
        });
        EXPECT_TRUE(other.Succeeds());
        EXPECT_TRUE(host.Succeeds());
        // The next round needs an empty baseline; otherwise LADDER would already be defined and
        // the counts would be too high.
        fs::remove_all(baseline_);
    }
}

TEST_F(Processes, AHostSeesWhatOthersDecideWhileItsImportWaits) {
    // The whole list is saved, not only the changed message, so marks set by others have to be in
    // it already.
    const auto setAside = [](Zireru4BackEnd& backEnd, const std::string& id) {
        const CatalogueList catalogues = backEnd.GetAllZoroList().result;
        for (const auto& message : catalogues.at(0)->messages) {
            if (message->mtfId == id) message->state = 2, message->enabled = 'N';
        }
        EXPECT_EQ(backEnd.SaveAllZoroList(catalogues), 0);
    };
    Signal isWaiting, isSetAside;
    Process host([&] {
        Zireru4BackEnd backEnd;
        EXPECT_EQ(Import(backEnd, sample_, true), 0);
        EXPECT_EQ(Import(backEnd, roof_, false), 0);
        isWaiting.Give();
        isSetAside.Await();
        // The list must be read anew after the other process has marked BED REQUEST, so that
        // saving it keeps that mark.
        backEnd.Refresh();
        setAside(backEnd, "LADDER");
    });
    Process other([&] {
        isWaiting.Await();
        Zireru4BackEnd backEnd;
        Update(backEnd);
        setAside(backEnd, "BED REQUEST");
        isSetAside.Give();
    });
    EXPECT_TRUE(other.Succeeds());
    EXPECT_TRUE(host.Succeeds());

    Zireru4BackEnd next;
    Update(next);
    // The set holds exactly the marked messages, so a third mark would fail the test as surely as
    // a missing one.
    std::set<std::string> marked;
    const CatalogueList catalogues = next.GetAllZoroList().result;
    for (const auto& message : catalogues.at(0)->messages) {
        if (message->state == 2 && message->enabled == 'N') marked.insert(message->mtfId);
    }
    EXPECT_EQ(marked, (std::set<std::string>{"BED REQUEST", "LADDER"}));
}

TEST_F(Processes, AnImportThatNobodyAcceptsIsGivenUp) {
    // The host goes through four situations: nothing was ever accepted, the sample was accepted
    // before, the standard is deleted while an import waits, and the process ends while an import
    // waits.
    Process host([&] {
        Zireru4BackEnd backEnd;
        EXPECT_EQ(Import(backEnd, sample_, false), 0);
        Update(backEnd);
        EXPECT_EQ(Listed(backEnd), 0);
        // With nothing accepted, giving up the import removes the folder of the baseline as well.
        EXPECT_FALSE(fs::exists(baseline_));

        EXPECT_EQ(Import(backEnd, sample_, true), 0);
        EXPECT_EQ(Import(backEnd, roof_, false), 0);
        Update(backEnd);
        EXPECT_EQ(Listed(backEnd), 3);

        EXPECT_EQ(Import(backEnd, roof_, false), 0);
        // The roof waits when the standard is deleted. It must not come back when the new sample
        // is accepted.
        EXPECT_EQ(backEnd.DeleteZoro(AcceptedStandard::Id()), 0);
        EXPECT_EQ(Import(backEnd, sample_, true), 0);
        Accept(backEnd);
        EXPECT_EQ(Import(backEnd, roof_, false), 0);
    });
    EXPECT_TRUE(host.Succeeds());
    Zireru4BackEnd next;
    // The last roof import belongs to a process that has ended, so this Update gives it up, unlike
    // an import whose process still runs.
    Update(next);
    EXPECT_EQ(Listed(next), 3);
    EXPECT_FALSE(fs::exists(baseline_ / "ROOF"));
    EXPECT_TRUE(IsDefined("BED REQUEST"));
}

TEST_F(Processes, ADeletedStandardGoesFromTheDiskWhenNobodyUsesIt) {
    Signal isUsed, isDeleted;
    Process user([&] {
        Zireru4BackEnd backEnd;
        EXPECT_EQ(Import(backEnd, sample_, true), 0);
        isUsed.Give();
        // The user only keeps its back end alive until here, which is what holds the folder on the
        // disk.
        isDeleted.Await();
    });
    Process host([&] {
        isUsed.Await();
        Zireru4BackEnd backEnd;
        EXPECT_EQ(backEnd.DeleteZoro(AcceptedStandard::Id()), 0);
        EXPECT_EQ(Listed(backEnd), 0);
        Update(backEnd);
        EXPECT_EQ(Listed(backEnd), 0);
        // The standard is gone from the list at once, but its files stay as long as the user has
        // them in use, even after an Update.
        EXPECT_TRUE(fs::exists(baseline_));
        isDeleted.Give();
    });
    EXPECT_TRUE(host.Succeeds());
    EXPECT_TRUE(user.Succeeds());
    Zireru4BackEnd next;
    // Both processes have ended, so this Update can remove the folder.
    Update(next);
    EXPECT_FALSE(fs::exists(baseline_));
}

TEST_F(Processes, ADeletedStandardThatIsImportedAgainHoldsOnlyWhatIsNew) {
    Signal isUsed, isReplaced;
    Process user([&] {
        Zireru4BackEnd backEnd;
        EXPECT_EQ(Import(backEnd, sample_, true), 0);
        isUsed.Give();
        isReplaced.Await();
        // Were the old messages kept beside the new ones, the list would have 6 entries here.
        EXPECT_EQ(Listed(backEnd), 3);
    });
    Process host([&] {
        isUsed.Await();
        Zireru4BackEnd backEnd;
        EXPECT_EQ(backEnd.DeleteZoro(AcceptedStandard::Id()), 0);
        EXPECT_EQ(Import(backEnd, roof_, true), 0);
        EXPECT_EQ(Listed(backEnd), 3);
        isReplaced.Give();
    });
    EXPECT_TRUE(host.Succeeds());
    EXPECT_TRUE(user.Succeeds());
    EXPECT_FALSE(fs::exists(baseline_ / "HUT_REPORT"));
}

TEST_F(Processes, AKilledImportLeavesWhatWasThereAndTheNextOneSucceeds) {
    const auto importSample = [&] {
        Process host([&] {
            Zireru4BackEnd backEnd;
            EXPECT_EQ(Import(backEnd, sample_, true), 0);
        });
        return host.Succeeds();
    };
    const auto begin = std::chrono::steady_clock::now();
    ASSERT_TRUE(importSample());
    // The time of one undisturbed import, with the start and end of its process, gives the scale
    // for the moments of the kills.
    const auto duration = std::chrono::steady_clock::now() - begin;

    constexpr int kMoments = 20;
    // Each round starts without a baseline and kills the import a twentieth of the duration later
    // than the round before, from 0 up to 95 percent. At 400 ms, moment 5 means 100 ms. Whatever
    // is left behind must not stop the next import.
    for (int moment = 0; moment < kMoments; ++moment) {
        fs::remove_all(baseline_);
        Process killed([&] {
            Zireru4BackEnd backEnd;
            Import(backEnd, sample_, true);
        });
        std::this_thread::sleep_for(duration * moment / kMoments);
        killed.Kill();
        ASSERT_TRUE(importSample()) << moment;
    }
    // Now the baseline stays, so each round starts from what the last one left. Odd moments import
    // the roof, even ones the sample again.
    for (int moment = 0; moment < kMoments; ++moment) {
        Process killed([&] {
            Zireru4BackEnd backEnd;
            Import(backEnd, moment % 2 ? roof_ : sample_, true);
        });
        std::this_thread::sleep_for(duration * moment / kMoments);
        killed.Kill();

        Process next([&] {
            Zireru4BackEnd backEnd;
            Update(backEnd);
            EXPECT_GE(Listed(backEnd), 3) << moment;
            for (const char* const message : {"HUT REPORT", "BED REQUEST", "SUPPLY ORDER"}) {
                EXPECT_TRUE(IsDefined(message)) << moment;
            }
            // The killed import of the roof counts wholly or not at all: either just the three old
            // messages are listed, or LADDER can be read as well.
            EXPECT_TRUE(Listed(backEnd) == 3 || IsDefined("LADDER")) << moment;
            EXPECT_EQ(Import(backEnd, sample_, true), 0) << moment;
        });
        EXPECT_TRUE(next.Succeeds());
    }
}

}  // namespace
}  // namespace Dunex::Engine
