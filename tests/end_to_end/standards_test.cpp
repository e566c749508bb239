#include "end_to_end/host_folder.h"

#include <functional>
#include <string>

#include <dunex/engine.h>

#include "end_to_end/message_trips.h"
#include "zireru4/standard_copy.h"

// Host programs that share the standards of a machine.

namespace {

namespace fs = boost::filesystem;
using namespace Dunex::Engine;

class Standards : public HostFolder {
protected:
    /// True when there was nothing to do, because the host knows the standard.
    bool Import(bool accept = false) const {
        return ImportMissionFile(nullptr, schemas_.File().c_str(), accept).get<1>();
    }

    StandardCopy schemas_;
};

TEST_F(Standards, StayWithTheMachineOnceTheyAreAcceptedUntilTheyAreDeleted) {
    RunHost([&] {
        UpdateSchemasIfNeeded(nullptr);
        EXPECT_FALSE(Import());
        EXPECT_FALSE(Import());
    });
    RunHost([&] {  // nobody has accepted it
        UpdateSchemasIfNeeded(nullptr);
        EXPECT_TRUE(GetAllZoroList()->empty());
        EXPECT_FALSE(Import());
        const CatalogueListHandle catalogues = GetAllZoroList();
        EXPECT_EQ(catalogues->size(), 1u);
        SaveAllZoroList(catalogues.get());
        EXPECT_TRUE(UpdateSchemas(nullptr));
        EXPECT_TRUE(Import());
    });
    RunHost([&] {
        UpdateSchemasIfNeeded(nullptr);
        EXPECT_FALSE(DataUpdateNeeded());
        EXPECT_TRUE(Import());
        const ZoroId id{"urn:huts:mtf:RARUVUZO:1.0"};
        DeleteZoro(&id);
        EXPECT_TRUE(GetAllZoroList()->empty());
        EXPECT_TRUE(fs::is_empty(folder_ / "settings/schemas"));
        EXPECT_FALSE(Import());
    });
}

TEST_F(Standards, SayWhyTheyCannotBeImported) {
    const std::string schemas = schemas_.Schemas().string();
    const auto logged = [](const std::string& text) {
        return ReadFileContents("settings/log/dunex.log").find(text) != std::string::npos;
    };
    RunHost([&] {
        for (const char* missing : {"/nowhere", "nowhere/messages.xsd", "nowhere.icp"}) {
            try {
                ImportMissionFile(nullptr, missing, true);
                ADD_FAILURE() << missing;
            } catch (const Exception& failure) {
                EXPECT_EQ(failure.code, 40041) << missing;
            }
            EXPECT_TRUE(logged("'" + std::string(missing) + "' does not exist"));
        }

        schemas_.Replace("messages.xsd", "maxOccurs=\"4\"", "maxOccurs=\"99999999999\"");
        EXPECT_THROW(Import(true), ZOLT::Exception);
        EXPECT_TRUE(logged(schemas + "/messages.xsd, line "));

        fs::remove(schemas_.Schemas() / "sets.xsd");
        const CatalogueListHandle imported = ImportMissionFile(nullptr, schemas.c_str(), true).get<0>();
        ASSERT_TRUE(imported);
        EXPECT_TRUE(imported->empty());
        EXPECT_TRUE(logged("Found nothing to import in '" + schemas + "': it lacks sets.xsd"));

        for (const std::string name : {"MSGDEF.FIL", "notes"}) {
            WriteWholeFile(name, "text");
            EXPECT_TRUE(ImportMissionFile(nullptr, name.c_str(), true).get<0>()->empty());
            EXPECT_TRUE(logged("Found nothing to import in '" + (folder_ / name).string() + "'")) << name;
        }
        EXPECT_TRUE(ImportMissionFile(nullptr, nullptr, true).get<0>()->empty());
        EXPECT_TRUE(logged("no file is named"));
        WriteWholeFile("ZOLTDEF.ID", "text");
        EXPECT_THROW(ImportMissionFile(nullptr, "ZOLTDEF.ID", true), Exception);
        EXPECT_TRUE(logged("This is no mission file: "));
    });
}

TEST_F(Standards, HaveHelpPagesAndTemplatesInEveryHost) {
    const MsgId message{"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"};
    RunHost([&] {
        Import(true);
        EXPECT_GT(CreateBookEntry(message, "Mine", ""), 0);
    });
    RunHost([&] {
        UpdateSchemasIfNeeded(nullptr);
        const fs::path page = GetHelpPath(&message, nullptr, nullptr);
        GenerateHelp(page.parent_path().string(), message, HelpPages(), "en");
        EXPECT_TRUE(fs::is_regular_file(page)) << page;

        const TemplateListHandle templates = GetMtfTemplateList('A', nullptr, 0);
        ASSERT_TRUE(templates);
        EXPECT_EQ(templates->name, "Mine");
    });
}

TEST_F(Standards, AnswerAnyFirstQuestionOfAHost) {
    RunHost([&] { Import(true); });
    const MsgId message{"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"};
    const FieldId sky{message, "0010/001"}, night{message, "0051/001"};
    const std::function<void()> questions[] = {
        [&] { EXPECT_EQ(GetMsgDef(message)->set_count, 21); },
        [&] {
            EXPECT_EQ(GetSetDef(SetId{message, "WEATHER"})->field_count, 4);
        },
        [&] { EXPECT_STREQ(GetCmpFldDef(night)->name, "DAY"); },
        [&] { EXPECT_STREQ(GetLegalFieldValues(sky).get<0>()->text, "CLEAR"); },
        [&] { EXPECT_STREQ(GetRangeSpec(sky).get<2>()->text, "What the keeper sees from the door."); },
        [&] { EXPECT_EQ(LegalChars(nullptr, &sky, 0, 0), "A C D E F G I L N O R S U W Y"); },
        [&] { EXPECT_EQ(SplitField(&night, "14SEP")->count, 2); },
        [&] { EXPECT_EQ(ValidateElmField(&message, &sky, 3, 1, "SUN", 'M')->code, 62); },
    };
    for (const auto& ask : questions) {
        RunHost([&] {
            UpdateSchemasIfNeeded(nullptr);
            ask();
        });
    }
}

TEST_F(Standards, CountAsTheyWereImportedLast) {
    RunHost([&] {
        Import(true);
        std::string text =
            "MSGID/BED REQUEST/RARUVUZO/1.0//\nHUT/FOX HUT/C 1/R07//\nPARTY/IDA/31/16SEP/-//\n";
        const auto status = [&] {
            SchemaReference standard;
            int result = -1;
            IdentifyAndValidateMsg(AsRaw(text), 0, &standard, &result, false);
            return result;
        };
        EXPECT_EQ(status(), 20010);

        schemas_.Replace("fields.xsd", R"(<xsd:maxInclusive value="30"/>)",
                         R"(<xsd:maxInclusive value="40"/>)");
        Import(true);
        EXPECT_EQ(status(), 0);
    });
}

TEST_F(Standards, AreToldApartByVersionsWithSmallLetters) {
    RunHost([&] {
        Import(true);
        StandardCopy next;
        next.Replace("messages.xsd", "RARUVUZO:1.0:", "RARUVUZO:1.b:");
        next.Replace("fields.xsd", "<DataCode>1.0<", "<DataCode>1.b<");
        ImportMissionFile(nullptr, next.File().c_str(), true);

        for (const std::string version : {"1.0", "1.b"}) {
            std::string text = "MSGID/HUT REPORT/RARUVUZO/" + version + "//\n";
            SchemaReference standard;
            const MessageIdListHandle messages = IdentifyMsg(AsRaw(text), &standard);
            ASSERT_TRUE(messages);
            EXPECT_EQ(messages->id.zoroId, "urn:huts:mtf:RARUVUZO:" + version);
            EXPECT_FALSE(messages->next);
        }
    });
}

TEST_F(Standards, MayNameASetWithFieldsByItsType) {
    RunHost([&] {
        schemas_.Replace("messages.xsd", "s:GreetingType", "s:WalkerListType");
        Import(true);
        std::string text = "MSGID/BED REQUEST/RARUVUZO/1.0//\nHUT/FOX HUT/C 12//\nPARTY/MIA/1/14SEP//\n"
                           "WALKERS\n/NAME/AGE/MEAL\n/MIA /  9/ANY//\nAMPN/LIKES FOXES//\n";
        EXPECT_FALSE(IdentifyAndValidateMsg(AsRaw(text), 31, nullptr, nullptr, false).get<1>());
    });
}

TEST_F(Standards, MayHaveNumbersForFreeText) {
    RunHost([&] {
        const std::string length = "</FudNumber>\n      <MinimumLength>1</MinimumLength><MaximumLength>2000";
        schemas_.Replace("fields.xsd", ">0" + length, ">99" + length);
        schemas_.Replace("sets.xsd", "f:FreeTextType\"/>",
                         "f:FreeTextType\"><xsd:attribute name=\"ffirnFudn\" type=\"xsd:string\" "
                         "fixed=\"FF0-99\"/></xsd:extension>");
        Import(true);
        const std::string text = "MSGID/BED REQUEST/RARUVUZO/1.0//\nHUT/FOX HUT/C 12//\nPARTY/MIA/1/14SEP//\n"
                                 "GREETING/A BED AND/OR\nA SOUP//";
        const MessageTrips trips({"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "BED REQUEST"});
        const MessageReading read = trips.Read(text);
        EXPECT_FALSE(read.errors);
        EXPECT_EQ(trips.Write(read.tree, 't'), text);
        const MessageReading fromXml = trips.Read(trips.Write(read.tree, 'x'));
        EXPECT_FALSE(fromXml.errors);
        EXPECT_EQ(trips.Write(fromXml.tree, 't'), text);
    });
}

TEST_F(Standards, SurviveTheImportOfBrokenSchemas) {
    RunHost([&] {
        Import(true);
        WriteWholeFile(schemas_.Schemas() / "sets.xsd", "<broken");
        EXPECT_THROW(Import(true), std::exception);
        EXPECT_TRUE(Import());
    });
}

}  // namespace
