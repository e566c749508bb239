/*
 * Checks the English sentences that DescribeSnRule() makes of rules. SampleNames supplies a small
 * message definition, built by hand as linked lists, and the fixture hands it to the wording
 * together with the error texts. A test changes the names, the texts or the options and then calls
 * Describe(), which sees those changes because the wording refers to the fixture's own objects. A
 * rule that cannot be worded comes back as it was written, and text that is no rule gives an empty
 * sentence.
 */
#include "legacy/rules/sn/description.h"

#include <deque>

#include <gtest/gtest.h>

#include "runtime/log_file.h"
#include "runtime/text_codec.h"

namespace Legacy {
namespace {

/// MSGID, a segment with EXER and 1UNIT in it, and NARR; AMPN and RMKS may stand anywhere.
struct SampleNames {
    SampleNames() {
        for (const char* name : {"MSGID", "(START)", "EXER", "1UNIT", "(END)", "NARR"}) {
            // The list is linked by address, so the rows live in a deque, which does not move them
            // when it grows.
            MESSAGE_AUTOMAT_T& row = rows.emplace_back();
            CopyText(row.set_id, name);
            // Flag 4 marks the start of a segment and 8 its end. Such rows take no set number:
            // EXER is set 2, 1UNIT set 3 and NARR set 4.
            row.flags = name[0] != '(' ? 0 : name[1] == 'S' ? 4 : 8;
            if (rows.size() > 1) rows[rows.size() - 2].next = &row;
        }
        rows[2].set_name = exercise;
        // The distance from the start of the array gives AMPN 996 and RMKS 997.
        for (auto& set : special) set.number = 996 + static_cast<int>(&set - special);
        special[0].next = &special[1];
        special[0].set_id = ampn;
        special[1].set_id = rmks;
        definition.sets = &rows[0];
        definition.special_sets = special;
    }

    std::deque<MESSAGE_AUTOMAT_T> rows;
    MESSAGE_FREETEXT_T special[2]{};
    char exercise[9] = "EXERCISE", ampn[5] = "AMPN", rmks[5] = "RMKS";
    MESSAGE_DEFINITION_T definition{};
};

class SnDescription : public testing::Test {
protected:
    std::string Describe(const std::string& rule) { return DescribeSnRule(rule, wording_); }

    LogFile log_;
    SampleNames names_;
    Shared::ErrorTexts texts_;
    // Must stand behind texts_ and names_, since members are initialised in the order of their
    // declaration and this one takes both.
    Shared::RuleWording wording_{texts_, Shared::TextForm::Long, &names_.definition};
};

TEST_F(SnDescription, WordsEveryForm) {
    // Subscripts choose the words: ",T" is this occurrence, ",P" the previous, ",L" the last, ",N"
    // some, ",0" none and a number that occurrence. A letter such as ",A" means the corresponding
    // occurrence if both sides carry it, but some occurrence if only the right side does. QP adds
    // the "otherwise" part that Q lacks.
    const struct {
        const char* rule;
        const char* sentence;
    } cases[] = {
        {"(2)F2 Q ([1]@)", "field 2 in section Exer is required if section Msgid occurs"},
        {"(3)QP ([4]!@)",
         "section 1Unit is required if section Narr does not occur, otherwise it is prohibited"},
        {"(9)P ", "section SET9 is prohibited"},
        {"(996)P ([997]@)", "section AMPN is prohibited if section RMKS occurs"},
        {"(2) @= 3", "the number of occurrences of section Exer must equal 3"},
        {"(2)F1 < 3000000000", "field 1 in section Exer must be less than 3000000000"},
        {"(2)F1 = FF12-3 / R2 & R-1", "field 1 in section Exer must equal FFIRN/FUDN 0012-003 OR the number "
                                      "of characters remaining on the line "
                                      "plus 2 AND the number of characters remaining on the line minus 1"},
        {"(2)F1 A \"X\"*", "field 1 in section Exer is assigned the value \"X\"*"},
        {"(2S)(3)FG,T F2,L ?< 5", "the last occurrence of field 2 in this occurrence of the field group in "
                                  "section 1Unit in section group "
                                  "Exer must be shorter than 5"},
        {"(2S),P(3I)(4),2 != [4],T", "occurrence 2 of section Narr in section alternative 3 in the previous "
                                     "occurrence of section group Exer "
                                     "must not equal this occurrence of section Narr"},
        {"(1)F1 > [2]",
         "field 1 in section Msgid must be greater than the number of occurrences of section Exer"},
        {"(2)F2,A = [3]F1,A",
         "field 2 in section Exer must equal the corresponding occurrence of field 1 in section 1Unit"},
        {"(2) = [3]F1,A", "section Exer must equal some occurrence of field 1 in section 1Unit"},
        {"(1)M (([2]@) & ([3]F1 = \"X\"))",
         "section Msgid is required if section Exer occurs AND field 1 in section 1Unit equals \"X\""},
        {"(1)M ((([2],N@)/([2],0@))&([3]F1 @> 1))",
         "section Msgid is required if (some occurrence of section Exer occurs OR no occurrence of section "
         "Exer "
         "occurs) AND the number of occurrences of field 1 in section 1Unit is greater than 1"},
        // Without phrases for a condition.
        {"(1)M ([2]F1 A 2 )", "(1)M ([2]F1 A 2 )"},
        {"(1)M ([2]F1 ?< 2 )", "(1)M ([2]F1 ?< 2 )"},
        {"(1) = [0]", "section Msgid must equal the number of occurrences of "},
        {"no rule", ""},
        {"", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(Describe(c.rule), c.sentence);
}

TEST_F(SnDescription, NamesSetsAsTheHostWants) {
    // The options add up from here on. Without keepCase the set would read "Exer".
    wording_.keepCase = true;
    EXPECT_EQ(Describe("(2)P"), "section EXER is prohibited");
    // 1UNIT has no set_name, so its id stands in for it.
    wording_.elementNames = true;
    EXPECT_EQ(Describe("(2)P ([3]@)"), "section EXERCISE is prohibited if section 1UNIT occurs");
    wording_.definition = nullptr;
    EXPECT_EQ(Describe("(2)P ([996]@)"), "section SET2 is prohibited if section SET996 occurs");
}

TEST_F(SnDescription, TellsSetsOfTheSameNameApartByTheirLabels) {
    char arrival[] = "ARRIVAL", departure[] = "DEPARTURE";
    // A label alone changes nothing as long as no other set is worded the same.
    names_.rows[2].label = arrival;
    EXPECT_EQ(Describe("(2)M ([4]!@)"), "section Exer is required if section Narr does not occur");
    CopyText(names_.rows[5].set_id, "EXER");
    names_.rows[5].label = departure;
    EXPECT_EQ(Describe("(2)M ([4]!@)"),
              "section Exer (Arrival) is required if section Exer (Departure) does not occur");
    // Set 2 is now worded by its set_name and set 4, which has none, by its id. The two differ
    // again, so the labels go.
    wording_.elementNames = wording_.keepCase = true;
    EXPECT_EQ(Describe("(2)M ([4]!@)"), "section EXERCISE is required if section EXER does not occur");
}

TEST_F(SnDescription, SurvivesAnyPhraseAndRule) {
    // With 100,001 conditions the rule is too long to be worded and is answered unchanged.
    std::string longRule = "(1)M (([1]@)";
    for (int i = 0; i < 100'000; ++i) longRule += "&([1]@)";
    longRule += ')';
    EXPECT_EQ(Describe(longRule), longRule);
    // The phrase takes its first argument twice, so text nested through 60 joints would double
    // each time, towards 2^60 copies. It also names a ninth argument and %n, which in printf
    // stores a number instead of printing one.
    texts_.Replace(static_cast<unsigned>(Shared::TextRow::And), "%1$s%1$s%9$s%n");
    std::string rule = "(1)M (([1]@)";
    for (int i = 0; i < 60; ++i) rule += "&([1]@)";
    rule += ')';
    EXPECT_EQ(Describe(rule), rule);
}

}  // namespace
}  // namespace Legacy
