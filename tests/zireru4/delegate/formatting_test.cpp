#include <gmock/gmock.h>

#include <dunex/functions.h>

#include "api/back_end/status.h"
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

    static RAW_T AsRaw(std::string& text) { return {static_cast<std::uint32_t>(text.size()), text.data()}; }

    Written Reformat(std::string text, char form) {
        TextHandle result;
        const int status = standard_.BackEnd().ReformatMsg(&request_, AsRaw(text), form, result.slot());
        EXPECT_EQ(result->buffer[result->length], '\0');
        return {status, std::string(result->buffer, result->length)};
    }

    Written Format(std::string text, char form, int flags = 0) {
        char readForm = 0;
        TreeHandle tree;
        SET_LINE_LIST_T* lines = nullptr;
        ErrorListHandle errors;
        standard_.BackEnd().ParseMsg(&request_, 0, 0, 0, AsRaw(text), readForm, tree, lines, errors.slot(),
                                     false, nullptr);
        TextHandle result;
        bool lineTooLong = false;
        const int status = standard_.BackEnd().FormatMsg(&request_, tree.get(), flags, false, form,
                                                         result.slot(), lineTooLong, false);
        EXPECT_FALSE(lineTooLong);
        EXPECT_EQ(result->buffer[result->length], '\0');
        return {status, std::string(result->buffer, result->length)};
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
    const Written warned = Reformat(kRequest + "  \n", 'x');
    EXPECT_EQ(warned.status, Status::kOnlyWarnings);
    EXPECT_THAT(warned.text, HasSubstr("FOX HUT"));
    const Written refused = Reformat(kRequest + "\n\nPARTY/TOM/1/16SEP//  X\n", 'x');
    EXPECT_EQ(refused.status, Status::kCannotReformat);
    EXPECT_EQ(refused.text, "");
}

TEST_F(Formatting, AnUnknownMessageHasNoForm) {
    const MsgId unknown = AcceptedStandard::Message("LOVE LETTER");
    std::string text = kRequest;
    TextHandle result;
    GhostItemHandle ghosts;
    bool lineTooLong = false;
    EXPECT_EQ(
        standard_.BackEnd().FormatMsg(&unknown, nullptr, 0, false, 't', result.slot(), lineTooLong, false),
        -1);
    EXPECT_EQ(standard_.BackEnd().ReformatMsg(&unknown, AsRaw(text), 'x', result.slot()), -1);
    EXPECT_EQ(standard_.BackEnd().MsgGhost(unknown, nullptr, ghosts.slot()), 1);
    EXPECT_EQ(standard_.BackEnd().BuildLongVers(&unknown, AsRaw(text), result.slot()), 1);
    EXPECT_FALSE(result || ghosts);
}

}  // namespace
}  // namespace Dunex::Engine
