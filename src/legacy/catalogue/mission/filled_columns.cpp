#include "legacy/catalogue/mission/filled_columns.h"

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

#include "runtime/characters.h"

namespace Legacy::Mission {
namespace {

/// A blank alone is a value, and so is what has the length of its field only with its blanks.
void CleanCodes(File& file) {
    std::map<std::int32_t, const Field*> fields;
    for (const Field& field : file.fields) {
        for (const FieldCode& code : field.codes) fields.emplace(code.key, &field);
    }
    for (Code& code : file.codes) {
        std::string text = code.code;
        CutBlanks(text);
        const auto field = fields.find(code.key);
        const bool needsBlanks = field != fields.end() &&
                                 CountCharacters(text) < field->second->minimumLength &&
                                 CountCharacters(code.code) <= field->second->maximumLength;
        if (!text.empty() && !needsBlanks) code.code = std::move(text);
    }
}

/// How many characters a field can have, with its descriptor.
std::size_t LongestValue(const Alternative& one, const std::vector<Field>& fields) {
    const auto field = std::ranges::find_if(fields, [&](const Field& known) {
        return known.id == one.fieldId && known.className == one.className;
    });
    if (field == fields.end()) return 0;
    return field->maximumLength + (one.descriptor.empty() ? 0 : CountCharacters(one.descriptor) + 1);
}

/// The last column of a table is as wide as the blanks behind its head say, unless they fill up all heads
/// alike. Then values at its right side tell: it is as wide as the longest one.
void CleanColumnHeaders(File& file) {
    const auto width = [](const Set& set) { return CountCharacters(set.columnHeader); };
    const bool areFilledUp = std::ranges::all_of(
        file.sets, [&](const Set& set) { return width(set) == width(file.sets.front()); });
    if (!areFilledUp) return;
    for (Set& set : file.sets) {
        std::string& header = set.columnHeader;
        const std::size_t filledUp = header.size();
        CutBlanks(header);
        if (header.empty() || set.alternatives.empty() || set.alternatives.back().justification != 'R')
            continue;
        const std::size_t lastHead = header.rfind(header.front()) + 1;
        const std::size_t end = lastHead + LongestValue(set.alternatives.back(), file.fields);
        header.resize(std::clamp(end, header.size(), filledUp), ' ');
    }
}

/// "+ " is a mark, and a single "+" may be filled up.
void CleanMark(std::string& mark) {
    std::string text = mark;
    CutBlanks(text);
    if (text.empty() || mark.size() > text.size() + 1) mark = text;
}

/// "-" is the answer "no" also where others give a letter.
void CleanLetter(char& letter) {
    if (letter == '-') letter = 0;
}

void Clean(Class& messageClass, const std::vector<Set>& sets) {
    if (messageClass.type == "VMF") {  // texts may have a blank between fields, or where there is no data
        CutBlanks(messageClass.fieldMarker);
        CutBlanks(messageClass.noDataMarker);
    }
    CleanMark(messageClass.setContinuation);
    CleanMark(messageClass.freeTextContinuation);
    const auto hasDescriptors = [&](const Set& set) {
        return set.className == messageClass.name &&
               std::ranges::any_of(set.alternatives, [](auto& one) { return !one.descriptor.empty(); });
    };
    if (std::ranges::none_of(sets, hasDescriptors)) CutBlanks(messageClass.descriptorMarker);
}

}  // namespace

void CleanFilledMembers(File& file) {
    CleanCodes(file);
    CleanColumnHeaders(file);
    for (Class& messageClass : file.classes) Clean(messageClass, file.sets);
    for (Message& message : file.messages) {
        for (Row& row : message.rows) CleanLetter(row.sequence);
    }
    for (Set& set : file.sets) {
        for (Alternative& field : set.alternatives) CleanLetter(field.repeated);
    }
}

}  // namespace Legacy::Mission
