#include "legacy/catalogue/load/steps.h"

#include <map>
#include <string>

#include "api/plain/special_sets.h"
#include "legacy/catalogue/mission/mission_file_error.h"
#include "legacy/text/legacy_text.h"

namespace Legacy {
namespace {

/// Of fields in a set, and of sets in a message. There may be gaps, but tables are as long as the last one.
constexpr std::int32_t kHighestPosition = 9'999;

/// Trees have ten bits for the number of a set, and the highest ones belong to sets outside of the sequence.
constexpr std::size_t kMostRows = kUnrecognisedSet - 1;

/// Of segments in each other: whoever looks for the place of a set goes through all of them.
constexpr int kMostLevels = 100;

/// Of a value in a binary message, which is written with all its bits.
constexpr std::uint32_t kMostBits = 1'000'000;

/// `owner` is what the log calls the record.
void Refuse(const std::string& owner, const std::string& fault) {
    throw MissionFileError(owner + " has " + fault);
}

void CheckFieldPositions(const Mission::Set& set) {
    std::int32_t last = 0;
    for (const Mission::Alternative& field : set.alternatives) {
        if (field.position < last || field.position > kHighestPosition) {
            Refuse("Set " + set.id + " of class " + set.className + " in SETDEF.FIL",
                   "field position " + std::to_string(field.position) + " behind " + std::to_string(last));
        }
        last = field.position;
    }
}

void CheckSegments(const std::vector<Mission::Row>& rows, const std::string& owner) {
    int open = 0;
    for (const Mission::Row& row : rows) {
        if (row.id == "(START)" && ++open > kMostLevels) Refuse(owner, "too many segments in each other");
        if (row.id == "(END)" && --open < 0) Refuse(owner, "an (END) without its (START)");
    }
    if (open > 0) Refuse(owner, "a (START) without its (END)");
}

/// One below 0 is no size: such a field can be neither read nor written.
void CheckSize(const Mission::FieldEncoding& encoding) {
    if (encoding.bitSize <= kMostBits || static_cast<std::int32_t>(encoding.bitSize) < 0) return;
    Refuse("Field " + encoding.fieldId + " of class " + encoding.className + " in BINENC.FIL",
           std::to_string(encoding.bitSize) + " bits");
}

}  // namespace

void CheckDefinitions(const Mission::File& file) {
    for (const Mission::FieldEncoding& encoding : file.encodings) CheckSize(encoding);
    for (const Mission::Set& set : file.sets) CheckFieldPositions(set);
    std::map<std::string_view, std::size_t> rowsOfClasses;
    for (const Mission::Class& messageClass : file.classes) {
        CheckSegments(messageClass.rows, "Class " + messageClass.name + " in CLSDEF.FIL");
        rowsOfClasses.emplace(StripTrailingBlanks(messageClass.name), messageClass.rows.size());
    }
    for (const Mission::Message& message : file.messages) {
        const std::string owner =
            "Message " + message.id + " of class " + message.className + " in MSGDEF.FIL";
        CheckSegments(message.rows, owner);
        // The numbers of other rows say nothing.
        const std::int32_t last = message.rows.empty() ? 0 : message.rows.back().position;
        if (last < 0 || last > kHighestPosition) Refuse(owner, "a last set in row " + std::to_string(last));
        const std::size_t count = message.rows.size() + rowsOfClasses[StripTrailingBlanks(message.className)];
        if (count > kMostRows) Refuse(owner, std::to_string(count) + " rows with those of its class");
    }
}

}  // namespace Legacy
