#include <cstring>

#include <gmock/gmock.h>

#include <dunex/functions.h>

#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

using testing::Contains;
using testing::HasSubstr;

TEST(DefinitionQueries, TheClassIsTheSameForEveryQuestion) {
    AcceptedStandard standard;
    const auto definition = standard.BackEnd().GetClsDef("", "").result;
    const auto other = standard.BackEnd().GetClsDef("ADatP-3", "2005010101").result;
    ASSERT_EQ(std::memcmp(definition.get(), other.get(), sizeof(CLASS_DEFINITION_T)), 0);

    const char* const bytes = reinterpret_cast<const char*>(definition.get());
    const std::pair<int, std::string> texts[] = {
        {0, "/-://"},     {64, "0001"},     {69, "1999"},  {74, "2000"}, {79, "2999"},
        {84, "AMPN"},     {184, "NARR"},    {284, "RMKS"}, {384, ""},    {484, "_adatp3"},
        {495, "_adatp3"}, {506, "_adatp3"}, {517, ""},     {6, ""},      {31, ""},
    };
    for (const auto& [offset, text] : texts) EXPECT_STREQ(bytes + offset, text.c_str()) << offset;
    const auto numberAt = [&](int offset) {
        int number = 0;
        std::memcpy(&number, bytes + offset, sizeof number);
        return number;
    };
    const std::pair<int, int> numbers[] = {{56, 69},  {60, 0},    {528, -1},  {1548, -1}, {1552, 0},
                                           {1804, 0}, {1840, -1}, {1964, -1}, {1968, 0},  {1972, 1}};
    for (const auto& [offset, number] : numbers) EXPECT_EQ(numberAt(offset), number) << offset;
}

TEST(DefinitionQueries, ThatFindNothingSayWhatTheyLookedFor) {
    AcceptedStandard standard;
    Zireru4BackEnd& backEnd = standard.BackEnd();
    EXPECT_EQ(backEnd.GetSetDef({AcceptedStandard::Message("HUT REPORT"), "SAUNA"}).status, 1);
    EXPECT_EQ(backEnd.GetCmpFldDef(AcceptedStandard::Field("0033/001")).status, 1);
    EXPECT_EQ(backEnd.GetMsgDef(AcceptedStandard::Message("LOVE LETTER")).status, 1);
    EXPECT_EQ(backEnd.GetDeepMsgDef(AcceptedStandard::Message("LOVE LETTER")).status, 1);
    for (const char* const line :
         {"Unable to find set format in standard, id: SAUNA", "Set not found in GetSetDef, Identifier: SAUNA",
          "Unable to find composite field format in standard, firnfudn: 0033/001",
          "Field not found in GetCmpFldDef, FfirnFudn: 0033/001", "MtfId: LOVE LETTER"}) {
        EXPECT_THAT(standard.Log(), Contains(HasSubstr(line)));
    }
}

TEST(DefinitionQueries, ASetIsThatOfTheMessageWhenAnotherOneHasItsIdentifier) {
    StandardCopy copy;
    copy.Replace("sets.xsd", "<SetFormatIdentifier>DELIVERY<", "<SetFormatIdentifier>WEATHER<");
    AcceptedStandard standard(copy);
    const struct {
        const char* message;
        int positions;
        const char* page;
    } cases[] = {{"HUT REPORT", 4, "/setsWeatherType.html"}, {"SUPPLY ORDER", 3, "/setsDeliveryType.html"}};
    for (const auto& [message, positions, page] : cases) {
        const SetId set{AcceptedStandard::Message(message), "WEATHER"};
        EXPECT_EQ(standard.BackEnd().GetSetDef(set).result->position_count, positions);
        EXPECT_THAT(standard.BackEnd().GetHelpPath(&set, &set, nullptr).result, HasSubstr(page));
    }
}

TEST(DefinitionQueries, AStandardIsKnownByItsIdAndByWhatAnotherNamespaceSaysOfIt) {
    AcceptedStandard standard;
    const std::pair<std::string, int> cases[] = {
        {"urn:huts:mtf:RARUVUZO:1.0", 0},
        {"urn:huts:xml:RARUVUZO:1.0", 0},
        {"urn:x:huts:mtf:RARUVUZO:1.0", 0},
        {"urn:huts:mtf:RARUVUZO:1.1", 1},
        {"urn:mil:mtf:RARUVUZO:1.0", 1},
        {"urn:huts:mtf:OTHER:1.0", 1},
        {"RARUVUZO", 1},
    };
    for (const auto& [id, status] : cases)
        EXPECT_EQ(standard.BackEnd().GetMsgDef({id, "RARUVUZO 1.0", "HUT REPORT"}).status, status) << id;
}

TEST(DefinitionQueries, AMessageComesAloneOrWithItsSets) {
    AcceptedStandard standard;
    const MsgId id = AcceptedStandard::Message("SUPPLY ORDER");
    const auto alone = standard.BackEnd().GetMsgDef(id).result;
    const auto [message, sets] = standard.BackEnd().GetDeepMsgDef(id).result;
    std::string sequence, definitions;
    for (const auto* entry = message->sets; entry; entry = entry->next) {
        sequence += entry->set_id + std::string(entry->class_name[0] ? " " : "! ");
    }
    EXPECT_EQ(sequence, "MSGID HUT (START) DELIVERY MATERIAL (END) ACCOUNT GREETING ");
    EXPECT_EQ(alone->set_count, message->set_count);
    for (const auto* each = sets.get(); each; each = each->next) {
        definitions += each->definition->set_id + std::string(" ");
    }
    EXPECT_EQ(definitions, "MSGID HUT DELIVERY MATERIAL ACCOUNT GREETING UNRECOG AMPN NARR ");

    const auto hut = standard.BackEnd().GetSetDef({id, "HUT"}).result;
    EXPECT_STREQ(hut->class_name, "RARUVUZO 1");
    EXPECT_EQ(hut->field_count, 4);  // the contact is a channel or a number
    EXPECT_EQ(hut->position_count, 3);
    const auto date = standard.BackEnd().GetCmpFldDef({id, "0051/002"}).result;
    EXPECT_STREQ(date->name, "DAY");
    EXPECT_STREQ(date->next->name, "MONTH");
    EXPECT_FALSE(date->next->next);
}

}  // namespace
}  // namespace Dunex::Engine
