/*
 * Builds one catalogue out of four classes of messages. SampleCatalogue() begins with the data of
 * the catalogue itself, and Add() moves the records of each class to the end of the common lists.
 * Number() has to come last, since it counts fields through the joined list and looks up the class
 * of each message.
 */
#include "examples/catalogue/sample_catalogue.h"

#include "examples/catalogue/describe.h"

using namespace Legacy::Mission;

namespace {

/// Appends all records of a class of messages.
void Add(File& file, File&& part) {
    const auto append = [](auto& to, auto& from) {
        to.insert(to.end(), std::make_move_iterator(from.begin()), std::make_move_iterator(from.end()));
    };
    append(file.codes, part.codes);
    append(file.formats, part.formats);
    append(file.fields, part.fields);
    append(file.encodings, part.encodings);
    append(file.sets, part.sets);
    append(file.messages, part.messages);
    append(file.classes, part.classes);
}

/// Fills in what follows from the rest: the numbers of fields and of rows.
void Number(File& file) {
    for (Field& field : file.fields) {
        field.fieldNumber = static_cast<std::int32_t>(&field - file.fields.data()) + 1;
        if (field.formatClassName.empty()) field.formatClassName = field.className;
    }
    // The class has to match too, as ids such as 0007/001 occur in several classes.
    for (Set& set : file.sets) {
        for (Alternative& alternative : set.alternatives) {
            for (const Field& field : file.fields) {
                if (field.id == alternative.fieldId && field.className == alternative.className) {
                    alternative.fieldNumber = field.fieldNumber;
                }
            }
        }
    }
    for (Message& message : file.messages) {
        std::int32_t position = 0;
        for (const Class& messageClass : file.classes) {
            if (messageClass.name == message.className) position = static_cast<int>(messageClass.rows.size());
        }
        // Counting goes on after the rows of the class: HARBOR has two, so the first row of
        // ARRIVAL gets 3.
        for (Row& row : message.rows) row.position = ++position;
    }
}

}  // namespace

File SampleCatalogue() {
    File file{
        .version = "1.2", .name = "HARBOR", .id = "2024061501", .description = "Messages of a small harbor"};
    Add(file, Harbor());
    Add(file, Coast());
    Add(file, Forms());
    Add(file, Buoys());
    Number(file);
    return file;
}
