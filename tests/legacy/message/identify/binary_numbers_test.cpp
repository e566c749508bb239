#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <random>
#include <set>

#include <dunex/functions.h>
#include <gtest/gtest.h>

#include "api/tree/growing_tree.h"
#include "examples/catalogue/describe.h"
#include "legacy/message/processing.h"
#include "support/opened_catalogue.h"

namespace {

using namespace Legacy;
using namespace Dunex::Engine;

/// How numbers lie in the bits of a message. They are counted in their last decimal place: n in the message
/// stands for offset + n * step.
struct Encoding {
    int bits = 0, decimals = 0;
    std::int64_t unit = 1;  ///< 1.0
    std::int64_t offset = 0, step = 1;
    std::int64_t first = 0, last = 0;  ///< legal ones; the bits may be too few for them
    bool hasOneLength = false, isListed = false;

    std::int64_t ValueOf(std::int64_t number) const { return offset + number * step; }
    std::size_t Longest() const {
        return std::max(Text(ValueOf(first), 0).size(), Text(ValueOf(last), 0).size());
    }
    std::size_t Shortest() const { return hasOneLength ? Longest() : 1; }

    /// As which a value arrives, if it is less than a step away.
    std::optional<std::int64_t> Sent(std::int64_t value) const {
        const double number = static_cast<double>(value - offset) / static_cast<double>(step);
        const std::int64_t from = isListed ? first : 0, to = std::min(last, (std::int64_t{1} << bits) - 1);
        const std::int64_t sent = ValueOf(std::clamp<std::int64_t>(std::llround(number), from, to));
        return std::abs(sent - value) < step ? std::optional(sent) : std::nullopt;
    }

    std::string Text(std::int64_t value, std::size_t length) const {
        std::string text = std::to_string(std::abs(value) / unit);
        if (decimals) text += '.' + std::to_string(unit + std::abs(value) % unit).substr(1);
        const std::string sign = value < 0 ? "-" : "";
        length -= std::min(length, sign.size() + text.size());
        return sign + std::string(length, '0') + text;
    }
};

/// A message of one set: a number, a composite field of two, a text of up to five characters, one of three,
/// and four bits. Their definition lets the last ones be longer.
Mission::File CatalogueOf(const Encoding& encoding) {
    const auto stored = [](auto number) { return static_cast<std::uint32_t>(number); };
    const std::size_t shortest = encoding.Shortest();
    const std::string range = '[' + encoding.Text(encoding.ValueOf(encoding.first), shortest) + " THROUGH " +
                              encoding.Text(encoding.ValueOf(encoding.last), shortest) + ']';
    Mission::File file{
        .id = "2024010101",
        .codes = {{.key = 1, .code = range}},
        .formats = {{.number = "5001", .components = {{.fieldId = "0001/001"}, {.fieldId = "0001/001"}}}},
        .fields = {Mission::Elemental("0001/001", "NUMBER", stored(shortest), stored(encoding.Longest()),
                                      Mission::kDigits | Mission::kSpecial, 'F'),
                   Mission::Elemental("0002/001", "NAME", 0, 9, Mission::kAny, 'S'),
                   Mission::Elemental("0003/001", "COLOR", 0, 9, Mission::kAny, 'S'),
                   Mission::Elemental("0004/001", "LAMPS", 0, 9, Mission::kAny, 'S'),
                   Mission::Composite("5001/001", "TWO NUMBERS", 2, 60)},
        .encodings = {{.fieldId = "0001/001",
                       .type = 'U',
                       .bitSize = stored(encoding.bits),
                       .decimalPlaces = stored(encoding.decimals),
                       .pIncrement = stored(encoding.step),
                       .qIncrement = stored(encoding.unit),
                       .postOffset = stored(encoding.offset / encoding.unit)},
                      {.fieldId = "0002/001", .type = 'L', .bitSize = 35},
                      {.fieldId = "0003/001", .type = 'F', .bitSize = 21},
                      {.fieldId = "0004/001", .type = 'B', .bitSize = 4},
                      {.fieldId = "5001/001", .type = 'C'}},
        .sets = {{.id = "SET",
                  .alternatives = {{.fieldId = "0001/001", .position = 1, .occurrence = 'M'},
                                   {.fieldId = "5001/001", .position = 2, .occurrence = 'M'},
                                   {.fieldId = "0002/001", .position = 3, .occurrence = 'O'},
                                   {.fieldId = "0003/001", .position = 4, .occurrence = 'O'},
                                   {.fieldId = "0004/001", .position = 5, .occurrence = 'O'}}}},
        .messages = {{.id = "ONE", .rows = {{.id = "SET", .position = 1, .occurrence = 'M'}}}},
        .classes = {{.name = "TEST", .type = "VMF", .characterClasses = Mission::CommonCharacters()}}};
    if (encoding.isListed) file.fields.front().codes = Mission::Keys(1, 1);
    file.fields.back().formatClassName = "TEST";
    SetClass(file, "TEST");
    return file;
}

using Values = std::vector<std::string>;

/// Two stations that have the same catalogue.
class Stations {
public:
    explicit Stations(const Mission::File& file)
        : catalogue_(file), message_(*catalogue_, *catalogue_->Root().messages.Find("ONE", "TEST")) {}

    /// The numbers of the fields with findings.
    std::set<int> WrongFields(const Values& values) const {
        std::vector<Finding> found;
        ValidateTree(message_, TreeOf(values).get(), kCheckValues | kReportAllErrors, 0, 0, 0, found);
        std::set<int> fields;
        for (const Finding& finding : found) fields.insert(finding.field_number);
        return fields;
    }

    /// What the other one reads; nothing when the message is not sent.
    Values Send(const Values& values) const {
        std::string bits;
        if (FormatBinary(message_, TreeOf(values).get(), bits) != 0) return {};
        OwnedTree tree;
        std::vector<Finding> found;
        EXPECT_EQ(ParseBinary(message_, bits, found, tree), 0);
        Values read;
        for (const MtfNode* field = tree->GetFirstChild(); field; field = field->next)
            read.push_back(GetMtfNodeValue(field));
        return read;
    }

private:
    static OwnedTree TreeOf(const Values& values) {
        GrowingTree tree;
        GrowingTree::Level sets, fields{tree.Append(sets, MtfNodeKind::Set, 1)};
        for (int number = 1; const std::string& value : values) {
            const auto kind = number == 2 ? MtfNodeKind::CompositeValue : MtfNodeKind::ElementalField;
            tree.AppendValue(fields, kind, 1, number++, value);
        }
        return tree.Take();
    }

    const OpenedCatalogue catalogue_;
    const OpenMessage message_;
};

TEST(BinaryNumbers, ArriveAsTheyWereTypedOrAreRefused) {
    std::mt19937 random(37);
    const auto below = [&](std::int64_t end) {
        return std::uniform_int_distribution<std::int64_t>(0, end - 1)(random);
    };
    const auto anyText = [&](std::string_view characters) {
        std::string text(static_cast<std::size_t>(below(7)), ' ');
        for (char& c : text) c = characters[static_cast<std::size_t>(below(std::ssize(characters)))];
        return text;
    };
    for (int i = 0; i < 60; ++i) {
        Encoding encoding{.bits = static_cast<int>(1 + below(32)), .decimals = static_cast<int>(below(4))};
        for (int place = 0; place < encoding.decimals; ++place) encoding.unit *= 10;
        if (below(2)) encoding.offset = (below(40) - 20) * encoding.unit;
        encoding.step = 1 + 2 * below(4);
        encoding.isListed = below(3) != 0;
        const std::int64_t codes = std::int64_t{1} << encoding.bits;
        if (encoding.isListed && below(2)) {
            encoding.first = -below(codes / 2 + 1);
            encoding.last = below(codes + encoding.first);
        } else {
            encoding.first = encoding.isListed ? 0 : -below(3);
            encoding.last = below(2 * codes);
        }
        const std::int64_t lowest = encoding.ValueOf(encoding.first),
                           highest = encoding.ValueOf(encoding.last);
        encoding.hasOneLength = lowest >= 0 && below(2);
        if (highest == 0) continue;  // 00 does not lie within -6 to 0, but within -6 to 1

        const Stations stations(CatalogueOf(encoding));
        for (int j = 0; j < 50; ++j) {
            const std::int64_t value = lowest + below(highest - lowest + 1);
            const std::optional<std::int64_t> sent = encoding.Sent(value);
            const std::string name = anyText("AB "), color = anyText("XY"),
                              lamps = anyText(below(4) ? "01" : "012");
            const auto values = [&](std::int64_t number) {
                const std::string text = encoding.Text(number, encoding.Longest());
                return Values{encoding.Text(number, encoding.Shortest()), text + text, name, color, lamps};
            };
            std::set<int> wrong;
            if (!sent) wrong = {1, 2};
            if (name.size() > 5) wrong.insert(3);
            if (color.size() > 3) wrong.insert(4);
            if (lamps.size() > 4 || lamps.find('2') != lamps.npos) wrong.insert(5);
            Values expected;
            if (wrong.empty()) {
                expected = values(*sent);
                if (!lamps.empty()) expected.back().resize(4, '0');
            }
            const Values typed = values(value);
            SCOPED_TRACE(testing::PrintToString(typed) + " in " + std::to_string(encoding.bits) + " bits, " +
                         encoding.Text(lowest, 0) + " to " + encoding.Text(highest, 0));
            ASSERT_EQ(stations.WrongFields(typed), wrong);
            ASSERT_EQ(stations.Send(typed), expected);
            ASSERT_EQ(stations.WrongFields(expected), std::set<int>());
        }
    }
}

TEST(BinaryNumbers, ArriveAsTheSameAngleWhereTheirBitsMakeAFullTurn) {
    for (int bits = 1; bits <= 24; ++bits) {
        const Encoding angle{
            .bits = bits, .decimals = 1, .unit = 10, .first = -1800, .last = 3600, .isListed = true};
        Mission::File file = CatalogueOf(angle);
        file.encodings.front().pIncrement = 360;
        file.encodings.front().qIncrement = 1u << bits;
        const Stations stations(file);
        const double step = std::max(0.1, std::ldexp(360, -bits));
        for (std::int64_t value = angle.first; value <= angle.last; value += 45) {
            const std::string text = angle.Text(value, 0);
            const Values typed{text, text + text, "", "", ""}, read = stations.Send(typed);
            ASSERT_EQ(stations.WrongFields(typed), std::set<int>()) << text;
            ASSERT_FALSE(read.empty()) << text;
            const double away = std::abs(std::stod(read.front()) - std::stod(text));
            ASSERT_LT(std::min(away, std::abs(away - 360)), step) << text << " in " << bits << " bits";
        }
    }
}

TEST(BinaryNumbers, GetTheZerosOfTheirLegalValues) {
    Mission::File file = CatalogueOf({.bits = 8, .offset = -20, .last = 255});
    file.codes = {{.key = 1, .code = "007"}, {.key = 2, .code = "-05"}, {.key = 3, .code = "9"}};
    file.fields.front().codes = Mission::Keys(1, 3);
    const Stations stations(file);
    for (const char* const value : {"007", "-05", "9"}) {
        const Values values{value, "007007", "", "", ""};
        EXPECT_EQ(stations.Send(values), values);
    }
}

}  // namespace
