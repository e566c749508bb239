#include "end_to_end/host_folder.h"

#include <gmock/gmock.h>

#include "end_to_end/message_trips.h"
#include "runtime/files.h"

// What hosts learn about the rules that a message of a legacy catalogue breaks.

namespace {

using namespace Dunex::Engine;
using testing::ElementsAre;
using testing::IsEmpty;

const MsgId kArrival{"2024061501", "HARBOR", "ARRIVAL"};
constexpr int kEverything = kCheckStructure | kCheckValues | kCheckRules | kReportAllErrors;

class LegacyRules : public HostFolder {
protected:
    LegacyRules() {
        ImportMissionFile(nullptr, DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID", true);
        arrival_ = ReadFileContents(DUNEX_SOURCE_DIR "/examples/catalogue/messages/arrival.txt");
    }

    void Replace(const std::string& from, const std::string& to) {
        const std::size_t place = arrival_.find(from);
        ASSERT_NE(place, arrival_.npos) << from;
        arrival_.replace(place, from.size(), to);
    }

    static std::string PlaceOf(const MSG_ERRORCODE_LIST_T& error) {
        const std::string set = std::to_string(error.set_ordinal);
        if (error.field_number) return set + '.' + std::to_string(error.field_number) + ": ";
        if (error.set_ordinal) return set + ": ";
        return error.segment ? 's' + std::to_string(error.segment) + ": " : "";
    }

    /// The place in the message, "s6" for the segment that begins with set 6, then the sentence.
    static std::vector<std::string> Describe(const ErrorListHandle& errors) {
        const MessageDefinitionHandle definition = GetMsgDef(kArrival);
        std::vector<std::string> sentences;
        for (MSG_ERRORCODE_LIST_T* error = errors.get(); error; error = error->next)
            sentences.push_back(PlaceOf(*error) + GenerateErrorDesc({kArrival.zoroId}, error,
                                                                    definition.get(), 0, 0, 1, 0, nullptr));
        return sentences;
    }

    std::vector<std::string> JudgeText() {
        RAW_T unused{};
        return Describe(ValidateBuffer(&kArrival, kEverything, 0, 0, AsRaw(arrival_), false, unused));
    }

    std::vector<std::string> JudgeTree() {
        const auto read = ParseMsg(&kArrival, 0, 0, 0, AsRaw(arrival_), false, nullptr);
        return Describe(ValidateMsg(&kArrival, kEverything | kCheckRequiredFields, 0, 0, 0,
                                    read.get<1>().get(), false, nullptr));
    }

    std::string arrival_;
};

TEST_F(LegacyRules, AreSaidInEnglishForEachPlaceThatBreaksThem) {
    EXPECT_THAT(JudgeText(), IsEmpty());
    Replace("/017/", "/-/");
    Replace("BOX/HAL1234561/HAL6543008//\n", "");
    Replace("/FURNITURE AND HOUSEHOLD GOODS/", "/BOXES/");
    Replace("WASTE/250KG//\n", "");
    Replace("REF/A/FERRY PLAN//\nREF/B/NOTICE/003//\n", "");
    Replace("/HELSINGØR/M:4.5/", "/");
    const std::string noBoxes =
        "A condition is violated in the Cargo section group: section Box is required if some "
        "occurrence of field 2 in section Cargo equals \"BOXES\", otherwise it is prohibited";
    EXPECT_THAT(
        JudgeText(),
        ElementsAre(
            "1.3: A condition is violated in the Msgid section: field 3 in section Msgid is required if "
            "section "
            "Drill does not occur",
            "s6: " + noBoxes, "s9: " + noBoxes,
            "A condition is violated in the form: section Waste is required if section Water occurs AND "
            "section Fuel occurs",
            "2.3: A condition is violated in the Ship section: when SHIP.LAST_PORT is absent : REFERENCE is "
            "present;"));
    EXPECT_EQ(JudgeText(), JudgeTree());
}

TEST_F(LegacyRules, JudgeTheRowsOfAPartThatTheyName) {
    Replace("M:4.5", "M:8.5");
    const auto read = ParseMsg(&kArrival, 0, 0, 0, AsRaw(arrival_), false, nullptr);
    const auto judge = [&](int first, int last) {
        return Describe(
            ValidateMsg(&kArrival, kReportAllErrors, 0, first, last, read.get<1>().get(), false, nullptr));
    };
    const std::string tooDeep = "4.4: A condition is violated in the Ship section: SHIP.DRAFT is absent or "
                                "SHIP.DRAFT is FEET or SHIP.DRAFT <= 7.500000;";
    EXPECT_THAT(judge(3, 0), ElementsAre(tooDeep));  // up to the last row
    EXPECT_THAT(judge(0, 4), ElementsAre(tooDeep));
    EXPECT_THAT(judge(5, 0), IsEmpty());
}

TEST_F(LegacyRules, SayNothingAboutSetsAroundASegmentThatIsJudgedAlone) {
    const auto read = ParseMsg(&kArrival, 0, 0, 0, AsRaw(arrival_), false, nullptr);
    const MtfNode* hold = read.get<1>().get();
    while (hold->GetKind() != MtfNodeKind::Segment) hold = hold->next;
    EXPECT_THAT(Describe(ValidateMsg(&kArrival, kEverything, hold->GetProd(), 0, 0, hold->GetFirstChild(),
                                     false, nullptr)),
                IsEmpty());
    EXPECT_THAT(Describe(ValidateMsg(&kArrival, kEverything, hold->GetProd(), 0, 0,
                                     hold->GetFirstChild()->next, false, nullptr)),
                Not(IsEmpty()));  // its first set is missing
}

TEST_F(LegacyRules, CompareOccurrences) {
    Replace("REF/B/", "REF/A/");
    Replace("HOLD/2//", "HOLD/3//");
    EXPECT_THAT(JudgeText(),
                ElementsAre("10.1: A condition is violated in the Hold section: field 1 in section Hold must "
                            "equal this occurrence of section group Hold",
                            "3.1: A condition is violated in the Ref section: field 1 in section Ref must "
                            "not equal field 1 in the previous occurrence of section Ref"));
    EXPECT_EQ(JudgeText(), JudgeTree());
}

}  // namespace
