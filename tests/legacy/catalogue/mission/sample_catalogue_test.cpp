#include "examples/catalogue/sample_catalogue.h"

#include <algorithm>

#include <gtest/gtest.h>

namespace Legacy::Mission {
namespace {

template <class Record>
bool Has(const std::vector<Record>& records, const std::string& id, const std::string& className) {
    return std::any_of(records.begin(), records.end(), [&](const Record& record) {
        return record.id == id && record.className == className;
    });
}

/// A catalogue loads without what it lacks, so a slip of the pen would not show.
TEST(SampleCatalogue, HasAllThatItNames) {
    const File file = SampleCatalogue();
    for (const Set& set : file.sets) {
        for (const Alternative& row : set.alternatives) {
            EXPECT_TRUE(Has(file.fields, row.fieldId, row.className)) << set.id << ": " << row.fieldId;
        }
    }
    for (const FieldFormat& format : file.formats) {
        for (const Component& component : format.components) {
            EXPECT_TRUE(Has(file.fields, component.fieldId, component.className)) << format.number;
        }
    }
    for (const Field& field : file.fields) {
        for (const FieldCode& code : field.codes) {
            const auto isMeant = [&](const Code& each) { return each.key == code.key; };
            EXPECT_EQ(std::count_if(file.codes.begin(), file.codes.end(), isMeant), 1)
                << field.id << code.key;
        }
    }
    const auto expectSets = [&](const std::vector<Row>& rows, const std::string& owner) {
        for (const Row& row : rows) {
            if (row.id.starts_with('(')) continue;
            EXPECT_TRUE(Has(file.sets, row.id, row.className)) << owner << ": " << row.id;
        }
    };
    for (const Message& message : file.messages) expectSets(message.rows, message.id);
    for (const Class& messageClass : file.classes) expectSets(messageClass.rows, messageClass.name);
}

}  // namespace
}  // namespace Legacy::Mission
