#include <gmock/gmock.h>

#include <dunex/functions.h>

#include "api/plain/status.h"
#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

using testing::HasSubstr;
using testing::Not;

const std::string kRequest = "MSGID/BED REQUEST/RARUVUZO/1.0//\nHUT/FOX HUT/C 1/R07//\nPARTY/IDA/3/16SEP/-//";

class Formatting : public testing::Test {
protected:
    struct Written {
        int status;
        std::string text;
    };

    Written Reformat(const std::string& text, char form) {
        const auto [status, result] = standard_.BackEnd().ReformatMsg(&request_, text, form);
        return {status, result.value()};
    }

    Written Format(const std::string& text, char form, int options = 0) {
        const MessageAnswer read = standard_.BackEnd().ParseMsg(&request_, text, 0, 0, 0, false);
        const auto [status, written] =
            standard_.BackEnd().FormatMsg(&request_, read.tree.get(), options, false, form, false);
        EXPECT_FALSE(written.lineTooLong);
        return {status, written.text};
    }

    AcceptedStandard standard_;
    const MsgId request_ = AcceptedStandard::Message("BED REQUEST");
};

TEST_F(Formatting, ATreeIsWrittenWithoutTheLineEndThatReformattedXmlHas) {
    const Written xml = Format(kRequest, 'x');
    EXPECT_EQ(xml.status, 0);
    EXPECT_THAT(xml.text, HasSubstr("<Name>FOX HUT</Name>"));
    EXPECT_EQ(Format(xml.text, 't').text, kRequest);
    EXPECT_EQ(Reformat(xml.text, 't').text, kRequest);
    EXPECT_EQ(Reformat(kRequest, 'x').text, xml.text + "\n");
}

TEST_F(Formatting, AMissingValueIsToldForTextAlone) {
    const std::string text = "MSGID/BED REQUEST/RARUVUZO/1.0//\nHUT/FOX HUT/C 1/R07//\nPARTY/IDA//";
    EXPECT_EQ(Format(text, 't').status, Status::kRequiredValueMissing);
    EXPECT_EQ(Format(text, 'x').status, 0);
    EXPECT_EQ(Reformat(Format(text, 'x').text, 't').status, Status::kRequiredValueMissing);
}

TEST_F(Formatting, WhatCouldBeInsertedStandsInXmlAlone) {
    EXPECT_THAT(Format(kRequest, 'x').text, Not(HasSubstr("zolt-create")));
    EXPECT_THAT(Format(kRequest, 'x', kWriteGhosts).text, HasSubstr("zolt-create"));
    EXPECT_EQ(Format(kRequest, 't', kWriteGhosts).text, kRequest);
}

TEST_F(Formatting, ATextWithSeriousErrorsIsNotWrittenAsXml) {
    const MsgId order = AcceptedStandard::Message("SUPPLY ORDER");
    const auto warned =
        standard_.BackEnd().ReformatMsg(&order, "MATERIAL\n/WHAT/AMOUNT/UNIT/PRICE\n/OIL/2/L/1//", 'x');
    EXPECT_EQ(warned.status, Status::kOnlyWarnings);
    EXPECT_THAT(*warned.result, HasSubstr("OIL"));
    const Written refused = Reformat(kRequest + "\n\nPARTY/TOM/1/16SEP/-/X//\n", 'x');
    EXPECT_EQ(refused.status, Status::kCannotReformat);
    EXPECT_EQ(refused.text, "");
}

TEST_F(Formatting, AnUnknownMessageHasNoForm) {
    const MsgId unknown = AcceptedStandard::Message("LOVE LETTER");
    Zireru4BackEnd& backEnd = standard_.BackEnd();
    EXPECT_EQ(backEnd.FormatMsg(&unknown, nullptr, 0, false, 't', false).status, -1);
    EXPECT_EQ(backEnd.MsgGhost(unknown, nullptr).status, 1);
    const Answer<OptionalText> reformatted = backEnd.ReformatMsg(&unknown, kRequest, 'x');
    EXPECT_EQ(reformatted.status, -1);
    EXPECT_FALSE(reformatted.result);
}

}  // namespace
}  // namespace Dunex::Engine
