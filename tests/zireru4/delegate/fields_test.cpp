/*
 * Checks single fields through the delegate: a value given as text, a composite value split into
 * its elements, and a field node within a parsed tree. The calls return a status and fill a handle
 * with errors or parts, so both have to be looked at: a wrong value still returns 0 and shows only
 * in the handle. Unknown messages and fields are tried as well, and some of them leave a line in
 * the log.
 */
#include <gmock/gmock.h>

#include <dunex/functions.h>

#include "api/back_end/status.h"
#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

using testing::Contains;
using testing::HasSubstr;

// Records may have null for a text they do not fill, and a string must not be built from null.
std::string TextOrNone(const char* text) {
    return text ? text : "(none)";
}

class Fields : public testing::Test {
protected:
    Zireru4Delegate& BackEnd() { return standard_.BackEnd(); }

    AcceptedStandard standard_;
    const MsgId report_ = AcceptedStandard::Message("HUT REPORT");
    const MsgId unknown_ = AcceptedStandard::Message("LOVE LETTER");
};

TEST_F(Fields, AValueIsCheckedAgainstTheFormatOfItsKey) {
    constexpr int kTemperature = 5;  // numbers that the record gives back
    // The limits are the shortest and longest length, then the lower and upper bound. 41 is above
    // 40 and gives 61, -1000 has too many digits and gives 63, and 730 lacks one of four digits
    // and gives 64. Null counts as a wrong length.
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
        {"0099/001", "X", 0, "", ""},  // an unknown field
        {"0050/001", "X", 0, "", ""},  // a composite one
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.key + std::string(" ") + TextOrNone(each.value));
        const FieldId field = AcceptedStandard::Field(each.key);
        ErrorListHandle errors;
        EXPECT_EQ(
            BackEnd().ValidateElmField(&report_, &field, 3, kTemperature, each.value, 'M', errors.slot()), 0);
        EXPECT_EQ(errors ? errors->code : 0, each.code);
        // Valid values, unknown fields and composite ones leave no record, so there is nothing
        // more to compare.
        if (!errors) continue;
        EXPECT_FALSE(errors->next);
        EXPECT_EQ(std::to_string(errors->min_length) + "-" + std::to_string(errors->max_length) + " " +
                      TextOrNone(errors->lower_bound) + " " + TextOrNone(errors->upper_bound),
                  each.limits);
        EXPECT_EQ(TextOrNone(errors->invalid_characters), each.invalid);
        EXPECT_EQ(errors->set_number, 3);
        EXPECT_EQ(errors->component_number, kTemperature);
        EXPECT_STREQ(errors->set_name, "WEATHER");
        // A value checked alone has no place in a text, so all four numbers stay 0.
        EXPECT_EQ(errors->line + errors->column + errors->set_ordinal + errors->field_number, 0);
    }
}

TEST_F(Fields, AValueNeedsAFieldAndAMessage) {
    // The field allows -40 to 40, so an empty list for 99 shows that the value was not checked at
    // all.
    const FieldId field = AcceptedStandard::Field("0033/001");
    ErrorListHandle errors;
    EXPECT_EQ(BackEnd().ValidateElmField(&unknown_, &field, 3, 1, "99", 'M', errors.slot()), 1);
    EXPECT_FALSE(errors);

    // The key exists, but the message in the field id does not. Unlike an unknown message in the
    // call, this returns 0.
    const FieldId unknown{unknown_, "0033/001"};
    EXPECT_EQ(BackEnd().ValidateElmField(&report_, &unknown, 3, 1, "99", 'M', errors.slot()), 0);
    EXPECT_FALSE(errors);
    EXPECT_THAT(standard_.Log(),
                Contains(HasSubstr("Baseline not found in ValidateElmField, Classname: RARUVUZO 1.0")));
}

TEST_F(Fields, ACompositeValueIsSplitIntoOnePartForEachElement) {
    // Each element gets a part, even an empty one: "C" alone gives three parts, two of them empty.
    // Splitting does not judge the values, so 99 and 12345 come through whole.
    const struct {
        const char *key, *value, *parts;
    } cases[] = {
        {"0051/001", "14SEP", "14|SEP|"}, {"0050/001", "C 12", "C| |12|"},
        {"0050/001", "C 99", "C| |99|"},  {"0050/001", "C", "C|||"},
        {"0050/001", "", "|||"},          {"0050/001", "C 12345", "C| |12345|"},
    };
    for (const auto& each : cases) {
        const FieldId field = AcceptedStandard::Field(each.key);
        SplitFieldHandle result;
        ASSERT_EQ(BackEnd().SplitField(&field, each.value, result.slot()), 0) << each.value;
        std::string parts;
        int count = 0;
        for (const auto* part = result->parts; part; part = part->next, ++count) {
            parts += part->text + std::string("|");
        }
        EXPECT_EQ(parts, each.parts);
        // The count in the result has to agree with the length of its list.
        EXPECT_EQ(result->count, count);
        EXPECT_FALSE(result->messages || result->problems);
    }
}

TEST_F(Fields, NothingIsSplitWithoutATextOrACompositeField) {
    const FieldId date = AcceptedStandard::Field("0051/001");
    const FieldId elemental = AcceptedStandard::Field("0033/001");
    const FieldId unknown{unknown_, "0051/001"};
    // One handle serves all three calls and is still empty at the end. A missing text is no
    // failure and returns 0, the other two return 1.
    SplitFieldHandle result;
    EXPECT_EQ(BackEnd().SplitField(&date, nullptr, result.slot()), 0);
    EXPECT_EQ(BackEnd().SplitField(&elemental, "14SEP", result.slot()), 1);
    EXPECT_EQ(BackEnd().SplitField(&unknown, "14SEP", result.slot()), 1);
    EXPECT_FALSE(result);
    EXPECT_THAT(standard_.Log(),
                Contains(HasSubstr("Baseline not found in SplitField, Classname: RARUVUZO 1.0")));
}

TEST_F(Fields, AFieldOfATreeIsCheckedAlone) {
    std::string text = "MSGID/HUT REPORT/RARUVUZO/1.0//\nHUT/LARCH HUT/C 12/-//\nWEATHER/0730/99/SUN/-//\n"
                       "CLOSED/SEASON/-//\n";
    char form = 0;
    TreeHandle tree;
    SET_LINE_LIST_T* lines = nullptr;
    ErrorListHandle errors;
    // The text is read without complaint although two values are wrong; they are judged only when
    // a field is validated.
    ASSERT_EQ(BackEnd().ParseMsg(&report_, 0, 0, 0, {static_cast<std::uint32_t>(text.size()), text.data()},
                                 form, tree, lines, errors.slot(), false, nullptr),
              0);
    // The sets are siblings in the order of the text, so two steps from MSGID lead to WEATHER. Its
    // second child is the temperature 99.
    const MtfNode* weather = tree->next->next;
    const MtfNode* temperature = weather->GetFirstChild()->next;
    EXPECT_EQ(BackEnd().ValidateField(&report_, temperature, errors.slot(), false), 0);
    ASSERT_TRUE(errors);
    EXPECT_EQ(errors->code, 61);
    EXPECT_EQ(errors->field_number, 2);
    // SUN in the same set is wrong as well, but only the given field is checked, so 61 is the only
    // error.
    EXPECT_FALSE(errors->next);

    // The first handle already holds an error, so a fresh one shows that the next calls add none.
    ErrorListHandle none;
    EXPECT_EQ(BackEnd().ValidateField(&report_, weather->GetFirstChild(), none.slot(), false), 0);
    EXPECT_EQ(BackEnd().ValidateField(&unknown_, temperature, none.slot(), false), Status::kNoDefinition);
    // Without a set above it, the node has no definition to be checked against. No tree owns it,
    // so it is deleted by hand.
    MtfNode* const alone = CreateElementalFieldNode(2, 2);
    EXPECT_EQ(BackEnd().ValidateField(&report_, alone, none.slot(), false), Status::kNoDefinition);
    MtfNode::DeleteMtfNode(alone);
    EXPECT_FALSE(none);
}

}  // namespace
}  // namespace Dunex::Engine
