#pragma once

#include <algorithm>
#include <cstddef>
#include <deque>
#include <string>
#include <utility>
#include <vector>

#include "end_to_end/chance.h"
#include "end_to_end/words.h"
#include "runtime/ascii.h"

/// What the messages of a small standard look like, by chance, and right messages of it. How its author says
/// so in schemas is another matter, and must not change any message: see schema_author.h.
class SmallStandard : Chance {
public:
    using Text = std::string;
    static constexpr char kNamespace[] = "urn:gardens:mtf:TREES:1.0";

    struct Format {
        /// Lines are words with line ends. Only free text may also hold markers.
        enum class Kind { MessageName, Codes, Number, Words, Lines, FreeText, Composite } kind;
        Text name;
        std::vector<Text> values;
        std::vector<const Format*> parts = {};  ///< of a composite one
    };
    struct AssignedFormat {
        const Format* format;
        Text descriptor;
    };
    struct Field {
        Text name;
        std::vector<AssignedFormat> formats;  ///< a value has one of them
        bool isRequired = true;
    };
    struct Set {
        Text name;
        std::vector<Field> fields;
        std::vector<Field> group = {};  ///< fields that repeat
        bool isTable = false;           ///< whose rows are the groups, or else all fields
        int fieldWithName = 0;          ///< of the message, in a set that opens some

        bool OpensMessages() const { return fieldWithName != 0; }
    };
    struct Part {
        enum class Kind { Set, Segment, Choice } kind;
        Text name;
        bool isRequired, isRepeated;
        const Set* set = nullptr;
        std::vector<Part> parts = {};
    };
    struct Message {
        Text name;
        std::vector<Part> parts;
    };

    explicit SmallStandard(unsigned seed) : Chance(seed) {
        AddFormats();
        const Set& common = AddOpeningSet();
        for (int i = Number(1, 3); i > 0; --i) AddMessage(common);
        if (OneIn(3)) AddMessage(AddOpeningSet());
    }

    const std::deque<Format>& Formats() const { return formats_; }
    const std::deque<Set>& Sets() const { return sets_; }
    const std::vector<Message>& Messages() const { return messages_; }

    /// A right text of the message; another one each time.
    Text Write(const Message& message) {
        Text text;
        for (const Part& part : message.parts) WritePart(part, message, text);
        text.pop_back();
        return text;
    }

private:
    Text Word() { return words_.Next(); }

    // ---- Formats

    void AddFormats() {
        using Kind = Format::Kind;
        const Format& day = AddFormat(Kind::Codes, {"01", "14", "30"});
        const Format& month = AddFormat(Kind::Codes, {"MAY", "SEP"});
        AddFormat(Kind::Codes, {"L", "OAK", "BIRCH"});
        AddFormat(Kind::Composite, {"01MAY", "14SEP"}).parts = {&day, &month};
        AddFormat(Kind::Number, {"0", "7", "99"});
        AddFormat(Kind::Words, {"B", "FOX HUT", "OLD OAK 7"});
        AddFormat(Kind::Lines, {"FELL", "FELL\nTODAY", "A 1.\nB 2.\nC"});
        AddFormat(Kind::FreeText, {"ALL IS WELL.", "COLD, WET\nAND DARK."}).name = "FreeText";
        AddFormat(Kind::MessageName, {});
    }

    Format& AddFormat(Format::Kind kind, const std::vector<Text>& values) {
        return formats_.emplace_back(Format{kind, Word(), values});
    }

    // ---- Sets

    const Set& AddOpeningSet() {
        Set& set = sets_.emplace_back(Set{Word(), MakeFields(0, 2)});
        set.fieldWithName = Number(1, static_cast<int>(set.fields.size()) + 1);
        set.fields.insert(set.fields.begin() + set.fieldWithName - 1, {Word(), {{&formats_.back(), ""}}});
        return set;
    }

    const Set& AddSet() {
        Set set{Word(), {}};
        if (OneIn(6)) {
            set.isTable = true;
            std::vector<Field>& columns = OneIn(3) ? set.fields : set.group;
            for (int i = Number(1, 3); i > 0; --i) columns.push_back({Word(), {{&formats_[Index(3)], ""}}});
        } else if (OneIn(4)) {
            set.fields = MakeFields(0, 2);
            set.group = MakeFields(1, 3);
            set.group.front().isRequired = true;  // else it might be empty
        } else {
            set.fields = MakeFields(1, 4);
        }
        return sets_.emplace_back(std::move(set));
    }

    std::vector<Field> MakeFields(int from, int to) {
        std::vector<Field> fields;
        for (int i = Number(from, to); i > 0; --i) fields.push_back(MakeField());
        return fields;
    }

    Field MakeField() {
        Field field{Word(), {}, !OneIn(3)};
        const bool hasDescriptors = OneIn(3);
        const std::size_t count = formats_.size() - 1;  // without the names of messages
        std::size_t next = Index(count);
        for (int i = OneIn(3) ? 2 : 1; i > 0; --i) {
            field.formats.push_back({&formats_[next], hasDescriptors ? Ascii::ToUpper(Word()) : ""});
            next = (next + 1 + Index(count - 1)) % count;  // another one
        }
        return field;
    }

    // ---- Messages

    void AddMessage(const Set& opening) {
        std::vector<Part> parts = MakeParts(2);
        if (OneIn(2)) {  // the same element before and behind the others
            const Part remarks{Part::Kind::Set, Word(), false, OneIn(2), &AddSet()};
            parts.insert(parts.begin(), remarks);
            parts.push_back(remarks);
        }
        parts.insert(parts.begin(), {Part::Kind::Set, Word(), true, false, &opening});
        messages_.push_back({Ascii::ToUpper(Word() + " " + Word()), std::move(parts)});
    }

    /// One of them is a set that is never missing, but it need not be the first.
    std::vector<Part> MakeParts(int depth) {
        std::vector<Part> parts;
        for (int i = Number(0, 2); i > 0; --i) parts.push_back(MakePart(depth));
        parts.push_back(MakeSet(true));
        for (int i = Number(0, 2); i > 0; --i) parts.push_back(MakePart(depth));
        return parts;
    }

    Part MakePart(int depth) {
        if (depth == 0 || OneIn(2)) return MakeSet(OneIn(2));
        if (OneIn(3)) return MakeChoice(OneIn(2), depth);
        return MakeSegment(OneIn(2), OneIn(4) ? std::vector{MakeChoice(true, depth)} : MakeParts(depth - 1));
    }

    Part MakeChoice(bool isRequired, int depth) {
        Part choice{Part::Kind::Choice, "", isRequired, false};
        for (int i = Number(2, 3); i > 0; --i)
            choice.parts.push_back(depth > 1 && OneIn(4) ? MakeSegment(true, MakeParts(0)) : MakeSet(true));
        return choice;
    }

    Part MakeSegment(bool isRequired, std::vector<Part> parts) {
        return {Part::Kind::Segment, Word(), isRequired, OneIn(3), nullptr, std::move(parts)};
    }
    Part MakeSet(bool isRequired) { return {Part::Kind::Set, Word(), isRequired, OneIn(3), &AddSet()}; }

    // ---- Texts

    void WritePart(const Part& part, const Message& message, Text& text) {
        if (!part.isRequired && OneIn(2)) return;
        if (part.kind == Part::Kind::Choice) return WritePart(Pick(part.parts), message, text);
        for (int i = part.isRepeated ? Number(1, 3) : 1; i > 0; --i) {
            if (part.set) WriteSet(*part.set, message, text);
            for (const Part& inside : part.parts) WritePart(inside, message, text);
        }
    }

    void WriteSet(const Set& set, const Message& message, Text& text) {
        text += Ascii::ToUpper(set.name);
        if (set.isTable) {
            WriteRow(set, text, [](const Field& column) { return Ascii::ToUpper(column.name); });
            for (int i = set.group.empty() ? 1 : Number(1, 3); i > 0; --i)
                WriteRow(set, text, [&](const Field& column) { return Value(column, message); });
        } else {
            for (const Field& field : set.fields) text += "/" + Value(field, message);
            if (MayEndWithMarkers(set) && OneIn(3)) text += " AND/OR";
            for (int i = set.group.empty() ? 0 : Number(1, 3); i > 0; --i)
                for (const Field& field : set.group) text += "/" + Value(field, message);
        }
        text += "//\n";
        if (set.OpensMessages() && OneIn(4)) text += "AMPN/SEE BELOW.//\n";
    }

    /// All columns but the last one are as wide as their headers.
    template <class Content> void WriteRow(const Set& set, Text& text, Content content) {
        text += '\n';
        const std::vector<Field>& columns = set.group.empty() ? set.fields : set.group;
        for (const Field& column : columns) {
            Text cell = content(column);
            if (&column != &columns.back()) cell.resize(column.name.size(), ' ');
            text += "/" + cell;
        }
    }

    static bool MayEndWithMarkers(const Set& set) {
        if (!set.group.empty()) return false;
        const Field& last = set.fields.back();
        return last.isRequired && last.formats.size() == 1 &&
               last.formats.front().format->kind == Format::Kind::FreeText;
    }

    Text Value(const Field& field, const Message& message) {
        if (!field.isRequired && OneIn(2)) return "-";
        const auto& [format, descriptor] = Pick(field.formats);
        const Text value = format->kind == Format::Kind::MessageName ? message.name : Pick(format->values);
        return descriptor.empty() ? value : descriptor + ":" + value;
    }

    Words words_;
    std::deque<Format> formats_;
    std::deque<Set> sets_;
    std::vector<Message> messages_;
};
