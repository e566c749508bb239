#include "zireru4/store/definition/value_check.h"

#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "zireru4/store/definition/field_builder.h"

using namespace Zireru4;
using namespace Zireru4::Definition;

namespace {

struct Formats : FieldBuilder {
    const FieldFormat* Decimal(std::string_view lowest, std::string_view highest) {
        ElementalFieldFormat* const field = Field(FieldKind::DecimalRange, 1, 20);
        field->decimalRange = heap.Make<Entry::Range::Decimal>();
        field->decimalRange->patterns.emplace_back(heap.Get(), "[0-9.+\\-]*");
        field->decimalRange->lowerBound = lowest;
        field->decimalRange->upperBound = highest;
        return &field->format;
    }
    const FieldFormat* Integer(std::string_view lowest, std::string_view highest) {
        ElementalFieldFormat* const field = Number(lowest, highest);
        field->minimumLength = 0;
        field->maximumLength = 30;
        field->integerRange->patterns.front() = "[0-9.+\\-]*";
        return &field->format;
    }
    const FieldFormat* FreeText(std::string_view pattern) {
        ElementalFieldFormat* const field = Pattern(pattern, 1, 1);
        field->kind = FieldKind::FreeText;
        return &field->format;
    }

    std::vector<const FieldFormat*> all = {
        &Pattern("[A-C]{1,3}", 1, 3)->format,
        &Pattern("A|BC", 0, 2)->format,
        &Values({"B", "A", "CAB", "1"}, 1, 2)->format,
        &Field(FieldKind::NoValues, 1, 1)->format,
        Integer("-5", "12"),
        Integer("", "12"),
        Integer("1", "123456789012345678901"),
        Decimal("-1.5", "2.25"),
        Decimal("0.1234567", "12"),
        Decimal("none", "2"),
        FreeText("[A-C /:]*"),
        FreeText(R"((://)?([A-C\n\t:]+(/|://)?)*[A-C\n\t])"),
        &Pattern(R"([A-C/:\n]*)", 1, 4)->format,
        &Composite({Pattern("[A-C]", 1, 1), Number("01", "22")})->format,
        &Composite({Pattern("[A-C]", 1, 2), Number("01", "22")})->format,
        &Composite({Pattern("[A-C]*", 0, 0), Pattern("[A-C]", 1, 1)})->format,
        &Composite({})->format,
        &Pattern("[A-CÄÖ]{1,3}", 1, 3)->format,
        &Pattern("(Ä|B)+", 2, 2)->format,
        &Values({"Ä", "BÖ"}, 1, 2)->format,
        &Composite({Pattern("[A-CÄÖ]", 1, 1), Pattern("[ÄÖ]", 1, 1), Number("01", "22")})->format,
    };
};

TEST(ValueCheck, AnswersAsTheFormatDoes) {
    Formats formats;
    std::vector<std::string> values = {"",     "-",    "-5",           "-6",           "12",        "13",
                                       "+12",  "12.0", "-1.5",         "-1.500001",    "2.2",       "2.26",
                                       "2.",   ".5",   "0012",         "1e1",          "0.1234567", "--1",
                                       "A//B", "A:",   "123456789012", "1234567890123"};
    std::mt19937 random(1);
    for (int i = 0; i < 3000; ++i) {
        std::string value;
        for (auto length = random() % 5; length > 0; --length) {
            const auto c = random() % 12;
            value += c == 10 ? "Ä" : c == 11 ? "Ö" : std::string(1, "ABC012.-/:"[c]);
        }
        values.push_back(value);
    }
    for (std::size_t i = 0; i < formats.all.size(); ++i) {
        const ValueCheck check(*formats.all[i]);
        for (const std::string& value : values) {
            EXPECT_EQ(check.IsRight(value), formats.all[i]->Validate(value) == ErrorCode::None)
                << "format " << i << ": " << value;
        }
    }
}

}  // namespace
