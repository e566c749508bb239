#pragma once

#include <string_view>

#include "end_to_end/random_catalogue.h"

namespace Legacy::Mission {

/// A message as it is sent.
struct SentMessage {
    std::string header;               ///< of a binary one
    std::string text;                 ///< or bits
    std::vector<std::string> values;  ///< of its fields
    bool isNamed = false;             ///< it says which message it is
};

/// Bits as binary messages have them: each number begins with its lowest bit, and so does each byte.
class Bits {
public:
    void Add(std::uint32_t number, std::size_t count) {
        for (std::size_t i = 0; i < count; ++i, ++length_) {
            if (length_ % 8 == 0) bytes.push_back('\0');
            bytes.back() = static_cast<char>(bytes.back() | (number >> i & 1) << length_ % 8);
        }
    }

    std::string bytes;

private:
    std::size_t length_ = 0;
};

/// Writes right messages as a catalogue defines them.
class RightMessages {
public:
    RightMessages(const File& file, Chance& chance) : file_(file), chance_(chance) {}

    SentMessage Write(const Message& message) {
        sent_ = {};
        bits_ = {};
        message_ = &message;
        const Class& messageClass = *std::ranges::find(file_.classes, message.className, &Class::name);
        isBinary_ = messageClass.type == "VMF";
        WriteRows(messageClass.rows);
        WriteRows(message.rows);
        if (isBinary_) {
            sent_.header = Header();
            sent_.text = bits_.bytes;
            sent_.isNamed = true;
        } else {
            if (chance_.OneIn(2)) WriteSet("RMKS");
            sent_.text.pop_back();
        }
        return std::move(sent_);
    }

private:
    void WriteRows(const std::vector<Row>& rows) {
        for (auto row = rows.begin(); row != rows.end(); ++row) {
            if (row->id == "(START)") {
                const auto first = row + 1;
                row = std::ranges::find(first, rows.end(), "(END)", &Row::id);
                Repeat(row->occurrence, row->repetition, [&] { WriteRows({first, row}); });
            } else {
                Repeat(row->occurrence, row->repetition, [&] { WriteSet(row->id); });
            }
        }
    }

    /// In binary messages bits say whether something is there, and whether it is there again.
    template <class Write> void Repeat(char occurrence, char repetition, Write write) {
        const int times = chance_.Number(occurrence == 'M' ? 1 : 0, repetition == '*' ? 3 : 1);
        if (occurrence != 'M') bits_.Add(times > 0, 1);
        for (int left = times; left > 0; --left) {
            if (repetition == '*') bits_.Add(left > 1, 1);
            write();
        }
    }

    void WriteSet(const std::string& id) {
        const Set& set = *std::ranges::find_if(
            file_.sets, [&](const Set& one) { return one.id == id && one.className == message_->className; });
        if (isBinary_) {
            for (const Alternative& field : set.alternatives)
                Repeat(field.occurrence, field.repeated, [&] { WriteBits(field.fieldId); });
            return;
        }
        sent_.text += id;
        set.type == 2 ? WriteTable(set) : WriteFields(set);
        sent_.text += "//\n";
    }

    // ---- Values

    const FieldKind& KindOf(const std::string& fieldId) const {
        const std::vector<FieldKind>& kinds = isBinary_ ? FieldsOfBits() : FieldsOfTexts();
        return *std::ranges::find_if(kinds, [&](const FieldKind& one) { return one.field.id == fieldId; });
    }

    std::string Value(const std::string& fieldId) {
        const FieldKind& kind = KindOf(fieldId);
        std::string value;
        for (const char* const part : kind.parts) value += Value(part);
        if (!value.empty()) return value;
        const bool isName = fieldId == kMessageName && !isBinary_;
        sent_.isNamed |= isName;
        sent_.values.push_back(isName ? message_->id : chance_.Pick(kind.values));
        return sent_.values.back();
    }

    // ---- Texts

    using Fields = std::vector<Alternative>::const_iterator;

    void WriteFields(const Set& set) {
        leftOut_.clear();
        const Fields group = std::ranges::find(set.alternatives, '*', &Alternative::repeated);
        WritePositions(set.alternatives.begin(), group);
        if (group == set.alternatives.end()) return;
        for (int times = chance_.Number(1, 3); times > 0; --times)
            WritePositions(group, set.alternatives.end());
    }

    /// One of the alternatives for each position.
    void WritePositions(Fields field, Fields end) {
        while (field != end) {
            const Fields next = std::find_if(
                field, end, [&](const Alternative& one) { return one.position != field->position; });
            WriteField(field[chance_.Number(0, static_cast<int>(next - field) - 1)]);
            field = next;
        }
    }

    /// Fields that are left out show only before others.
    void WriteField(const Alternative& field) {
        if (field.occurrence == 'O' && chance_.OneIn(2)) {
            leftOut_ += "/-";
            return;
        }
        sent_.text += std::exchange(leftOut_, "") + '/';
        if (!field.descriptor.empty()) sent_.text += field.descriptor + ':';
        sent_.text += Value(field.fieldId);
    }

    void WriteTable(const Set& set) {
        const std::size_t width = set.columnHeader.find('/', 1) - 1;
        sent_.text += "\n" + set.columnHeader;
        for (int rows = chance_.Number(1, 3); rows > 0; --rows) {
            sent_.text += '\n';
            for (const Alternative& column : set.alternatives) {
                const std::string value = Value(column.fieldId), blanks(width - value.size(), ' ');
                const bool isLast = &column == &set.alternatives.back();
                sent_.text += '/';
                sent_.text += column.justification == 'R' ? blanks + value : isLast ? value : value + blanks;
            }
        }
    }

    // ---- Binary messages

    /// As short as it can be.
    static std::string Header() {
        Bits header;
        header.Add(3, 4);                                      // version of the header
        header.Add(0, 11);                                     // it has no addresses
        header.Add(2, 4);                                      // a binary message
        header.Add(1, 1), header.Add(7, 4);                    // of class VMF-6017B
        header.Add(1, 1), header.Add(1, 4), header.Add(3, 7);  // K01.3
        header.Add(0, 28);                                     // nothing else is told
        return header.bytes;
    }

    void WriteBits(const std::string& fieldId) {
        const FieldKind& kind = KindOf(fieldId);
        for (const char* const part : kind.parts) WriteBits(part);
        if (!kind.parts.empty()) return;
        const FieldEncoding& encoding = kind.encoding;
        std::string value = Value(fieldId);
        if (encoding.type == 'U') {
            std::erase(value, '.');
            bits_.Add(static_cast<std::uint32_t>(std::stoul(value)), encoding.bitSize);
        } else if (encoding.type == 'B') {
            for (const char bit : value) bits_.Add(bit == '1', 1);
        } else {
            if (encoding.type == 'F') value.resize(encoding.bitSize / 7);
            if (value.size() < encoding.bitSize / 7) value += '\x7F';
            for (const char letter : value) bits_.Add(static_cast<std::uint32_t>(letter), 7);
        }
    }

    const File& file_;
    Chance& chance_;
    const Message* message_ = nullptr;
    bool isBinary_ = false;
    SentMessage sent_;
    Bits bits_;
    std::string leftOut_;
};

}  // namespace Legacy::Mission
