#include "legacy/catalogue/load/steps.h"

#include <algorithm>

#include "legacy/text/legacy_text.h"
#include "runtime/characters.h"
#include "runtime/log.h"

namespace Legacy {
namespace {

constexpr std::string_view kSegmentStart = "(START)";

/// The first set of a segment tells that it begins one: '+' when it repeats, else 'I'. A segment that does
/// not repeat has 'N'.
char RepetitionOf(const Mission::Row& row, bool isBehindStart) {
    const bool isStart = row.id == kSegmentStart;
    if (isStart && (row.repetition == '-' || row.repetition == 0)) return 'N';
    const bool repeats = row.repetition == 'R' || row.repetition == '*';
    if (isBehindStart && !isStart) return repeats ? '+' : 'I';
    return repeats ? '*' : row.repetition;
}

void LoadRows(const Mission::Message& source, const Model::Catalogue& catalogue, Model::Message& message) {
    message.rows.reserve(source.rows.size());
    bool isBehindStart = false;
    for (const Mission::Row& one : source.rows) {
        Model::Row& row = AddRow(one, catalogue, message.rows);
        row.repetition = RepetitionOf(one, isBehindStart);
        row.sequence = one.sequence;
        row.label = SubCharacters(one.label, 0, 20);
        row.help = one.help;
        isBehindStart = one.id == kSegmentStart;
    }
}

/// Remarks may stand behind the last set, but before one that ends every message; 0 when the message says
/// itself where they stand.
std::int32_t RemarksPositionOf(const std::vector<Mission::Row>& rows, std::size_t rowsOfClass,
                               const Model::Catalogue& catalogue) {
    if (rows.empty() || std::any_of(rows.begin(), rows.end(), [](auto& row) { return row.id == "RMKS"; }))
        return 0;
    const Mission::Row& last = rows.back();
    const Model::Class* messageClass = catalogue.classes.Find(last.className);
    const bool isEnd = messageClass && EndsMessage(Model::StandardOf(*messageClass), last.id);
    // Some files count the rows of each message from 1, or leave the bounds of segments out.
    const std::int32_t position =
        std::max(last.position, static_cast<std::int32_t>(rowsOfClass + rows.size()));
    return isEnd ? position - 1 : position;
}

}  // namespace

void LoadMessages(const std::vector<Mission::Message>& messages, Model::Catalogue& catalogue) {
    for (const Mission::Message& source : messages) {
        const Model::Class* const messageClass = catalogue.classes.Find(source.className);
        if (!messageClass) {  // nobody could work on it
            Log_Write("Skipping message '%s' of the unknown class '%s'", source.id.c_str(),
                      source.className.c_str());
            continue;
        }
        Model::Message& message = catalogue.messages.Add(source.id, source.className);
        message.settings = {1, source.prepare, source.startDate, source.expiryDate, 0};
        message.name = source.name;
        message.rules = source.rules;
        message.acnConditions = source.acnConditions;
        message.help = source.help;
        message.purpose = source.purpose;
        message.plainConditions = source.plainConditions;
        message.notes = source.notes;
        message.sponsors = source.sponsors;
        message.remarks = source.remarks;
        message.relatedDocuments = source.relatedDocuments;
        LoadRows(source, catalogue, message);
        message.remarksPosition = RemarksPositionOf(source.rows, messageClass->rows.size(), catalogue);
        LoadDefaults(source.defaults, message.defaults);
        for (const auto& [name, mode] : source.functions) {
            Model::Function& function = message.functions.emplace_back(message.InHeap());
            function.name = SubCharacters(name, 0, 40);
            function.mode = mode;
        }
    }
}

}  // namespace Legacy
