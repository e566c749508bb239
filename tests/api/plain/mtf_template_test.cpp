#include <gtest/gtest.h>

#include <dunex/results.h>

#include "api/plain/ownership.h"
#include "api/tree/tree_text.h"

using namespace Dunex::Engine;

namespace {

MTF_TEMPLATE_SETTINGS_T* Settings(std::initializer_list<std::uint32_t> sets) {
    ListBuilder<MTF_TEMPLATE_SETTINGS_T> settings;
    for (const std::uint32_t set : sets) settings.Append().set_prod_no = set;
    return settings.Take();
}

std::string Sets(const MtfTemplate& content) {
    std::string sets;
    for (const auto* settings = content.GetSettings(); settings; settings = settings->next) {
        sets += std::to_string(settings->set_prod_no) + ' ';
    }
    return sets;
}

TEST(MtfTemplate, ACopyHasItsOwnTreeAndTheSameSettings) {
    const OwnedTree tree = Own(With(CreateSetNode(1), {Field(1, 1, "A")}));
    auto original = std::make_unique<MtfTemplate>();
    original->SetMessage({"std", "APP-11", "EXER"});
    original->SetFlags(5);
    original->SetCustomFile("file");
    original->SetCustom(true);
    original->SetRemark("remark");
    original->SetTree(tree.get());
    original->AddSettings(Settings({3}));

    const MtfTemplate copy = *original;
    tree->GetFirstChild()->SetValue("B");
    original->SetTree(tree.get());
    original->AddSettings(Settings({4}));
    EXPECT_EQ(copy.GetSettings(), original->GetSettings());
    original.reset();

    EXPECT_EQ(TreeText(Own(copy.GetTree()).get()), "S1(E1.1=A)");
    EXPECT_EQ(Sets(copy), "3 4 ");
    EXPECT_EQ(copy.GetMessage().mtfId, "EXER");
    EXPECT_EQ(copy.GetFlags(), 5u);
    EXPECT_EQ(copy.GetCustomFile(), "file");
    EXPECT_FALSE(copy.IsCustom());
    EXPECT_EQ(copy.GetRemark(), "");
}

TEST(MtfTemplate, LinksSettingsInAtTheirPlace) {
    const struct {
        std::initializer_list<std::uint32_t> added;
        std::string sets;
    } steps[] = {
        {{}, ""},
        {{5, 9}, "5 9 "},
        {{7, 8}, "5 7 8 9 "},
        {{5}, "5 5 7 8 9 "},
        {{1}, "1 5 5 7 8 9 "},
        {{10}, "1 5 5 7 8 9 10 "},
    };
    MtfTemplate content;
    for (const auto& step : steps) {
        content.AddSettings(Settings(step.added));
        EXPECT_EQ(Sets(content), step.sets);
    }
}

}  // namespace
