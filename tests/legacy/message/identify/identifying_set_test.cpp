#include "legacy/message/identify/identifying_set.h"

#include <gtest/gtest.h>

#include "examples/catalogue/sample_catalogue.h"
#include "support/opened_catalogue.h"

namespace {

using namespace Legacy;

/// The sets that show in a text, as "NAME VALUE VALUE, ".
std::string Noted(std::string_view text, const std::string& endOfSetMarker) {
    Mission::File file;
    file.id = "2024010101";
    file.classes = {{.name = "TEST", .fieldMarker = '/', .endOfSetMarker = endOfSetMarker}};
    const OpenedCatalogue catalogue(std::move(file));
    NotedSets noted(text, *catalogue->Root().classes.Find("TEST", ""));
    std::string sets;
    for (std::size_t i = 0; const NotedSets::Set* const set = noted.At(i); ++i) {
        sets += set->name;
        for (const NotedSets::Part& part : set->parts) sets.append(part.goesOn ? "+" : " ").append(part.text);
        sets += ", ";
    }
    return sets;
}

TEST(NotedSets, EndWithTheirMarkerOrWithTheirLine) {
    EXPECT_EQ(Noted("EXER/A\n/B//\nMSGID/C//", "//"), "EXER A B, MSGID C, ");
    EXPECT_EQ(Noted("EXER/A//\nMSGID/C", "//"), "EXER A, ");
    EXPECT_EQ(Noted("EXER/A\nB///  MSGID/\nC//", "//"), "EXER A+B, MSGID C, ");
    EXPECT_EQ(Noted("EXER/A\n/B\nMSGID/C", ""), "EXER A B, MSGID C, ");
}

TEST(IdentifyingSet, IsFoundWhateverStandsInFront) {
    const OpenedCatalogue catalogue(SampleCatalogue());
    const auto& classes = catalogue->Get<ClassIndex>(catalogue->Root()).Classes();
    const auto harbor = std::ranges::find_if(
        classes, [](const ClassIndex::Entry& entry) { return entry.messageClass->name == "HARBOR"; });
    for (const std::string line :
         {"", "DRILL//", "DRILL/FIRE", "DRILL/FIRE/", "UNCLASSIFIED", "UNCLASSIFIED//"}) {
        const std::string text = line + "\n  MSGID /ARRIVAL/MOEWE//";
        NotedSets noted(text, *harbor->messageClass);
        EXPECT_EQ(FindMessageId(*catalogue, *harbor, noted), "ARRIVAL") << text;
    }
}

TEST(IdentifyingSet, MayBeThatOfAnotherClassWhichRowsName) {
    enum Rows { OfClass, OfMessages, OfNobody };
    for (const Rows rows : {OfClass, OfMessages, OfNobody}) {
        Mission::File file = SampleCatalogue();
        std::erase_if(file.sets,
                      [](const Mission::Set& set) { return set.id == "MSGID" && set.className == "COAST"; });
        const auto coast = std::ranges::find(file.classes, "COAST", &Mission::Class::name);
        Mission::Row row = coast->rows.front();
        row.className = "HARBOR";
        coast->rows.clear();
        if (rows == OfClass) coast->rows.push_back(row);
        for (Mission::Message& message : file.messages) {
            if (rows == OfMessages && message.className == "COAST")
                message.rows.insert(message.rows.begin(), row);
        }
        const OpenedCatalogue catalogue(file);
        const ClassIndex::Entry& entry = catalogue->Get<ClassIndex>(catalogue->Root()).Classes().front();
        ASSERT_EQ(entry.messageClass->name, "COAST");
        NotedSets noted("MSGID/WEATHER/HARBOR OFFICE//", *entry.messageClass);
        EXPECT_EQ(FindMessageId(*catalogue, entry, noted),
                  rows == OfNobody ? std::nullopt : std::optional<std::string>("WEATHER"))
            << rows;
    }
}

TEST(IdentifyingSet, IsAnyThatAllMessagesHaveWhereNoneHasAMsgid) {
    Mission::File file = SampleCatalogue();
    for (Mission::Set& set : file.sets) {
        if (set.className == "COAST" && set.id == "MSGID") set.id = "HEADER";
    }
    std::ranges::find(file.classes, "COAST", &Mission::Class::name)->rows = {
        {.id = "EXER", .occurrence = 'O'}};
    for (Mission::Message& message : file.messages) {
        if (message.className != "COAST") continue;
        message.rows.insert(message.rows.begin(), {.id = "HEADER", .className = "COAST", .occurrence = 'M'});
    }
    const OpenedCatalogue catalogue(file);
    const ClassIndex::Entry& entry = catalogue->Get<ClassIndex>(catalogue->Root()).Classes().front();
    ASSERT_EQ(entry.messageClass->name, "COAST");
    for (const auto& [text, expected] :
         {std::pair("HEADER/WEATHER/HARBOR OFFICE//", "WEATHER"),
          {"EXER/FOG//\nHEADER/WEATHER/HARBOR OFFICE//", "WEATHER"},
          {"HEADER/ARRIVAL/HARBOR OFFICE//", ""},  // of another class
          {"MSGID/STORM/HARBOR OFFICE//\nHEADER/WEATHER/HARBOR OFFICE//", ""}}) {
        NotedSets noted(text, *entry.messageClass);
        EXPECT_EQ(FindMessageId(*catalogue, entry, noted).value_or(""), expected) << text;
    }
}

TEST(IdentifyingSet, OfTheClassCountsBeforeWhatMessagesSayOfOthers) {
    Mission::File file = SampleCatalogue();
    for (Mission::Set& set : file.sets) {
        if (set.className == "HARBOR" && set.id == "MSGID") set.id = "HEADER";
    }
    std::ranges::find(file.classes, "HARBOR", &Mission::Class::name)->rows.back().id = "HEADER";
    for (Mission::Message& message : file.messages) {
        if (message.className == "HARBOR")
            message.rows.insert(message.rows.begin(),
                                {.id = "REF", .className = "HARBOR", .occurrence = 'M'});
    }
    const OpenedCatalogue catalogue(file);
    const auto& classes = catalogue->Get<ClassIndex>(catalogue->Root()).Classes();
    const auto harbor = std::ranges::find_if(
        classes, [](const ClassIndex::Entry& entry) { return entry.messageClass->name == "HARBOR"; });
    for (const auto& [text, expected] :
         {std::pair("HEADER/BERTH ORDER/HARBOR OFFICE//\nREF/A/ARRIVAL//", "BERTH ORDER"),
          {"HEADER/ICE REPORT/HARBOR OFFICE//\nREF/A/ARRIVAL//", ""}}) {  // which has expired
        NotedSets noted(text, *harbor->messageClass);
        EXPECT_EQ(FindMessageId(*catalogue, *harbor, noted).value_or(""), expected) << text;
    }
}

}  // namespace
