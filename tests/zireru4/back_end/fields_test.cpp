#include <gmock/gmock.h>

#include <dunex/functions.h>

#include "api/plain/status.h"
#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

using testing::Contains;
using testing::HasSubstr;

std::string TextOrNone(const char* text) {
    return text ? text : "(none)";
}

class Fields : public testing::Test {
protected:
    Zireru4BackEnd& BackEnd() { return standard_.BackEnd(); }

    AcceptedStandard standard_;
    const MsgId report_ = AcceptedStandard::Message("HUT REPORT");
    const MsgId unknown_ = AcceptedStandard::Message("LOVE LETTER");
};

TEST_F(Fields, AValueIsCheckedAgainstTheFormatOfItsKey) {
    constexpr int kTemperature = 5;  // numbers that the record gives back
    const struct {
        const char *key, *value;
        int code;
        std::string limits, invalid;
    } cases[] = {
        {"0033/001", "-7", 0, "", ""},
        {"0033/001", "-", 61, "1-3 -40 40", "(none)"},  // no value, but a minus without a number
        {"0033/001", "41", 61, "1-3 -40 40", "(none)"},
        {"0033/001", "-1000", 63, "1-3 -40 40", "(none)"},
        {"0033/001", nullptr, 63, "1-3 -40 40", "(none)"},
        {"0036/001", "730", 64, "4-4 (none) (none)", "(none)"},
        {"0010/001", "SUN", 62, "3-6 (none) (none)", "(none)"},
        {"0004/001", "LARCH 5", 66, "3-16 (none) (none)", "5"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.key + std::string(" ") + TextOrNone(each.value));
        const FieldId field = AcceptedStandard::Field(each.key);
        const auto [status, errors] =
            BackEnd().ValidateElmField(&report_, &field, 3, kTemperature, each.value, 'M');
        EXPECT_EQ(status, 0);
        EXPECT_EQ(errors ? errors->code : 0, each.code);
        if (!errors) continue;
        EXPECT_FALSE(errors->next);
        EXPECT_EQ(std::to_string(errors->min_length) + "-" + std::to_string(errors->max_length) + " " +
                      TextOrNone(errors->lower_bound) + " " + TextOrNone(errors->upper_bound),
                  each.limits);
        EXPECT_EQ(TextOrNone(errors->invalid_characters), each.invalid);
        EXPECT_EQ(errors->set_number, 3);
        EXPECT_EQ(errors->component_number, kTemperature);
        EXPECT_STREQ(errors->set_name, "WEATHER");
        EXPECT_EQ(errors->line + errors->column + errors->set_ordinal + errors->field_number, 0);
    }
}

TEST_F(Fields, AValueNeedsAFieldAndAMessage) {
    const FieldId field = AcceptedStandard::Field("0033/001");
    const auto withoutMessage = BackEnd().ValidateElmField(&unknown_, &field, 3, 1, "99", 'M');
    EXPECT_EQ(withoutMessage.status, Status::kNoDefinition);

    EXPECT_FALSE(withoutMessage.result);

    const FieldId notElemental[] = {
        {unknown_, "0033/001"}, AcceptedStandard::Field("0099/001"), AcceptedStandard::Field("0050/001")};
    for (const FieldId& unknown : notElemental) {
        const auto answer = BackEnd().ValidateElmField(&report_, &unknown, 3, 1, "99", 'M');
        EXPECT_EQ(answer.status, Status::kNoDefinition) << unknown.className << unknown.fieldKey;
        EXPECT_FALSE(answer.result);
    }
    EXPECT_THAT(standard_.Log(),
                Contains(HasSubstr("Baseline not found in ValidateElmField, Classname: RARUVUZO 1.0")));
}

TEST_F(Fields, ACompositeValueIsSplitIntoOnePartForEachElement) {
    const struct {
        const char *key, *value, *parts;
    } cases[] = {
        {"0051/001", "14SEP", "14|SEP|"}, {"0050/001", "C 12", "C| |12|"},
        {"0050/001", "C 99", "C| |99|"},  {"0050/001", "C", "C|||"},
        {"0050/001", "", "|||"},          {"0050/001", "C 12345", "C| |12345|"},
    };
    for (const auto& each : cases) {
        const FieldId field = AcceptedStandard::Field(each.key);
        const auto result = BackEnd().SplitField(&field, each.value).result;
        ASSERT_TRUE(result) << each.value;
        std::string parts;
        int count = 0;
        for (const auto* part = result->parts; part; part = part->next, ++count) {
            parts += part->text + std::string("|");
        }
        EXPECT_EQ(parts, each.parts);
        EXPECT_EQ(result->count, count);
        EXPECT_FALSE(result->messages || result->problems);
    }
}

TEST_F(Fields, NothingIsSplitWithoutATextOrACompositeField) {
    const FieldId date = AcceptedStandard::Field("0051/001");
    const FieldId elemental = AcceptedStandard::Field("0033/001");
    const FieldId unknown{unknown_, "0051/001"};
    EXPECT_EQ(BackEnd().SplitField(&date, nullptr).status, 0);
    EXPECT_FALSE(BackEnd().SplitField(&date, nullptr).result);
    EXPECT_EQ(BackEnd().SplitField(&elemental, "14SEP").status, 1);
    EXPECT_EQ(BackEnd().SplitField(&unknown, "14SEP").status, 1);
    EXPECT_THAT(standard_.Log(),
                Contains(HasSubstr("Baseline not found in SplitField, Classname: RARUVUZO 1.0")));
}

TEST_F(Fields, AFieldOfATreeIsCheckedAlone) {
    const std::string text =
        "MSGID/HUT REPORT/RARUVUZO/1.0//\nHUT/LARCH HUT/C 12/-//\nWEATHER/0730/99/SUN/-//\n"
        "CLOSED/SEASON/-//\n";
    const OwnedTree tree = BackEnd().ParseMsg(&report_, text, 0, 0, 0, false).tree;
    ASSERT_TRUE(tree);
    const MtfNode* weather = tree->next->next;
    const MtfNode* temperature = weather->GetFirstChild()->next;
    const auto errors = BackEnd().ValidateField(&report_, temperature, false).result;
    ASSERT_TRUE(errors);
    EXPECT_EQ(errors->code, 61);
    EXPECT_EQ(errors->field_number, 2);
    EXPECT_FALSE(errors->next);

    const auto right = BackEnd().ValidateField(&report_, weather->GetFirstChild(), false);
    EXPECT_EQ(right.status, 0);
    EXPECT_FALSE(right.result);
    EXPECT_EQ(BackEnd().ValidateField(&unknown_, temperature, false).status, Status::kNoDefinition);
    MtfNode* const alone = CreateElementalFieldNode(2, 2);
    EXPECT_EQ(BackEnd().ValidateField(&report_, alone, false).status, Status::kNoDefinition);
    MtfNode::DeleteMtfNode(alone);
}

}  // namespace
}  // namespace Dunex::Engine
