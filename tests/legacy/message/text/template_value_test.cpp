#include <gtest/gtest.h>

#include "examples/catalogue/describe.h"
#include "legacy/message/fields/template_value.h"
#include "support/opened_catalogue.h"

namespace {

using namespace Legacy;

TEST(TemplateValue, MayLackItsOptionalGroups) {
    Mission::File file{.id = "2024010101"};
    file.fields = {
        Mission::Templated("0001/001", "NESTED", 1, 9, "F(A3,[A2,[N2]],N1),V(ALL),V(ALL),V(ALL),V(ALL):"),
        Mission::Templated("0002/001", "AT THE END", 1, 9, "F(A3,[A2,N2]),V(ALL),V(ALL),V(ALL):")};
    file.classes = {
        {.name = "TEST", .maximumLineLength = 69, .characterClasses = Mission::CommonCharacters()}};
    SetClass(file, "TEST");
    const OpenedCatalogue catalogue(file);

    const struct {
        const char *field, *value, *parts;
        std::size_t errors;
    } cases[] = {
        {"0001/001", "ABC1", "ABC|||1|", 0},         {"0001/001", "ABCDE1", "ABC|DE||1|", 0},
        {"0001/001", "ABCDE121", "ABC|DE|12|1|", 0}, {"0002/001", "ABC", "ABC|||", 0},
        {"0002/001", "ABCDE12", "ABC|DE|12|", 0},    {"0002/001", "ABCDE", "ABC|DE||", 1},
        {"0002/001", "ABC12", "ABC|12||", 2},
    };
    for (const auto& c : cases) {
        const Model::Field& field = *catalogue->Root().fields.Find(c.field, "TEST");
        const TemplateParts cut =
            CutTemplate({*catalogue, *catalogue->Root().classes.Find("TEST")}, field, c.value);
        std::string parts;
        for (const std::string_view part : cut.parts) parts.append(part) += '|';
        EXPECT_EQ(parts, c.parts) << c.value;
        EXPECT_EQ(cut.errors.size(), c.errors) << c.value;
    }
}

}  // namespace
