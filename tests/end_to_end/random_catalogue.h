/*
 * Makes up a small mission catalogue from the draws of a Chance. Two tables list kinds of fields,
 * one for classes of texts and one for a binary class; RandomCatalogue copies them into its file,
 * builds sets from these fields and messages from these sets. The steps share class_, isBinary_
 * and the growing lists of file, whose sizes give out numbers and names. So order matters: the
 * fields of a class must be there before its sets, and its common rows before its messages.
 */
#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "end_to_end/chance.h"
#include "examples/catalogue/describe.h"

namespace Legacy::Mission {

/// Fields of one kind, with some right values.
struct FieldKind {
    // AddFields sets the class names and the number in a copy, so one kind can serve several
    // classes.
    Field field;
    // An entry is a single value or a range such as "[1 THROUGH 250]". Without entries the field
    // gets no list of codes.
    std::vector<const char*> codes;  ///< legal values
    std::vector<std::string> values;
    std::vector<const char*> parts = {};  ///< the fields that a composite one consists of
    // Without a type, as for the fields of texts, AddFields records no encoding.
    FieldEncoding encoding = {};
};

inline constexpr char kMessageName[] = "001/001", kOtherMessage[] = "001/002", kMark[] = "001/003";
inline constexpr char kText[] = "999/001";
// A bit of its own for the colon, which gets its meaning from the character class that AddTexts
// appends. Fields that allow it, such as TIME with "08:00", depend on that entry.
inline constexpr auto kColon = static_cast<Characters>(64);

/// The first ones have places of their own, the others may stand anywhere.
inline const std::vector<FieldKind>& FieldsOfTexts() {
    static const std::vector<FieldKind> kKinds = {
        {Elemental(kMessageName, "NAME OF THE MESSAGE", 1, 20, kAny, 'S'), {}, {}},
        {Elemental(kOtherMessage, "NAME OF ANOTHER", 1, 20, kAny, 'S'), {}, {"HUTS 1", "TRAINS 2", "K01.3"}},
        {Elemental(kMark, "MARK", 1, 1, kAny, 'S'), {"X", " "}, {"X", " "}},
        {FreeText(kText, "TEXT"),
         {},
         {"FOG", "FIRST LINE\nSECOND LINE", "SEE BELOW:\n\n  SHUT FROM 08:00, 1/2 DAY.\nTHEN OPEN."}},
        {Elemental("002/001", "NAME", 1, 8, kAny, 'S'), {}, {"E", "C 3", "ANNA (2)"}},
        {Elemental("003/001", "NUMBER", 1, 3, kDigits, 'I'), {"[1 THROUGH 250]"}, {"1", "86", "250"}},
        {Elemental("004/001", "STATE", 1, 4, kAny, 'S'), {"OPEN", "SHUT", "[1 THROUGH 12]"}, {"OPEN", "7"}},
        {Elemental("005/001", "HEIGHT", 3, 4, kDigits | kSpecial, 'F'), {}, {"0.5", "12.0"}},
        {Elemental("006/001", "TIME", 5, 5, kDigits | kColon, 'S'), {}, {"08:00", "23:59"}},
        {Elemental("007/001", "DAY", 2, 2, kDigits, 'I'), {"[01 THROUGH 31]"}, {"07", "31"}},
        {Elemental("008/001", "MONTH", 3, 3, kLetters, 'S'), {"JAN", "JUL"}, {"JAN", "JUL"}},
        {Composite("901/001", "DATE", 5, 5), {}, {}, {"007/001", "008/001"}},
    };
    return kKinds;
}
// How many kinds at the head of FieldsOfTexts are passed over by AnyField: the two names, the mark
// and the text. It must change along with them, or a line could get a message name by chance.
inline constexpr int kFieldsWithPlaces = 4;

inline const std::vector<FieldKind>& FieldsOfBits() {
    // The bits must hold the largest value after scaling: 12.34 with a scale of 100 becomes 1234,
    // which fits into 11 bits (up to 2047), and 250 fits into 8 bits (up to 255).
    const auto number = [](std::uint32_t bits, std::uint32_t places, std::uint32_t scale) {
        return FieldEncoding{.type = 'U',
                             .bitSize = bits,
                             .decimalPlaces = places,
                             .pIncrement = 1,
                             .qIncrement = scale,
                             .length = 5};
    };
    static const std::vector<FieldKind> kKinds = {
        {Elemental("001/001", "NUMBER", 1, 3, kDigits, 'I'),
         {"[0 THROUGH 250]"},
         {"0", "250"},
         {},
         number(8, 0, 1)},
        {Elemental("002/001", "LEVEL", 4, 5, kDigits | kSpecial, 'F'),
         {},
         {"2.50", "12.34"},
         {},
         number(11, 2, 100)},
        {Elemental("003/001", "NAME", 1, 5, kAny, 'S'), {}, {"E", "C 3-1"}, {}, {.type = 'L', .bitSize = 35}},
        {Elemental("004/001", "COLOR", 1, 3, kLetters, 'S'), {}, {"RED"}, {}, {.type = 'F', .bitSize = 21}},
        {Elemental("005/001", "LAMPS", 4, 4, kDigits, 'S'), {}, {"0110"}, {}, {.type = 'B', .bitSize = 4}},
        {Elemental("006/001", "HOUR", 2, 2, kDigits, 'I'), {}, {"08", "23"}, {}, number(5, 0, 1)},
        {Elemental("007/001", "MINUTE", 2, 2, kDigits, 'I'), {}, {"00", "59"}, {}, number(6, 0, 1)},
        {Composite("901/001", "TIME", 4, 4), {}, {}, {"006/001", "007/001"}, {.type = 'C'}},
    };
    return kKinds;
}

/// A small legacy catalogue by chance: two classes of texts, and perhaps a binary message.
class RandomCatalogue {
public:
    // The texts come first because AddBinaryMessage sets isBinary_ and nothing sets it back. A
    // class of texts added later would draw its fields from those of bits.
    explicit RandomCatalogue(Chance& chance) : chance_(chance) {
        AddTexts("HUTS");
        AddTexts("TRAINS");
        if (chance_.OneIn(2)) AddBinaryMessage();
    }

    File file{.version = "1", .name = "RANDOM", .id = "2024061501", .description = "Made by chance"};
    std::vector<Message> messages;  ///< in the form that they have today

private:
    // ---- Fields

    void AddFields(const std::vector<FieldKind>& kinds) {
        for (const FieldKind& kind : kinds) {
            Field field = kind.field;
            field.className = field.formatClassName = class_;
            // Numbers count from 1 through the whole file and not per class: HUTS gets 1 to 12,
            // and TRAINS goes on with 13.
            field.fieldNumber = static_cast<std::int32_t>(file.fields.size()) + 1;
            for (const char* const code : kind.codes) {
                // Keys run on over fields and classes as well, so equal codes in two classes are
                // separate entries.
                const auto key = static_cast<std::int32_t>(file.codes.size()) + 1;
                file.codes.push_back({.key = key, .code = code});
                field.codes.push_back({key});
            }
            if (!kind.parts.empty()) {
                // A format is known by the first three characters of the field id, so "901/001"
                // belongs to format 901.
                file.formats.push_back({.number = field.id.substr(0, 3), .className = class_});
                for (const char* const part : kind.parts)
                    file.formats.back().components.push_back({.fieldId = part, .className = class_});
            }
            if (kind.encoding.type) {
                file.encodings.push_back(kind.encoding);
                // The tables leave these two out, since they depend on the field and class that
                // are just being added.
                file.encodings.back().fieldId = field.id;
                file.encodings.back().className = class_;
            }
            file.fields.push_back(std::move(field));
        }
    }

    // Both classes of texts use the same ids, so the class must match, too. AddFields must have
    // run for class_ and the id must be among its kinds, because the search result is used as it
    // is.
    Alternative FieldOf(const std::string& id, int position, char occurrence) const {
        const auto field = std::ranges::find_if(
            file.fields, [&](const Field& one) { return one.id == id && one.className == class_; });
        return {.fieldNumber = field->fieldNumber,
                .fieldId = id,
                .className = class_,
                .justification = 'L',
                .position = position,
                .occurrence = occurrence};
    }
    // The index is drawn from 4 to 11 for texts and from 0 to 7 for bits. The occurrence is the
    // caller's choice, as the first field of a line must be mandatory.
    Alternative AnyField(int position, char occurrence) {
        const std::vector<FieldKind>& kinds = isBinary_ ? FieldsOfBits() : FieldsOfTexts();
        const int first = isBinary_ ? 0 : kFieldsWithPlaces, last = static_cast<int>(kinds.size()) - 1;
        const FieldKind& kind = kinds[static_cast<std::size_t>(chance_.Number(first, last))];
        return FieldOf(kind.field.id, position, occurrence);
    }
    char AnyOccurrence() { return chance_.OneIn(2) ? 'M' : 'O'; }

    // ---- Sets

    void AddSet(const std::string& id, std::vector<Alternative> fields, std::uint32_t type = 0) {
        file.sets.push_back({.id = id, .className = class_, .type = type, .name = id});
        file.sets.back().alternatives = std::move(fields);
    }

    void AddTable(const std::string& id) {
        std::vector<Alternative> columns;
        for (const int position : {1, 2, 3}) {
            columns.push_back(AnyField(position, 'M'));
            if (chance_.OneIn(2)) columns.back().justification = 'R';
        }
        AddSet(id, std::move(columns), 2);
        // Must name as many columns as there are positions above.
        file.sets.back().columnHeader = "/COLUMN A/COLUMN B/COLUMN C";
    }

    /// Some fields, which may have an alternative, and perhaps two that repeat, or a text.
    void AddLine(const std::string& id) {
        std::vector<Alternative> fields;
        // Declared outside the loop because it ends one past the last plain field, where a text or
        // a repeating pair goes: with last = 2 the text stands at 3, or the pair at 3 and 4.
        int position = 1;
        for (const int last = chance_.Number(1, 3); position <= last; ++position) {
            fields.push_back(AnyField(position, position == 1 ? 'M' : AnyOccurrence()));
            if (isBinary_ || !chance_.OneIn(3)) continue;
            if (chance_.OneIn(2)) fields.back().descriptor = "ONE";
            // The alternative shares position and occurrence with the field before it. It always
            // gets a descriptor, so the two can be told apart even when the same kind is drawn
            // twice.
            fields.push_back(AnyField(position, fields.back().occurrence));
            fields.back().descriptor = "OTHER";
        }
        const bool hasText = !isBinary_ && chance_.OneIn(3);
        if (hasText) {
            fields.push_back(FieldOf(kText, position, AnyOccurrence()));
            if (chance_.OneIn(2)) fields.back().descriptor = "TEXT";
        } else if (chance_.OneIn(2)) {
            fields.push_back(AnyField(position, 'M'));
            fields.push_back(AnyField(position + 1, 'O'));
            for (auto field = fields.end() - 2; field != fields.end(); ++field) field->repeated = '*';
        }
        // hasText becomes type 1 or 0, and 1 is also the type of RMKS, which holds a text as well.
        AddSet(id, std::move(fields), hasText);
    }

    void AddAnySet(const std::string& id) {
        const bool isTable = !isBinary_ && chance_.OneIn(4);
        isTable ? AddTable(id) : AddLine(id);
    }

    // ---- Messages

    Row RowOf(const std::string& id, char occurrence, char repetition = '-') const {
        return {.id = id, .className = class_, .occurrence = occurrence, .repetition = repetition};
    }
    Row AnyRow(const std::string& id) { return RowOf(id, AnyOccurrence(), chance_.OneIn(3) ? '*' : '-'); }

    /// Each has a set that stands nowhere else.
    void AddNewRows(std::vector<Row>& rows, int count) {
        for (; count > 0; --count) {
            // Uses the number of sets before this one is added. As sets are never removed, the id
            // is new in the whole file and not only in the class.
            const std::string id = "SET" + std::to_string(file.sets.size());
            AddAnySet(id);
            rows.push_back(AnyRow(id));
        }
    }

    // rows is a copy, to which each form adds sets of its own. So two forms of one message begin
    // alike and then differ.
    void AddForm(const std::string& id, std::vector<Row> rows, std::size_t rowsBefore, std::uint32_t start,
                 std::uint32_t end) {
        const std::size_t firstOwn = rows.size();
        AddNewRows(rows, chance_.Number(1, 3));
        // Even a message that starts with no rows thus has one set that must be there.
        rows[firstOwn].occurrence = 'M';
        if (chance_.OneIn(2)) {
            const Row bound = AnyRow("(START)");
            rows.push_back(bound);
            const std::size_t first = rows.size();  // by which the segment is known
            AddNewRows(rows, 2);
            // A segment begins with a set that comes exactly once, so each repetition of the
            // segment can be recognised by it.
            rows[first].occurrence = 'M', rows[first].repetition = '-';
            // The end is a copy of the start, so both bounds have the same occurrence and
            // repetition.
            rows.push_back(bound);
            rows.back().id = "(END)";
        }
        // Positions go on after the common rows of the class: with two of those, the first row
        // here gets 3.
        for (Row& row : rows) row.position = static_cast<std::int32_t>(++rowsBefore);
        file.messages.push_back(
            {.id = id, .className = class_, .name = id, .startDate = start, .expiryDate = end, .rows = rows});
    }

    /// Perhaps it also has the form of earlier or of later years.
    void AddMessage(const std::string& id, const std::vector<Row>& rows, std::size_t rowsBefore) {
        // Seconds since 1970 at the start of each year in UTC. The later one is above 2^31 and
        // needs the unsigned type.
        constexpr std::uint32_t kYear2010 = 1262304000, kYear2090 = 3786912000;
        const bool hasOldForm = chance_.OneIn(4), hasNextForm = chance_.OneIn(4);
        // A date of 0 leaves that side open, and the periods meet without a gap: with all three
        // forms they are 0 to 2010, 2010 to 2090 and 2090 to 0.
        if (hasOldForm) AddForm(id, rows, rowsBefore, 0, kYear2010);
        AddForm(id, rows, rowsBefore, hasOldForm ? kYear2010 : 0, hasNextForm ? kYear2090 : 0);
        // Copies the last message of file, so it must stand between the current form and the next
        // one.
        messages.push_back(file.messages.back());
        if (hasNextForm) AddForm(id, rows, rowsBefore, kYear2090, 0);
    }

    void AddTexts(const std::string& name) {
        class_ = name;
        AddFields(FieldsOfTexts());
        AddSet("RMKS", {FieldOf(kText, 1, 'M')}, 1);
        AddSet("REF", {FieldOf(kOtherMessage, 1, 'M')});
        const std::string namingSet = chance_.OneIn(3) ? "HEAD" : "MSGID";
        AddSet(namingSet, {FieldOf(kMessageName, 1, 'M'), FieldOf(kMark, 2, 'O')});

        // What messages begin with is common to the class, or each of them says it.
        std::vector<Row> common, own;
        if (chance_.OneIn(2)) {
            AddAnySet("EXER");
            common.push_back(AnyRow("EXER"));
        }
        (chance_.OneIn(2) ? common : own).push_back(RowOf(namingSet, 'M'));
        if (chance_.OneIn(2)) own.push_back(RowOf("REF", 'O', '*'));
        // common must be complete here, because its size decides where the positions of the
        // messages start.
        for (const char* const number : {" 1", " 2", " 3"}) AddMessage(name + number, own, common.size());
        // This message is called like its class and gets none of the rows in own. If the naming
        // set went there, the message has no set that tells its name.
        if (namingSet == "MSGID" && chance_.OneIn(2)) AddMessage(name, {}, common.size());

        // common is moved away here, so this must come after the last use of its size.
        file.classes.push_back({.name = name,
                                .fieldMarker = '/',
                                .noDataMarker = '-',
                                .descriptorMarker = ':',
                                .endOfSetMarker = "//",
                                .maximumLineLength = 120,
                                .messageInformation = "RMKS",
                                .messageInformationClass = name,
                                .decimalPoint = '.',
                                .type = chance_.Pick({"USMTF", "ADatP-3"}),
                                .rows = std::move(common),
                                .characterClasses = CommonCharacters()});
        file.classes.back().characterClasses.push_back(Members(kColon, 'C', ":"));
    }

    void AddBinaryMessage() {
        class_ = "VMF-6017B";
        isBinary_ = true;
        AddFields(FieldsOfBits());
        // Neither the class nor the message starts with given rows, so no set holds the name,
        // unlike in most texts.
        AddMessage("K01.3", {}, 0);
        file.classes.push_back({.name = class_,
                                .maximumLineLength = 120,
                                .decimalPoint = '.',
                                .type = "VMF",
                                .characterClasses = CommonCharacters()});
    }

    Chance& chance_;
    std::string class_;  ///< to which new definitions belong
    bool isBinary_ = false;
};

}  // namespace Legacy::Mission
