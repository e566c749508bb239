/*
 * Turns findings of the validation into the linked records that hosts read, and checks each value
 * that is copied, derived or left out. A finding brings numbers, perhaps a node of the tree and
 * perhaps a shared detail; the message format supplies the names for its numbers. Which members of
 * a record are filled depends on the error code and on the two switches of the conversion.
 */
#include "zireru4/convert/errors.h"

#include <memory>

#include <gtest/gtest.h>

#include "api/tree/owned_tree.h"
#include "zireru4/store/definition/sample_message.h"

using namespace Zireru4;

namespace {

// A finding shares its detail through a pointer, so the temporary is copied into an object that
// lives as long as the finding.
std::shared_ptr<const ErrorDetail> Detail(const ErrorDetail& detail) {
    return std::make_shared<const ErrorDetail>(detail);
}

class ErrorRecords : public testing::Test {
protected:
    // The finding goes in as a list of one with all errors asked for, so the result is a single
    // record.
    Owned<MSG_ERRORCODE_LIST_T> Convert(const ValidationError& error, bool withoutMissingSets = false) const {
        return CreateMsgErrorcodeList(sample_.format, {error}, true, withoutMissingSets);
    }

    const Definition::SampleMessage sample_;
};

TEST_F(ErrorRecords, HaveEveryNumberAndTextOfAFinding) {
    // Every number differs from its neighbours where it can, so that a mix-up of two members
    // shows.
    const auto record = Convert({.code = ErrorCode::LengthOutOfBounds,
                                 .location = {.line = 7, .column = 12, .length = 4},
                                 .setOrdinal = 3,
                                 .segmentStart = 2,
                                 .automatNumber = 5,
                                 .fieldOrdinal = 2,
                                 .componentNumber = 1,
                                 .detail = Detail({.rule = "NOT FOR HOSTS",
                                                   .text = "",
                                                   .descriptor = "NR",
                                                   .minimumLength = 1,
                                                   .maximumLength = 9,
                                                   .maximum = "99",
                                                   .minimum = "10",
                                                   .illegalCharacters = "*"})});
    EXPECT_EQ(record->code, 63);
    EXPECT_EQ(record->line, 7);
    EXPECT_EQ(record->column, 12);
    // The end is column plus length, 12 + 4 = 16, and thus lies just behind the last character.
    EXPECT_EQ(record->end_column, 16);
    EXPECT_EQ(record->set_ordinal, 3);
    EXPECT_EQ(record->segment, 2);
    EXPECT_EQ(record->set_number, 5);
    // The automat number goes to set_number here; only findings about something missing put it
    // into missing_set.
    EXPECT_EQ(record->missing_set, 0);
    EXPECT_EQ(record->field_number, 2);
    EXPECT_EQ(record->component_number, 1);
    // The detail has a rule, but this code is not about a broken rule, so the condition stays
    // null.
    EXPECT_EQ(record->condition, nullptr);
    EXPECT_STREQ(record->detail, "NR");
    EXPECT_EQ(record->min_length, 1);
    EXPECT_EQ(record->max_length, 9);
    EXPECT_STREQ(record->lower_bound, "10");
    EXPECT_STREQ(record->upper_bound, "99");
    EXPECT_STREQ(record->invalid_characters, "*");
}

TEST_F(ErrorRecords, EndWhereNobodyReadsOn) {
    // With all errors asked for, the list stops at 10,000 records, half of what is given.
    // Otherwise it stops after the first.
    const ValidationErrors errors(20'000, {.code = ErrorCode::EmptyLine});
    const auto count = [&](bool all) {
        int records = 0;
        const auto list = CreateMsgErrorcodeList(sample_.format, errors, all, false);
        for (const auto* record = list.get(); record; record = record->next) ++records;
        return records;
    };
    EXPECT_EQ(count(true), 10'000);
    EXPECT_EQ(count(false), 1);
}

TEST_F(ErrorRecords, NameThePlaceOfAFinding) {
    // The findings below hold only a plain pointer to this node, so it has to outlive them.
    const Dunex::Engine::OwnedTree line(Dunex::Engine::CreateSetNodeWithText(995, false, "FORD"));
    const auto text = Detail({.text = "BOAT"});
    // The automat number decides first: 5 is the set STOP in the segment Stops, while 4 is the
    // start of that segment, whose name then fills all three places. Number 995 gives no set name,
    // and the element comes from the node. Without a number the set is named by the detail, and so
    // is the element if there is no node.
    const struct {
        ValidationError error;
        const char *segment, *set, *element;
    } cases[] = {
        {{.automatNumber = 1}, "", "MSGID", "MESSAGEIDENTIFIER"},
        {{.automatNumber = 5}, "Stops", "STOP", "STOP"},
        {{.automatNumber = 4}, "Stops", "Stops", "Stops"},
        {{.automatNumber = 996}, "", "AMPN", "AMPLIFICATION"},
        {{.automatNumber = 995, .node = line.get()}, "", "", "FORD"},
        {{.node = line.get(), .detail = text}, "", "BOAT", "FORD"},
        {{.detail = text}, "", "BOAT", "BOAT"},
    };
    for (const auto& each : cases) {
        const auto record = Convert(each.error);
        EXPECT_STREQ(record->segment_name, each.segment) << each.element;
        EXPECT_STREQ(record->set_name, each.set) << each.element;
        EXPECT_STREQ(record->element_name, each.element);
    }
}

TEST_F(ErrorRecords, TellWhatIsMissingOnlyToHostsThatAskAboutATree) {
    for (const ErrorCode code :
         {ErrorCode::MissingSet, ErrorCode::MissingSetOfChoice, ErrorCode::MissingSegment,
          ErrorCode::MissingSegmentOfChoice, ErrorCode::NoInitialSet}) {
        // For these codes the number 5 tells what is missing, and the ordinal 9 is dropped, since
        // a missing set has no place in the text. The segment is kept.
        const ValidationError error{.code = code, .setOrdinal = 9, .segmentStart = 2, .automatNumber = 5};
        const auto record = Convert(error);
        EXPECT_EQ(record->missing_set, 5);
        EXPECT_EQ(record->segment, 2);
        EXPECT_EQ(record->set_ordinal, 0);
        // The other switch clears the number of the missing set.
        EXPECT_EQ(Convert(error, true)->missing_set, 0);
    }
}

TEST_F(ErrorRecords, HaveTheRuleThatIsBroken) {
    EXPECT_STREQ(Convert({.code = ErrorCode::BrokenRule, .detail = Detail({.rule = "A OR B"})})->condition,
                 "A OR B");
    // Without a detail the condition is an empty text, not null, so hosts can still tell a broken
    // rule from other errors.
    EXPECT_STREQ(Convert({.code = ErrorCode::BrokenRule})->condition, "");
}

TEST_F(ErrorRecords, ComeInOrderOrOnlyTheFirst) {
    const ValidationErrors errors{{.code = ErrorCode::SetNotTerminated},
                                  {.code = ErrorCode::LeadingBlank},
                                  {.code = ErrorCode::IllegalCharacters}};
    const auto codes = [&](bool allErrors) {
        std::vector<int> found;
        const auto records = CreateMsgErrorcodeList(sample_.format, errors, allErrors, false);
        for (const auto* record = records.get(); record; record = record->next) found.push_back(record->code);
        return found;
    };
    EXPECT_EQ(codes(true), (std::vector{5, 58, 66}));
    EXPECT_EQ(codes(false), (std::vector{5}));
    // No findings give no list at all, rather than an empty record.
    EXPECT_EQ(CreateMsgErrorcodeList(sample_.format, {}, true, false), nullptr);
}

}  // namespace
