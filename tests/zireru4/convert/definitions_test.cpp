/*
 * Converts the definitions of the sample message into the C tables and linked lists that hosts
 * get, and compares them as text. Each list is walked through its next pointers and flattened, so
 * that one comparison covers order, number and content. Some tests change the sample first, which
 * is possible because each has a fixture of its own.
 */
#include "zireru4/convert/definitions.h"

#include <sstream>
#include <string>

#include <gtest/gtest.h>

#include "zireru4/store/definition/sample_message.h"

namespace {

using namespace Zireru4;

/// The set sequence, a line for each entry: marks, occurrence, flags, kind of choice, set and name.
std::string SequenceOf(const MESSAGE_DEFINITION_T& definition) {
    std::ostringstream text;
    for (const MESSAGE_AUTOMAT_T* entry = definition.sets; entry; entry = entry->next) {
        // Empty marks leave a blank at the start of the line. In "[ M2O VEHICLE VEHICLE" the
        // bracket is the mark, M the occurrence, 2 the flags and O the kind of choice.
        text << entry->marks << ' ' << entry->occurrence << entry->flags << entry->alternative_kind << ' '
             << entry->set_id << ' ' << entry->set_name << '\n';
    }
    return text.str();
}

// In "1 0002/001 ENML 1-10 1 : GOODS" the letters are kind, legal values, occurrence and
// justification, then come the lengths and the group. The name is empty, so the colon follows a
// blank.
std::string FieldsOf(const SET_DEFINITION_T& set) {
    std::ostringstream text;
    for (const FIELD_T* field = set.fields; field; field = field->next) {
        text << field->position << ' ' << field->field_key << ' ' << field->kind << field->legal_value_kind
             << field->occurrence << field->justification << ' ' << field->min_length << '-'
             << field->max_length << ' ' << field->group << ' ' << field->name << ": " << field->label
             << '\n';
    }
    return text.str();
}

class Definitions : public testing::Test {
protected:
    // The result is the set of the sample itself, not a copy, so changes show in later
    // conversions. The identifier has to be one that the sample has.
    Definition::SetFormat& Set(std::string_view identifier) {
        return *sample_.standard.Find(Definition::kSetById, identifier, Definition::Report::No);
    }

    Definition::SampleMessage sample_;
};

TEST_F(Definitions, AMessageIsListedWithItsSegmentsInBrackets) {
    // A segment gets an entry of its own before and after its sets, but the brackets stand at its
    // first and last real set. LOAD ends both segments and so has two.
    const auto definition = CreateMessageDefinition(sample_.format);
    EXPECT_EQ(SequenceOf(*definition), " M0O MSGID MESSAGEIDENTIFIER\n"
                                       " O5O (START) Vehicles\n"
                                       "[ M2O VEHICLE VEHICLE\n"
                                       " O5O (START) Stops\n"
                                       "|[ M2O STOP STOP\n"
                                       "]] O0O LOAD LOAD\n"
                                       " O8O (END) Stops\n"
                                       " O8O (END) Vehicles\n"
                                       " C0R ROAD ROAD\n"
                                       " C0R FERRY FERRY\n"
                                       " O0O RMKS REMARKS\n");
    // The entries for the start and end of segments count too: seven sets and four of these make
    // 11.
    EXPECT_EQ(definition->set_count, 11);
    ASSERT_EQ(definition->default_count, 1);
    EXPECT_EQ(definition->defaults->set_number, 1);
    EXPECT_EQ(definition->defaults->field_number, 1);
    EXPECT_STREQ(definition->defaults->value, "TRIP");
    EXPECT_EQ(definition->special_set_count, 3);
}

TEST_F(Definitions, ASetIsListedWithEveryFormatOfItsFields) {
    // The three texts are set apart because each goes to another place: the header to the column
    // headings, the name to the label and fudName to the name.
    Definition::FieldFormatPosition& weight = *Set("LOAD").fieldPositions[1];
    weight.columnHeader = "KILOGRAMS";
    weight.name = "WEIGHT OF THE LOAD";
    weight.assignedFieldFormats[0]->fieldFormat->fudName = "WEIGHT";
    const auto table = CreateSetDefinition(Set("LOAD"), nullptr, "TRAVEL 1.0 LONG");
    EXPECT_EQ(table->type, 'C');
    // The first column has no header, so nothing stands before the slash.
    EXPECT_STREQ(table->column_headings, "/KILOGRAMS");
    EXPECT_STREQ(table->class_name, "TRAVEL 1.0");
    EXPECT_EQ(table->field_count, 2);
    EXPECT_EQ(table->position_count, 2);
    EXPECT_EQ(FieldsOf(*table), "1 0002/001 ENML 1-10 1 : GOODS\n"
                                "2 0006/001 ERMR 1-5 1 WEIGHT: WEIGHT OF THE LOAD\n");

    // ROAD has one position with two formats. Each format is a field of its own, hence two fields
    // for one position.
    const auto road = CreateSetDefinition(Set("ROAD"), nullptr, "TRAVEL");
    EXPECT_EQ(road->field_count, 2);
    EXPECT_EQ(road->position_count, 1);
    EXPECT_STREQ(road->column_headings, "");
}

TEST_F(Definitions, TheSetsOfAMessageAreListedForEachPlaceAndThenThoseForAnyPlace) {
    std::string sets;
    // Entries for the start and end of segments have no set and are left out. The last three sets
    // stand nowhere in the sequence of the message.
    const auto list = CreateSetDefinitionList(sample_.format);
    for (const auto* set = list.get(); set; set = set->next)
        sets += set->definition->set_id + std::string(" ");
    EXPECT_EQ(sets, "MSGID VEHICLE STOP LOAD ROAD FERRY RMKS UNRECOG AMPN NARR ");
}

TEST_F(Definitions, ACompositeFieldIsListedElementByElement) {
    const auto& arrival = *Set("STOP").fieldPositions[1]->assignedFieldFormats[0]->fieldFormat->composite;
    const auto elements = CreateCmpFldList(arrival, "TRAVEL 1.0 LONG");
    EXPECT_STREQ(elements->class_name, "TRAVEL 1.0");
    EXPECT_EQ(elements->min_length, 2);
    EXPECT_EQ(elements->legal_value_kind, 'R');
    EXPECT_EQ(elements->checksum_indicator, ' ');
    // The pointers are checked before the next line follows them; the list has exactly three
    // elements.
    ASSERT_TRUE(elements->next && elements->next->next);
    EXPECT_FALSE(elements->next->next->next);
}

}  // namespace
