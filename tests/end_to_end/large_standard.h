#pragma once

#include <algorithm>
#include <cstddef>
#include <map>
#include <random>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include <boost/algorithm/string/replace.hpp>

#include "end_to_end/schema_text.h"
#include "end_to_end/words.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/text_padding.h"
#include "zireru4/standard_copy.h"

/// A message standard as large as real ones, with messages that break no rule. It is the sample standard and
/// many field formats, sets and messages that are made by chance; the same seed makes the same ones.
class LargeStandard : SchemaText {
public:
    struct Size {
        int fields = 5000;
        int sets = 1500;
        int messages = 400;
        int longestMessage = 300;  ///< in sets
    };
    enum class Letters { English, Others };

    LargeStandard(unsigned seed, const Size& size, Letters letters = Letters::English)
        : random_(seed), letters_(letters == Letters::English ? "A-Z" : "A-ZÄÉÖØ") {
        if (letters == Letters::Others) {
            schemas_.Replace("fields.xsd", "\"[A-Z ]", "\"[" + letters_ + " ]");
            schemas_.Replace("fields.xsd", "[A-Z0-9 .,(", "[" + letters_ + "0-9 .,(");
        }
        for (int i = 0; i < size.fields; ++i) AddField();
        for (int i = 0; i < size.fields / 20; ++i) AddComposite();
        for (int i = 0; i < size.sets; ++i) AddSet();
        for (int i = 0; i < size.messages; ++i) {
            const int part = i == 0 ? 100 : Number(10, 99);  // few messages are long
            AddMessage(size.longestMessage * part * part / 10'000);
        }
        for (const auto& [file, text] : added_)
            schemas_.Replace(file, "</xsd:schema>", text + "</xsd:schema>");
    }

    /// What a host hands to the engine.
    std::string File() const { return schemas_.File(); }

    /// One of the messages, with about this many bytes.
    std::string Message(std::size_t length) {
        std::string text;
        do {
            const MessageFormat& format = messages_[Index(messages_.size())];
            percentOfOptions_ = Number(0, 100);
            text = "MSGID/" + format.name + "/RARUVUZO/1.0//\n";
            WriteParts(format.parts, text);
        } while (text.size() < length * 9 / 10 || text.size() > length * 11 / 10);
        text.pop_back();
        return text;
    }

private:
    struct FieldFormat {
        Text content;  ///< of an element with this format
        std::vector<Text> values;
        Text truth;  ///< what a rule may say of each of these values
        int width;
    };
    struct Field {
        std::vector<Text> values;
        Text truth;  ///< empty for a field with several formats
        bool isRequired;
        Text header;  ///< in a table
        int width;
    };
    struct SetFormat {
        Text type, identifier;
        std::vector<Field> fields, group;
        bool isTable;
    };
    struct Part {
        const SetFormat* set;
        std::vector<Part> parts;  ///< of a segment, which has no set
        bool isRequired, isRepeated, goesWithPrevious;
    };
    struct MessageFormat {
        Text name;
        std::vector<Part> parts;
    };

    // ---- Field formats

    void AddField() {
        const int digits = Number(1, 4);
        const Text most(static_cast<std::size_t>(digits), '9');
        const Text pattern = "[0-9]{1," + std::to_string(digits) + "}";
        switch (Number(0, 3)) {
        case 0:
            return AddCodes();
        case 1:
            return AddWords();
        case 2:
            return AddNumber("integer", most, "", pattern, "");
        default:
            return AddNumber("decimal", most, ".5", pattern + "\\.[0-9]",
                             Tag("MinimumDecimalPlaces", "1") + Tag("MaximumDecimalPlaces", "1"));
        }
    }

    void AddCodes() {
        const std::vector<Text> codes = Several(2, 30, [this] { return Capitals(); });
        Text content;
        for (const Text& code : codes) {
            content += Tag("xsd:enumeration", Info(Tag("DataCode", code) + Tag("DataItem", Sentence())),
                           Named("value", code));
        }
        AddSimpleType("string", content, Tag("EntryType", "Individual"), codes, OneOf(codes), 6);
    }

    void AddWords() {
        const int width = Number(6, 20);
        const std::vector<Text> words =
            Several(2, 5, [&] { return width < 13 ? Capitals() : Capitals() + " " + Capitals(); });
        AddSimpleType("string",
                      Facet("pattern", "[" + letters_ + "0-9 .,\\-]{1," + std::to_string(width) + "}"),
                      Tag("EntryType", "Instructive"), words, OneOf(words), width);
    }

    void AddNumber(const Text& base, const Text& most, const Text& places, const Text& pattern,
                   const Text& info) {
        const int limit = std::stoi(most);
        AddSimpleType(base,
                      Facet("minInclusive", "0") + Facet("maxInclusive", most + places) +
                          Facet("pattern", pattern),
                      info, Several(2, 5, [&] { return std::to_string(Number(0, limit)) + places; }),
                      "<" + std::to_string(limit + 1), static_cast<int>(most.size() + places.size()));
    }

    void AddSimpleType(const Text& base, const Text& facets, const Text& info,
                       const std::vector<Text>& values, const Text& truth, int width) {
        const Text type = Word() + "Type";
        const Text lengths = Tag("MinimumLength", "1") + Tag("MaximumLength", std::to_string(width));
        added_["fields.xsd"] += Tag("xsd:simpleType",
                                    Info(NextNumbers() + lengths + info) +
                                        Tag("xsd:restriction", facets, Named("base", "xsd:" + base)),
                                    Named("name", type));
        fields_.push_back({FieldContent("simple", "f:" + type), values, truth, width});
    }

    /// Joins values of a fixed length from the sample standard.
    void AddComposite() {
        const std::vector<std::pair<Text, std::vector<Text>>> components = {
            {"DayType", {"01", "14", "30"}}, {"MonthType", {"MAY", "SEP"}}, {"GridLetterType", {"A", "C"}}};
        std::vector<Text> values(3);
        Text elements;
        for (int i = Number(2, 4); i > 0; --i) {
            const auto& [type, examples] = components[Index(components.size())];
            elements += Tag("xsd:element", "", Named("name", Word()) + Named("type", "f:" + type));
            for (Text& value : values) value += Pick(examples);
        }
        const Text type = Word() + "Type";
        added_["composites.xsd"] +=
            Tag("xsd:complexType", Info(NextNumbers()) + Tag("xsd:sequence", elements), Named("name", type));
        fields_.push_back({FieldContent("complex", "c:" + type), values, OneOf(values),
                           static_cast<int>(values.front().size())});
    }

    // ---- Sets

    void AddSet() {
        SetFormat set{Word() + "Type", Capitals(), {}, {}, Number(0, 9) == 0};
        Text elements, group;
        if (!set.isTable) set.fields = Several(1, 8, [&] { return AddPosition(elements, false); });
        if (set.isTable || Number(0, 9) == 0)
            set.group = Several(1, 4, [&] { return AddPosition(group, set.isTable); });
        if (!group.empty()) {
            elements += Tag("xsd:element", Tag("xsd:complexType", Tag("xsd:sequence", group)),
                            Named("name", "GroupOfFields") + Named("maxOccurs", "unbounded"));
        }
        added_["sets.xsd"] +=
            Tag("xsd:complexType",
                Info(Tag("SetFormatName", Capitals()) + Tag("SetFormatIdentifier", set.identifier) +
                     Tag("ColumnarIndicator", set.isTable ? "Y" : "N")) +
                    Extension("complex", "SetBaseType",
                              Tag("xsd:sequence", elements) + Fixed("setid", "string", set.identifier)),
                Named("name", set.type));
        sets_.push_back(std::move(set));
    }

    Field AddPosition(Text& elements, bool isColumn) {
        Field field{{}, "", elements.empty() || Number(0, 2) > 0, Capitals(), 0};
        Text content;
        if (!isColumn && Number(0, 9) == 0) {
            for (const Text descriptor : {"AB", "CD", "EF"}) {
                const FieldFormat& format = fields_[Index(fields_.size())];
                content += Tag("xsd:element", Info(Tag("FieldDescriptor", descriptor)) + format.content,
                               Named("name", Word()));
                for (const Text& value : format.values) field.values.push_back(descriptor + ":" + value);
            }
            content = Tag("xsd:complexType", Tag("xsd:choice", content));
        } else {
            const FieldFormat* format = &fields_[Index(fields_.size())];
            while (isColumn && format->width > 14) format = &fields_[Index(fields_.size())];
            content = format->content;
            field.values = format->values;
            field.truth = format->truth;
            field.width = std::max(format->width, static_cast<int>(CountCharacters(field.header)));
        }
        elements +=
            Tag("xsd:element",
                Info(Tag("FieldFormatPositionName", Capitals()) + Occurrence(field.isRequired) +
                     (isColumn ? Tag("ColumnHeader", field.header) + Tag("Justification", "Left") : "")) +
                    content,
                Named("name", Word()) +
                    (field.isRequired ? "" : Named("minOccurs", "0") + Named("nillable", "true")));
        return field;
    }

    // ---- Messages

    void AddMessage(int sets) {
        MessageFormat message{Capitals() + " " + Capitals(), {}};
        rules_ = Rule("[1]F1A/" + message.name + "/");
        nextSetNumber_ = 1;
        Text elements = SetElement("IdentityType", "");
        message.parts = AddParts(sets - 1, "", 'A', elements);
        added_["messages.xsd"] +=
            Tag("xsd:element",
                Info(Tag("MtfName", Sentence()) + Tag("MtfIdentifier", message.name) + rules_) +
                    Tag("xsd:complexType",
                        Tag("xsd:sequence", elements) + Fixed("mtfid", "string", message.name)),
                Named("name", Word()));
        messages_.push_back(std::move(message));
    }

    /// `segment` is how rules name the segment that gets the parts, such as "[3S],A[5S],B", and `letter` the
    /// next one for such a name.
    std::vector<Part> AddParts(int sets, const Text& segment, char letter, Text& elements) {
        std::vector<Part> parts;
        while (sets > 0) {
            const bool beginsSegment = parts.empty() && !segment.empty();
            Part part{
                nullptr, {}, beginsSegment || Number(0, 2) == 0, !beginsSegment && Number(0, 3) == 0, false};
            if (!beginsSegment && sets > 3 && letter <= 'D' && Number(0, 4) == 0) {
                const int size = Number(2, std::min(sets, 40));
                const Text name = segment + "[" + std::to_string(nextSetNumber_) + "S]," + letter;
                Text content;
                part.parts = AddParts(size, name, static_cast<char>(letter + 1), content);
                elements += Tag("xsd:element",
                                Info(Tag("SegmentStructureName", Capitals()) + Occurrence(part.isRequired)) +
                                    Tag("xsd:complexType", Tag("xsd:sequence", content)),
                                Named("name", Word()) + Occurs(part));
                sets -= size;
            } else {
                AddSetPart(part, parts, segment, letter, elements);
                --sets;
            }
            parts.push_back(std::move(part));
        }
        return parts;
    }

    void AddSetPart(Part& part, const std::vector<Part>& before, const Text& segment, char letter,
                    Text& elements) {
        // Some sets stand at several places of a message, which their segments tell apart.
        constexpr std::size_t kCommonSets = 20;
        if (!segment.empty() && !before.empty() && Number(0, 5) == 0) {
            part.set = &sets_[Index(kCommonSets)];
            part.isRequired = true;
            part.isRepeated = false;
        } else {
            part.set = &sets_[kCommonSets + nextSet_++ % (sets_.size() - kCommonSets)];
        }
        part.goesWithPrevious = !part.isRequired && !before.empty() && before.back().set &&
                                !before.back().isRequired && Number(0, 1) == 0;

        const Text name = segment + "[" + std::to_string(nextSetNumber_) + "]";
        std::vector<Text> truths;
        for (std::size_t i = 0; i < part.set->fields.size(); ++i) {
            const Text& truth = part.set->fields[i].truth;
            if (!truth.empty()) truths.push_back(name + "," + letter + "F" + std::to_string(i + 1) + truth);
        }
        if (truths.size() > 1) rules_ += Rule(truths[0] + "(" + truths[1] + ")");
        if (part.set->isTable) rules_ += Rule(name + "FG,Z@<9");
        if (part.goesWithPrevious)
            rules_ += Rule(name + "RP(" + segment + "[" + std::to_string(nextSetNumber_ - 1) + "]@)");
        elements += SetElement(part.set->type, Occurs(part));
    }

    Text SetElement(const Text& type, const Text& occurs) {
        return Tag(
            "xsd:element",
            Info(Tag("SetFormatPositionName", Capitals()) + Occurrence(occurs.find("min") == Text::npos)) +
                Tag("xsd:complexType",
                    Extension("complex", "s:" + type,
                              Fixed("setSeq", "integer", std::to_string(nextSetNumber_++)))),
            Named("name", Word()) + occurs);
    }

    // ---- Texts of messages

    void WriteParts(const std::vector<Part>& parts, Text& text) {
        bool isThere = false;
        for (const Part& part : parts) {
            if (!part.goesWithPrevious) isThere = part.isRequired || Number(1, 100) <= percentOfOptions_;
            if (!isThere) continue;
            for (int i = part.isRepeated ? Number(1, 3) : 1; i > 0; --i)
                part.set ? WriteSet(*part.set, text) : WriteParts(part.parts, text);
        }
    }

    void WriteSet(const SetFormat& set, Text& text) {
        text += set.identifier;
        for (const Field& field : set.fields) text.append("/").append(Value(field));
        if (set.isTable) WriteRow(set.group, text, [](const Field& column) { return column.header; });
        for (int i = set.group.empty() ? 0 : Number(1, 4); i > 0; --i) {
            if (set.isTable) {
                WriteRow(set.group, text, [this](const Field& column) { return Value(column); });
            } else {
                for (const Field& field : set.group) text.append("/").append(Value(field));
            }
        }
        text += "//\n";
        if (Number(1, 20) == 1) text += "AMPN/" + Capitals() + " " + Capitals() + ".//\n";
    }

    template <class Content> void WriteRow(const std::vector<Field>& columns, Text& text, Content content) {
        text += '\n';
        for (const Field& column : columns) {
            const Text value = content(column);
            const bool isLast = &column == &columns.back();
            text.append("/").append(
                PadRightWithBlanks(isLast ? 0 : static_cast<std::size_t>(column.width), value));
        }
    }

    Text Value(const Field& field) {
        return field.isRequired || Number(0, 1) == 0 ? Pick(field.values) : "-";
    }

    // ---- Texts of schemas

    static Text Occurrence(bool isRequired) {
        return Tag("OccurrenceCategory", isRequired ? "Mandatory" : "Optional");
    }
    static Text Occurs(const Part& part) {
        return (part.isRequired ? "" : Named("minOccurs", "0")) +
               (part.isRepeated ? Named("maxOccurs", "unbounded") : "");
    }
    static Text OneOf(const std::vector<Text>& values) {
        Text rule = "EQ";
        for (const Text& value : values) rule += (rule == "EQ" ? "/" : "|/") + value + "/";
        return rule;
    }

    /// Describes the next field format; the sample standard has the numbers below 100.
    Text NextNumbers() {
        ++fieldNumber_;
        return Tag("FieldFormatIndexReferenceNumber", std::to_string(100 + fieldNumber_ / 9)) +
               Tag("FudNumber", std::to_string(1 + fieldNumber_ % 9)) + Tag("FudName", Capitals()) +
               Tag("FudExplanation", Sentence());
    }
    Text FieldContent(const Text& kind, const Text& type) const {
        return Tag("xsd:complexType", Extension(kind, type,
                                                Fixed("ffirnFudn", "string",
                                                      "FF" + std::to_string(100 + fieldNumber_ / 9) + "-" +
                                                          std::to_string(1 + fieldNumber_ % 9))));
    }

    // ---- Words and chance

    /// A new one each time, such as "Tavoru".
    Text Word() { return WithLetters(words_.Next()); }
    Text Capitals() { return WithLetters(Ascii::ToUpper(words_.Next())); }

    /// "Tävörø" when the standard has other letters, too.
    Text WithLetters(Text word) const {
        constexpr std::pair<const char*, const char*> others[] = {
            {"a", "ä"}, {"A", "Ä"}, {"e", "é"}, {"E", "É"}, {"o", "ö"}, {"O", "Ö"}, {"u", "ø"}, {"U", "Ø"}};
        if (letters_ == "A-Z") return word;
        for (const auto& [letter, other] : others) boost::replace_all(word, letter, other);
        return word;
    }

    Text Sentence() { return Word() + " " + Word() + " " + Word() + " " + Word() + "."; }

    std::size_t Index(std::size_t size) { return random_() % size; }
    int Number(int from, int to) {
        return from + static_cast<int>(Index(static_cast<std::size_t>(to - from + 1)));
    }
    const Text& Pick(const std::vector<Text>& values) { return values[Index(values.size())]; }
    template <class Make> std::vector<std::invoke_result_t<Make>> Several(int from, int to, Make make) {
        std::vector<std::invoke_result_t<Make>> all;
        for (int i = Number(from, to); i > 0; --i) all.push_back(make());
        return all;
    }

    std::mt19937 random_;
    Words words_;
    const Text letters_;  ///< of words, as patterns write them
    StandardCopy schemas_;
    std::map<Text, Text> added_;  ///< by schema file
    std::vector<FieldFormat> fields_;
    std::vector<SetFormat> sets_;
    std::vector<MessageFormat> messages_;
    std::size_t nextSet_ = 0;
    int fieldNumber_ = 0, nextSetNumber_ = 0, percentOfOptions_ = 0;
    Text rules_;  ///< of the message that is being made
};
