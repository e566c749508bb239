#include <algorithm>
#include <cstdlib>
#include <random>

#include <dunex/functions.h>
#include <gtest/gtest.h>

#include "api/tree/growing_tree.h"
#include "api/tree/tree_text.h"
#include "examples/catalogue/describe.h"
#include "legacy/message/describe_findings.h"
#include "legacy/message/processing.h"
#include "support/opened_catalogue.h"

namespace {

using namespace Legacy;
using namespace Dunex::Engine;

/// How numbers lie in the bits of a message. They are counted in their last decimal place: n in the message
/// stands for lowest + n * step.
struct Encoding {
    int bits = 0, decimals = 0;
    std::int64_t unit = 1;  ///< 1.0
    std::int64_t lowest = 0, step = 1;
    bool hasOneLength = false, hasRange = false;

    std::int64_t Highest() const { return lowest + ((std::int64_t{1} << bits) - 1) * step; }
    std::size_t Longest() const { return std::max(Text(lowest, 0).size(), Text(Highest(), 0).size()); }
    std::size_t Shortest() const { return hasOneLength ? Longest() : 1; }

    std::string Text(std::int64_t value, std::size_t length) const {
        std::string text = std::to_string(std::abs(value) / unit);
        if (decimals) text += '.' + std::to_string(unit + std::abs(value) % unit).substr(1);
        const std::string sign = value < 0 ? "-" : "";
        length -= std::min(length, sign.size() + text.size());
        return sign + std::string(length, '0') + text;
    }
};

/// A message of one set, which has a number and a composite field of two.
Mission::File CatalogueOf(const Encoding& encoding) {
    const auto stored = [](auto number) { return static_cast<std::uint32_t>(number); };
    const std::size_t shortest = encoding.Shortest();
    const std::string range = '[' + encoding.Text(encoding.lowest, shortest) + " THROUGH " +
                              encoding.Text(encoding.Highest(), shortest) + ']';
    Mission::File file{
        .id = "2024010101",
        .codes = {{.key = 1, .code = range}},
        .formats = {{.number = "5001", .components = {{.fieldId = "0001/001"}, {.fieldId = "0001/001"}}}},
        .fields = {Mission::Elemental("0001/001", "NUMBER", stored(shortest), stored(encoding.Longest()),
                                      Mission::kDigits | Mission::kSpecial, 'F'),
                   Mission::Composite("5001/001", "TWO NUMBERS", 2, 60)},
        .encodings = {{.fieldId = "0001/001",
                       .type = 'U',
                       .bitSize = stored(encoding.bits),
                       .decimalPlaces = stored(encoding.decimals),
                       .pIncrement = stored(encoding.step),
                       .qIncrement = stored(encoding.unit),
                       .postOffset = stored(encoding.lowest / encoding.unit)},
                      {.fieldId = "5001/001", .type = 'C'}},
        .sets = {{.id = "SET",
                  .alternatives = {{.fieldId = "0001/001", .position = 1, .occurrence = 'M'},
                                   {.fieldId = "5001/001", .position = 2, .occurrence = 'M'}}}},
        .messages = {{.id = "ONE", .rows = {{.id = "SET", .position = 1, .occurrence = 'M'}}}},
        .classes = {{.name = "TEST", .type = "VMF", .characterClasses = Mission::CommonCharacters()}}};
    if (encoding.hasRange) file.fields.front().codes = Mission::Keys(1, 1);
    file.fields.back().formatClassName = "TEST";
    SetClass(file, "TEST");
    return file;
}

TEST(BinaryNumbers, ArriveAsTheyWereTypedOrAreRefused) {
    std::mt19937 random(37);
    const auto below = [&](std::int64_t end) {
        return std::uniform_int_distribution<std::int64_t>(0, end - 1)(random);
    };
    for (int i = 0; i < 40; ++i) {
        Encoding encoding{.bits = static_cast<int>(1 + below(32)), .decimals = static_cast<int>(below(4))};
        for (int place = 0; place < encoding.decimals; ++place) encoding.unit *= 10;
        if (below(2)) encoding.lowest = (below(40) - 20) * encoding.unit;
        encoding.hasOneLength = encoding.lowest >= 0 && below(2);
        encoding.hasRange = below(3) == 0;
        if (!encoding.hasRange) encoding.step = 1 + 2 * below(4);

        const OpenedCatalogue catalogue(CatalogueOf(encoding));
        const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("ONE", "TEST"));
        const auto judge = [&](const MtfNode* tree) {
            std::vector<Finding> found;
            ValidateTree(message, tree, kCheckValues | kReportAllErrors, 0, 0, 0, found);
            return Describe(found);
        };
        const std::int64_t lowest = encoding.lowest, highest = encoding.Highest(), step = encoding.step;
        for (int j = 0; j < 50; ++j) {
            const bool fits = below(4) != 0;
            const std::int64_t value = fits       ? lowest + below(highest - lowest + 1)
                                       : below(2) ? highest + step + below(1000)
                                                  : lowest - step - below(1000);
            const auto pairWith = [&](std::int64_t other) {
                return encoding.Text(highest, encoding.Longest()) + encoding.Text(other, encoding.Longest());
            };
            GrowingTree typed;
            GrowingTree::Level sets, fields{typed.Append(sets, MtfNodeKind::Set, 1)};
            const std::string text = encoding.Text(value, encoding.Shortest());
            typed.AppendValue(fields, MtfNodeKind::ElementalField, 1, 1, text);
            typed.AppendValue(fields, MtfNodeKind::CompositeValue, 1, 2, pairWith(value));
            SCOPED_TRACE(text + " in " + std::to_string(encoding.bits) + " bits from " +
                         encoding.Text(lowest, 0) + " to " + encoding.Text(highest, 0));
            const OwnedTree tree = typed.Take();
            ASSERT_EQ(judge(tree.get()) == "", fits) << judge(tree.get());
            std::string bits;
            ASSERT_EQ(FormatBinary(message, tree.get(), bits) == 0, fits);
            if (!fits) continue;

            OwnedTree read;
            std::vector<Finding> found;
            ASSERT_EQ(ParseBinary(message, bits, found, read), 0);
            const std::int64_t nearest = lowest + (value - lowest + step / 2) / step * step;
            const MtfNode* const number = read->GetFirstChild();
            ASSERT_EQ(GetMtfNodeValue(number), encoding.Text(nearest, encoding.Shortest()));
            ASSERT_EQ(GetMtfNodeValue(number->next), pairWith(nearest));
            ASSERT_EQ(judge(read.get()), "");
        }
    }
}

TEST(BinaryNumbers, GetTheZerosOfTheirLegalValues) {
    Mission::File file = CatalogueOf({.bits = 8, .lowest = -20});
    file.codes = {{.key = 1, .code = "007"}, {.key = 2, .code = "-05"}, {.key = 3, .code = "9"}};
    file.fields.front().codes = Mission::Keys(1, 3);
    const OpenedCatalogue catalogue(file);
    const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("ONE", "TEST"));
    for (const char* const value : {"007", "-05", "9"}) {
        const OwnedTree tree(With(CreateSetNode(1), {Field(1, 1, value), Field(1, 2, "007007")}));
        std::string bits;
        ASSERT_EQ(FormatBinary(message, tree.get(), bits), 0) << value;
        OwnedTree read;
        std::vector<Finding> found;
        ASSERT_EQ(ParseBinary(message, bits, found, read), 0);
        EXPECT_EQ(GetMtfNodeValue(read->GetFirstChild()), value);
    }
}

}  // namespace
