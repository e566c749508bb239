#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "end_to_end/chance.h"
#include "legacy/catalogue/mission/layout.h"

namespace Legacy::Mission {

/// One of many authors of mission files, with habits of his own. None changes what a catalogue means.
class Author {
public:
    explicit Author(Chance& chance) : chance_(chance) {}

    std::string habits;  ///< for who looks for a fault

    File Rewrite(File file) {
        if (Has("no longest line")) {
            for (Class& one : file.classes) one.maximumLineLength = 0;
        } else if (Has("free text known by its length")) {
            ForFields(file, 'F', [](Field& text) { text.kind = 'E', text.maximumLength = 999; });
        }
        if (Has("composites as long as their parts"))
            ForFields(file, 'C', [](Field& field) { field.minimumLength = field.maximumLength = 0; });
        if (Has("any characters in some fields")) {
            for (Field& field : file.fields)
                if (chance_.OneIn(2)) field.characterMask = 0;
        }
        if (Has("no classes of characters")) {
            for (Class& one : file.classes) one.characterClasses.clear();
        }
        if (Has("formats of no class")) {
            for (Field& field : file.fields) field.formatClassName.clear();
        }
        if (Has("formats of four digits")) AddDigit(file);
        if (Has("binary numbers without scale")) {
            for (FieldEncoding& one : file.encodings) one.pIncrement = one.qIncrement = 0;
        }

        if (Has("fields numbered in each class")) NumberInClasses(file);
        if (Has("rows of sets with numbers of their own"))
            ForRows(file, [](Alternative& row) { row.fieldNumber = row.position; });
        if (Has("columns without a side"))
            ForRows(file, [](Alternative& row) { row.justification = row.justification == 'R' ? 'R' : 0; });
        if (Has("free text known by its field")) {
            for (Set& set : file.sets)
                if (set.type == 1) set.type = 0;
        }
        if (Has("rows counted in each message")) {
            for (Message& message : file.messages)
                for (Row& row : message.rows) row.position = static_cast<int>(&row - message.rows.data()) + 1;
        }

        if (Has("hyphens for no")) {
            ForRows(file, [](Alternative& row) { row.repeated = row.repeated ? row.repeated : '-'; });
            for (Message& message : file.messages)
                for (Row& row : message.rows) row.sequence = '-';
        }
        if (Has("columns of a fixed width")) {
            FillUp(file.codes);
            FillUp(file.formats);
            FillUp(file.fields);
            FillUp(file.encodings);
            FillUp(file.sets);
            FillUp(file.messages);
            FillUp(file.classes);
        }
        return file;
    }

private:
    bool Has(const char* habit) {
        if (chance_.OneIn(2)) return false;
        habits += std::string(habits.empty() ? "" : ", ") + habit;
        return true;
    }

    template <class Change> static void ForFields(File& file, char kind, Change change) {
        for (Field& field : file.fields)
            if (field.kind == kind) change(field);
    }
    template <class Change> static void ForRows(File& file, Change change) {
        for (Set& set : file.sets) std::ranges::for_each(set.alternatives, change);
    }

    static void AddDigit(File& file) {
        const auto lengthen = [](std::string& id) { id.insert(0, "0"); };
        for (Field& field : file.fields) lengthen(field.id);
        for (FieldEncoding& encoding : file.encodings) lengthen(encoding.fieldId);
        for (FieldFormat& format : file.formats) {
            lengthen(format.number);
            for (Component& component : format.components) lengthen(component.fieldId);
        }
        ForRows(file, [&](Alternative& row) { lengthen(row.fieldId); });
    }

    static void NumberInClasses(File& file) {
        std::map<std::string, std::int32_t> first;
        for (Field& field : file.fields)
            field.fieldNumber -= first.try_emplace(field.className, field.fieldNumber - 1).first->second;
        ForRows(file, [&](Alternative& row) { row.fieldNumber -= first[row.className]; });
    }

    // ---- As databases export tables: blanks fill up each text to the width of its column, and are nothing

    template <class Record> static void FillUp(std::vector<Record>& records) {
        for (Record& record : records)
            std::apply([&](const auto&... member) { (FillUp(record, member), ...); }, layout<Record>);
    }
    template <class Record, class T> static void FillUp(Record& record, T Record::*member) {
        FillUp(record.*member);
    }
    template <class Record, class Other> static void FillUp(Record& record, const Other& other) {
        if constexpr (requires { other.member; }) FillUp(record, other.member);
    }

    static void FillUp(std::string& text) { text.resize(std::max<std::size_t>(text.size(), 40), ' '); }
    static void FillUp(char& letter) { letter = letter ? letter : ' '; }
    template <class Number> static void FillUp(Number&) {}

    Chance& chance_;
};

}  // namespace Legacy::Mission
