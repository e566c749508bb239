#include "shared/error_texts/sentence.h"

#include <gtest/gtest.h>

#include "runtime/c_memory.h"
#include "runtime/text_codec.h"

namespace {

using namespace Shared;

/// An error in field 3 of the set EXER, in a segment that begins with UNIT.
struct Sample {
    Sample(int code, std::string_view set = "EXER", std::string_view element = "EXERCISE NAME") {
        record.code = code;
        record.field_number = 3;
        record.segment = 2;
        CopyText(record.segment_name, "UNIT");
        CopyText(record.set_name, set);
        CopyText(record.element_name, element);
        record.condition = condition.data();
    }

    std::string Describe(const SentenceOptions& options) {
        return DescribeError(record, nullptr, texts, options,
                             [](const std::string& rule, const RuleWording& wording) {
                                 return rule + (wording.elementNames ? " with element names" : "");
                             })
            .value_or("no text");
    }

    std::string condition = "(5)F2 %2$s";
    MSG_ERRORCODE_LIST_T record{};
    ErrorTexts texts;
};

TEST(ErrorSentence, NamesWhatIsWrong) {
    const SentenceOptions longText{.longText = true}, upper{.keepCase = true, .longText = true};
    const SentenceOptions element{.useElementName = true, .longText = true};
    const struct {
        int code;
        SentenceOptions options;
        const char* sentence;
    } cases[] = {
        {1, longText, "Line is empty"},
        {12, {}, "Field not filled in"},
        {12, longText, "Field 3 in the Exer section is not filled in"},
        {12, upper, "Field 3 in the EXER section is not filled in"},
        {12, element, "Field 3 in the Exercise Name section is not filled in"},
        {14, longText, "The value of field 3 in the Exer section is illegal"},
        {35, longText, "A condition is violated in the Exer section: (5)F2 %2$s"},
        {35, element, "A condition is violated in the Exercise Name section: (5)F2 %2$s with element names"},
        {36, element, "A condition is violated in the Exercise Name section: (5)F2 %2$s"},
        {66, longText, "The text in field 3 in Exer must NOT contain the character(s): "},
        {0, longText, "no text"},
        {108, longText, "no text"},
        {-1, longText, "no text"},
    };
    for (const auto& c : cases) EXPECT_EQ(Sample(c.code).Describe(c.options), c.sentence) << c.code;
}

TEST(ErrorSentence, SaysWhereAPartIsMissing) {
    Sample missing(30);
    missing.record.field_number = 0;
    EXPECT_EQ(missing.Describe({}), "A required Exer section in the Unit section group is not filled in");
    missing.record.segment_name[0] = '\0';
    EXPECT_EQ(missing.Describe({}), "A required Exer section in the form is not filled in");
}

TEST(ErrorSentence, NamesTheTableOfAValueAtTheWrongSide) {
    Sample value(26);
    value.record.field_number = 0;
    EXPECT_EQ(value.Describe({.longText = true}), "Field value must be right justified in Exer section");
}

TEST(ErrorSentence, LeavesNoGapForALineWithoutSet) {
    const SentenceOptions longText{.longText = true};
    EXPECT_EQ(Sample(4, "", "").Describe(longText), "section is not recognised");
    EXPECT_EQ(Sample(12, "", "").Describe(longText), "Field 3 in the section is not filled in");
    EXPECT_EQ(Sample(14, "", "").Describe(longText), "The value of field 3 in the section is illegal");
}

TEST(ErrorSentence, LeavesNoGapForAFieldWithoutNumber) {
    const struct {
        int code;
        const char* sentence;
    } cases[] = {
        {12, "Field in the Exer section is not filled in"},
        {18, "Field in the Exer section contains illegal character or character combination"},
        {64, "The text in field in Exer must be 0 characters long"},
    };
    for (const auto& c : cases) {
        Sample part(c.code);
        part.record.field_number = 0;
        part.record.component_number = 2;
        EXPECT_EQ(part.Describe({.longText = true}), c.sentence);
    }
}

TEST(ErrorSentence, CallsAnUnknownLineByItsText) {
    Sample unknown(5, "UNRECOG", "1AIRINFO");
    for (int time = 1; time <= 2; ++time)
        EXPECT_EQ(unknown.Describe({}), "The 1Airinfo section is not terminated") << time;
    EXPECT_STREQ(unknown.record.element_name, "1Airinfo");
    EXPECT_EQ(Sample(5, "UNRECOG", "").Describe({}), "The Unrecog section is not terminated");
}

TEST(ErrorSentence, TrimsNamesThatArePaddedToTheirWidth) {
    EXPECT_EQ(Sample(5, "EXER" + std::string(95, ' ')).Describe({}), "The Exer section is not terminated");
}

TEST(ErrorSentence, LeavesNamesToTheHost) {
    char** values = nullptr;
    EXPECT_EQ(Sample(14).Describe({.longText = true, .placeholders = true, .values = &values}),
              "The value of field {3} in the {4} is illegal");
    ASSERT_NE(values, nullptr);
    for (const char* expected : {"Unit", "Exer", "3", "Exer section"}) {
        EXPECT_STREQ(*values, expected);
        std::free(*values++);
    }
    std::free(values - 4);
    EXPECT_EQ(Sample(12).Describe({.longText = true, .placeholders = true}),
              "Field {3} in the {2} section is not filled in");
}

TEST(ErrorTexts, AreReplacedByTheHost) {
    Sample empty(12);
    const auto both = [&] { return empty.Describe({.longText = true}) + ", " + empty.Describe({}); };
    const struct {
        const char* text;
        const char* sentences;
    } steps[] = {
        {"Required|Req", "Required, Req"},
        {"||Needed", "Needed, Req"},
        {"|", "Needed, Req"},
        {"||%2$s||%99$s %n||%s", "Exer, %99$s %n"},
    };
    for (const auto& step : steps) {
        empty.texts.Replace(11, step.text);
        EXPECT_EQ(both(), step.sentences);
    }
    empty.texts.Replace(107, "nothing");
    empty.texts.Replace(67, "%1$s %s%s%n");
    EXPECT_EQ(Sample(14).Describe({.longText = true}), "The value of field 3 in the Exer section is illegal");
    empty.record.code = 14;
    EXPECT_EQ(empty.Describe({.longText = true}), "The value of field 3 in the %1$s Exer%s%n is illegal");
    empty.texts.Replace(13, std::string(10'000, 'x'));
    EXPECT_EQ(empty.Describe({.longText = true}).size(), 1023u);
}

}  // namespace
