#include <map>
#include <optional>
#include <random>
#include <set>
#include <thread>

#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

#include "process.h"
#include "runtime/files.h"
#include "runtime/platform/file_lock.h"
#include "zireru4/accepted_standard.h"
#include "zireru4/store/store_files.h"

// Whatever happens to a standard: its messages are judged by what was accepted last.

namespace Dunex::Engine {
namespace {

namespace fs = boost::filesystem;
using Zireru4::MappedStore;

/// Schemas of one import, marked by a value that a field may have.
struct Edition {
    std::string folder;
    std::vector<std::string> messages;

    void Write(StandardCopy& copy, const std::string& mark) const {
        copy.Replace("messages.xsd", ":HUT_REPORT", ":" + folder);
        const char* const sample[] = {"HUT REPORT", "BED REQUEST", "SUPPLY ORDER"};
        for (int i = 0; i < 3; ++i)
            copy.Replace("messages.xsd", sample[i], "MESSAGE NO " + std::to_string(i));
        for (int i = 0; i < 3; ++i) {
            copy.Replace("messages.xsd", "MESSAGE NO " + std::to_string(i),
                         messages[static_cast<std::size_t>(i)]);
        }
        copy.Replace("fields.xsd", "\"WET\"", "\"" + mark + "\"");
        copy.Replace("fields.xsd", ">WET<", ">" + mark + "<");
    }
};

const Edition kEditions[] = {
    {"ALPHA", {"ALPHA", "BRAVO", "CHARLIE"}},
    {"ALPHA", {"ALPHA", "BRAVO", "DELTA"}},  // lacks a message, and has a new one
    {"BRAVO", {"BRAVO", "ECHO", "DELTA"}},
    {"ZULU", {"ZULU", "CHARLIE", "ALPHA"}},
};

const std::string kSetAside = ", set aside";

/// What should be there: the accepted imports, the last one behind the others, and what hosts have set aside.
struct History {
    struct Import {
        std::string folder, mark;
        std::vector<std::string> messages;
    };
    std::vector<Import> imports;
    std::set<std::string> setAside;

    void Accept(const Edition& edition, const std::string& mark) {
        for (const std::string& message : edition.messages) setAside.erase(message);
        std::erase_if(imports, [&](const Import& import) { return import.folder == edition.folder; });
        imports.push_back({edition.folder, mark, edition.messages});
    }
    std::map<std::string, std::string> Marks() const {
        std::map<std::string, std::string> marks;
        for (const Import& import : imports) {
            for (const std::string& message : import.messages) marks[message] = import.mark;
        }
        for (auto& [message, mark] : marks) {
            if (setAside.contains(message)) mark += kSetAside;
        }
        return marks;
    }
};

class Histories : public testing::Test {
protected:
    static void Start(Zireru4BackEnd& backEnd) { EXPECT_TRUE(backEnd.UpdateSchemas(nullptr).result); }

    /// By which import a new host judges each listed message.
    static std::map<std::string, std::string> Judged(Zireru4BackEnd& backEnd) {
        std::map<std::string, std::string> marks;
        for (const auto& catalogue : backEnd.GetAllZoroList().result) {
            for (const auto& message : catalogue->messages) {
                const FieldId field{AcceptedStandard::Message(message->mtfId), "0011/001"};
                const auto values = backEnd.GetLegalFieldValues(field).result;
                std::string& mark = marks[message->mtfId];
                mark = values.codes ? values.codes->next->text : "no definition";
                if (message->state == 2) mark += kSetAside;
            }
        }
        return marks;
    }

    void ChangeVersion() const {
        if (!fs::exists(store_)) return;
        const auto store = MappedStore::Open<Zireru4::SchemaData>(store_, MappedStore::Access::Read)
                               ->Copy(baseline_ / "older");
        store->SetDataVersion("ZOLT Dunex Version 5.6");
        store->Publish(store_);
    }

    const OwnSchemaFolder schemas_;
    const fs::path baseline_ = schemas_.Path() / "huts_1.0_RARUVUZO";
    const fs::path store_ = baseline_ / "schemadata.bin2";
};

TEST_F(Histories, EndWithWhatWasAcceptedLast) {
    const unsigned seed = std::random_device{}();
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(seed);
    const auto upTo = [&](int count) { return std::uniform_int_distribution<>(0, count - 1)(random); };

    History history;
    std::string steps;
    for (int step = 0; step < 25; ++step) {
        const Edition& edition = kEditions[upTo(4)];
        const std::string mark = "M" + std::to_string(step);
        StandardCopy schemas;
        edition.Write(schemas, mark);
        History other = history;  // as it may be, too, when the host is killed
        Signal isUsed, isDone;
        std::optional<Process> user;
        const int kind = upTo(8);
        if (kind != 3 && upTo(3) == 0) {
            steps += " in use:";
            user.emplace([&] {
                Zireru4BackEnd backEnd;
                Start(backEnd);
                isUsed.Give();
                isDone.Await();
                backEnd.Refresh();
            });
            isUsed.Await();
        }
        const auto host = [&](const auto& work) {
            return Process([&] {
                Zireru4BackEnd backEnd;
                Start(backEnd);
                work(backEnd);
            });
        };
        const auto import = [&](Zireru4BackEnd& backEnd, bool accept) {
            const int status = ImportFile(backEnd, schemas.File(), accept);
            EXPECT_TRUE(status == 0 || (!accept && status == 24)) << status;
        };
        if (kind == 0 || kind == 1) {
            steps += " import " + edition.folder + "=" + mark;
            history.Accept(edition, mark);
            EXPECT_TRUE(host([&](Zireru4BackEnd& backEnd) { import(backEnd, true); }).Succeeds());
        } else if (kind == 2) {
            steps += " give up " + edition.folder + "=" + mark;
            EXPECT_TRUE(host([&](Zireru4BackEnd& backEnd) {
                            import(backEnd, false);
                            const auto message = AcceptedStandard::Message(edition.messages[0]);
                            backEnd.CreateBookEntry(message, "Mine", "");
                        }).Succeeds());
        } else if (kind == 3) {
            steps += " version change";
            ChangeVersion();
        } else if (kind == 4) {
            steps += " delete";
            history = {};
            EXPECT_TRUE(host([&](Zireru4BackEnd& backEnd) {
                            backEnd.DeleteZoro(AcceptedStandard::Id());
                        }).Succeeds());
        } else if (kind == 5) {
            const std::string message = edition.messages[static_cast<std::size_t>(upTo(3))];
            steps += " set aside " + message;
            if (history.Marks().contains(message)) history.setAside.insert(message);
            EXPECT_TRUE(host([&](Zireru4BackEnd& backEnd) {
                            const CatalogueList catalogues = backEnd.GetAllZoroList().result;
                            for (const auto& catalogue : catalogues) {
                                for (const auto& entry : catalogue->messages)
                                    if (entry->mtfId == message) entry->state = 2;
                            }
                            EXPECT_EQ(backEnd.SaveAllZoroList(catalogues), 0);
                        }).Succeeds());
        } else if (kind == 6) {
            const Edition& second = kEditions[upTo(4)];
            const std::string secondMark = mark + "B";
            steps += " at once " + edition.folder + "=" + mark + " and " + second.folder + "=" + secondMark;
            history.Accept(edition, mark);
            history.Accept(second, secondMark);
            other.Accept(second, secondMark);
            other.Accept(edition, mark);
            StandardCopy secondSchemas;
            second.Write(secondSchemas, secondMark);
            Process first = host([&](Zireru4BackEnd& backEnd) { import(backEnd, true); });
            EXPECT_TRUE(host([&](Zireru4BackEnd& backEnd) {
                            EXPECT_EQ(ImportFile(backEnd, secondSchemas.File(), true), 0);
                        }).Succeeds());
            EXPECT_TRUE(first.Succeeds());
        } else {
            steps += " kill " + edition.folder + "=" + mark;
            other.Accept(edition, mark);
            Process killed = host([&](Zireru4BackEnd& backEnd) { import(backEnd, true); });
            std::this_thread::sleep_for(std::chrono::milliseconds(upTo(400)));
            killed.Kill();
        }
        if (user) {
            isDone.Give();
            EXPECT_TRUE(user->Succeeds());
        }

        const fs::path isOther = schemas_.Path().parent_path() / "other";
        Process next([&] {
            Zireru4BackEnd backEnd;
            Start(backEnd);
            const auto judged = Judged(backEnd);
            EXPECT_THAT(judged, testing::AnyOf(history.Marks(), other.Marks())) << steps;
            if (judged != history.Marks()) fs::create_directories(isOther);
        });
        ASSERT_TRUE(next.Succeeds()) << steps;
        if (fs::remove(isOther)) history = other;
    }
}

/// Another engine has finished the definitions that are there.
void ChangeLayout(const fs::path& baseline) {
    if (!fs::exists(baseline)) return;
    for (const fs::path& folder : Zireru4::ListFolders(baseline)) {
        const fs::path definition = Zireru4::DefinitionStore(folder);
        if (!fs::exists(definition)) continue;
        constexpr std::size_t kLayout = 8;  // where the head tells it
        std::string content = ReadFileContents(definition);
        ++content[kLayout];
        WriteWholeFile(definition, content);
    }
}

TEST_F(Histories, MakeDefinitionsOfAnotherLayoutAnewWhereTheAccountMay) {
    ASSERT_TRUE(Process([] {
                    Zireru4BackEnd backEnd;
                    EXPECT_EQ(ImportFile(backEnd, StandardCopy().File(), true), 0);
                }).Succeeds());
    ChangeLayout(baseline_);
    EXPECT_TRUE(Process([&] {
                    ObeyRightsOfFiles();
                    for (const fs::path& folder : Zireru4::ListFolders(baseline_))
                        fs::permissions(folder, fs::owner_read | fs::owner_exe);
                    Zireru4BackEnd backEnd;
                    EXPECT_FALSE(backEnd.UpdateSchemas(nullptr).result);
                    for (const fs::path& folder : Zireru4::ListFolders(baseline_))
                        fs::permissions(folder, fs::owner_all);
                    EXPECT_TRUE(backEnd.UpdateSchemas(nullptr).result);
                    EXPECT_FALSE(backEnd.DataUpdateNeeded().result);
                }).Succeeds());
}

/// With both calls a host waits for five seconds.
TEST_F(Histories, SayThatAnotherProcessMakesDefinitionsAnew) {
    ASSERT_TRUE(Process([] {
                    Zireru4BackEnd backEnd;
                    EXPECT_EQ(ImportFile(backEnd, StandardCopy().File(), true), 0);
                }).Succeeds());
    ChangeLayout(baseline_);
    FileLock other(Zireru4::LockFileOf(baseline_));
    ASSERT_TRUE(other.TryLock(0, FileLock::Mode::Exclusive));
    EXPECT_TRUE(Process([] {
                    Zireru4BackEnd backEnd;
                    EXPECT_FALSE(backEnd.UpdateSchemas(nullptr).result);
                    try {
                        backEnd.IdentifyAndValidateMsg("MSGID/HUT REPORT/RARUVUZO/1.0//\n", 0, false);
                        ADD_FAILURE();
                    } catch (const Exception& failure) {
                        EXPECT_EQ(failure.code, 40057);
                    }
                }).Succeeds());
}

/// Three hosts live side by side, each with what it has seen last.
TEST_F(Histories, OfHostsSideBySideLoseNothing) {
    struct Host {
        std::unique_ptr<Zireru4BackEnd> backEnd;
        CatalogueList list;
    };
    std::mt19937 random(2676);
    const auto upTo = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    Host hosts[3];
    History history;
    std::string steps;
    for (int step = 0; step < 100; ++step) {
        const int number = upTo(3);
        Host& host = hosts[number];
        steps += " " + std::to_string(number);
        if (!host.backEnd) {
            host.backEnd = std::make_unique<Zireru4BackEnd>();
            Start(*host.backEnd);
        }
        host.backEnd->Refresh();
        const auto import = [&](bool accept) {
            const Edition& edition = kEditions[upTo(4)];
            const std::string mark = "M" + std::to_string(step) + (accept ? "A" : "O");
            StandardCopy schemas;
            edition.Write(schemas, mark);
            const int status = ImportFile(*host.backEnd, schemas.File(), accept);
            if (status == 0) history.Accept(edition, mark);
            steps += (accept ? " imports " : " offers ") + edition.folder;
            EXPECT_TRUE(status == 0 || (!accept && status == 24)) << steps;
        };
        bool isOutdated = false;
        switch (upTo(7)) {
        case 0:
            import(true);
            break;
        case 1:
            import(false);
            import(true);  // accepts both
            break;
        case 2:
            steps += " asks";
            host.list = host.backEnd->GetAllZoroList().result;
            break;
        case 3:
            steps += " saves";
            EXPECT_EQ(host.backEnd->SaveAllZoroList(host.list), 0) << steps;
            break;
        case 4:
            steps += " deletes";
            host.backEnd->DeleteZoro(AcceptedStandard::Id());
            history = {};
            break;
        case 5:
            steps += " ends";
            host = {};
            break;
        default:
            steps += " is of another layout";
            ChangeLayout(baseline_);
            isOutdated = !history.imports.empty();
        }
        Zireru4BackEnd next;
        ASSERT_EQ(next.DataUpdateNeeded().result, isOutdated) << steps;
        Start(next);
        ASSERT_FALSE(next.DataUpdateNeeded().result) << steps;
        ASSERT_EQ(Judged(next), history.Marks()) << steps;
    }
}

}  // namespace
}  // namespace Dunex::Engine
