#include <malloc.h>

#include <functional>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "api/dispatch/fake_back_end.h"

namespace Dunex::Engine {
namespace {

const MsgId kMessage{"2005010101", "ADatP-3", "ABC"};

MessageAnswer Parse(FakeEngine& engine, const std::string& text, bool keepUnrecognised = false) {
    return engine.delegator.ParseMsg(&kMessage, text, 0, 0, 0, keepUnrecognised);
}

TEST(Parsing, TriesTheRepairedTextFirst) {
    enum { kPlain = 1, kVmf = 16, kOthGold = 32 };
    const std::string text = "EXER/A\nB//", repaired = "EXER/A\x7F"
                                                       "B//";
    const std::string xml = "<?xml version=\"1.0\"?><EXER>\n</EXER>", bareXml = "\xEF\xBB\xBF<EXER>\n</EXER>";
    const struct {
        int classType;
        bool keepUnrecognised, makesTree;
        int error;
        std::string text;
        std::vector<std::string> parsed;
    } cases[] = {
        {kPlain, false, true, 11, text, {repaired}},
        {kPlain, true, true, 0, text, {repaired}},
        {kPlain, false, false, 0, text, {repaired, text}},
        {kPlain, false, false, 0, repaired, {repaired}},
        {kPlain, false, true, 0, xml, {xml}},
        {kPlain, false, true, 0, "\n" + bareXml, {bareXml}},
        {kVmf, false, true, 0, text, {text}},
        {kOthGold, true, true, 0, text, {text}},
        {kOthGold,
         false,
         true,
         0,
         text,
         {"EXER/A\x7F"
          "B"}},
        {kOthGold,
         false,
         true,
         11,
         text,
         {"EXER/A\x7F"
          "B",
          text}},
    };
    for (const auto& c : cases) {
        FakeEngine engine;
        engine.legacy->classType = c.classType;
        engine.legacy->makesTree = c.makesTree;
        engine.legacy->errors = {c.error};
        Parse(engine, c.text, c.keepUnrecognised);
        EXPECT_EQ(engine.legacy->texts, c.parsed) << c.classType << ' ' << c.error << ' ' << c.text;
    }
}

TEST(Parsing, LeavesTextsOfStandardsAsTheyAre) {
    const MsgId message{"urn:a:b:C:1", "C 1", "ABC"};
    FakeEngine engine;
    engine.standards->makesTree = false;
    engine.delegator.ParseMsg(&message, "\nEXER/A\nB//CTC/C// \n", 0, 0, 0, false);
    EXPECT_EQ(engine.standards->texts, std::vector<std::string>{"\nEXER/A\nB//CTC/C// \n"});
}

TEST(Parsing, ReadsBytesBehindANulOnlyInTheBackEnd) {
    FakeEngine engine;
    engine.legacy->classType = 16;
    const std::string text("AB\0CD", 5);
    Parse(engine, text);
    EXPECT_EQ(engine.legacy->texts.back(), text);
}

TEST(Parsing, AsksForTheDefinitionOnceUntilItMayHaveChanged) {
    FakeEngine engine;
    const auto queriesAfterAnotherText = [&] {
        Parse(engine, "EXER/A//");
        return engine.legacy->definitionQueries;
    };
    EXPECT_EQ(queriesAfterAnotherText(), 1);
    EXPECT_EQ(queriesAfterAnotherText(), 1);

    ++engine.legacy->revision;
    EXPECT_EQ(queriesAfterAnotherText(), 2);

    int queries = 2;
    const std::vector<std::function<void()>> changes{
        [&] { engine.delegator.UpdateSchemas(nullptr); },
        [&] { engine.delegator.SaveAllZoroList({}); },
        [&] { engine.delegator.DeleteZoro("1"); },
        [&] { engine.delegator.ImportFile(nullptr, "a.mf", true); },
    };
    for (const auto& change : changes) {
        change();
        EXPECT_EQ(queriesAfterAnotherText(), ++queries);
    }
    EXPECT_EQ(queriesAfterAnotherText(), queries);

    // An answer without sets is not remembered.
    engine.legacy->sets.clear();
    ++engine.legacy->revision;
    EXPECT_EQ(queriesAfterAnotherText(), ++queries);
    EXPECT_EQ(queriesAfterAnotherText(), ++queries);
}

TEST(Parsing, KeepsNothingOfMessagesThatNobodyKnows) {
    FakeEngine engine;
    engine.legacy->sets.clear();
    const std::size_t before = mallinfo2().uordblks;
    for (int i = 0; i < 100; ++i) {
        const MsgId unknown{"2005010101", "ADatP-3", std::to_string(i) + std::string(10'000, 'X')};
        engine.delegator.ParseMsg(&unknown, "EXER/A//", 0, 0, 0, false);
    }
    EXPECT_LT(mallinfo2().uordblks, before + 500'000);
}

TEST(Parsing, ValidatesAgainWhenASetIsUnknown) {
    const struct {
        int classType, error;
        std::vector<bool> kept;
    } cases[] = {{1, 28, {false, true}}, {1, 27, {false}}, {16, 28, {false}}};
    for (const auto& c : cases) {
        FakeEngine engine;
        engine.legacy->classType = c.classType;
        engine.legacy->errors = {c.error};
        const auto answer = engine.delegator.ValidateBuffer(&kMessage, "EXER/A//", 0, 0, 0, false);
        EXPECT_EQ(engine.legacy->keptUnrecognised, c.kept);
        EXPECT_EQ(answer.result->next, nullptr);
    }
}

TEST(Parsing, WithoutAMessageAsksWhoKnowsTheText) {
    FakeEngine engine;
    engine.delegator.ValidateBuffer(nullptr, "MSGID/ABC//", 0, 0, 0, false);
    EXPECT_EQ(engine.legacy->texts.size(), 1U);
    engine.delegator.ValidateBuffer(nullptr, "MSGID/ACK/APP-11(C)/1/", 0, 0, 0, false);
    EXPECT_EQ(engine.standards->texts.size(), 1U);
    engine.legacy->identifies = false;
    engine.delegator.ValidateBuffer(nullptr, "MSGID/ABC//", 0, 0, 0, false);
    EXPECT_EQ(engine.standards->texts.size(), 2U);
    engine.delegator.ParseMsg(nullptr, "MSGID/ABC//", 0, 0, 0, false);
    EXPECT_EQ(engine.standards->texts.size(), 3U);
}

}  // namespace
}  // namespace Dunex::Engine
