#include <string>

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

#include "api/dispatch/fake_back_end.h"
#include "api/plain/entry_list.h"

namespace Dunex::Engine {
namespace {

class ListBackEnd final : public BackEnd {
public:
    explicit ListBackEnd(std::string name) : name_(std::move(name)) {}

    int status = 0;
    std::string asked;  // names of messages or catalogues

    /// A shared and a custom template of one message, and a shared one of another.
    Answer<std::unique_ptr<MtfTemplateList>> GetMtfTemplateList(char, const MessageIdList* filter,
                                                                int) override {
        EntryListBuilder<MtfTemplateList> entries;
        for (; filter; filter = filter->next.get()) asked += filter->id.mtfId;
        for (const auto& [number, custom, message] :
             {std::tuple{1, false, "one"}, {2, true, "one"}, {3, false, "other"}}) {
            auto entry = std::make_unique<MtfTemplateList>();
            entry->name = name_ + std::to_string(number) + " ";
            entry->custom = custom;
            entry->id.mtfId = message;
            entry->id.zoroId = name_;
            entries.Append(std::move(entry));
        }
        return {status, entries.Take()};
    }
    Answer<CatalogueList> GetAllZoroList() override {
        const auto catalogue = boost::make_shared<MtfMfmLmcList>();
        catalogue->name = name_;
        return {status, {catalogue}};
    }
    int SaveAllZoroList(const CatalogueList& catalogues) override {
        for (const auto& catalogue : catalogues) asked += catalogue->name;
        return status;
    }

private:
    const std::string name_;
};

class Lists : public testing::Test {
protected:
    std::string TemplateNames(const MessageIdList* messages, int options, int status = 0) {
        const auto [outcome, entries] = dispatcher.GetMtfTemplateList('S', messages, options);
        EXPECT_EQ(outcome, status);
        std::string names;
        for (const MtfTemplateList* entry = entries.get(); entry; entry = entry->next.get())
            names += entry->name;
        return names;
    }

    std::shared_ptr<ListBackEnd> legacy = std::make_shared<ListBackEnd>("A");
    std::shared_ptr<ListBackEnd> standards = std::make_shared<ListBackEnd>("B");
    Dispatcher dispatcher{{legacy, standards}};
};

TEST_F(Lists, HideTemplatesThatOneOfTheUsersOwnReplaces) {
    EXPECT_EQ(TemplateNames(nullptr, 0), "A2 A3 B2 B3 ");
    EXPECT_EQ(TemplateNames(nullptr, 8), "A1 A2 A3 B1 B2 B3 ");
    legacy->status = 1;
    EXPECT_EQ(TemplateNames(nullptr, 0, 1), "A2 A3 ");
}

TEST_F(Lists, AskEachBackEndForItsOwnMessages) {
    const auto messages = MakeIdList(
        {{"urn:x", "", "1"}, {"2005010101", "", "2"}, {"urn:x", "", "3"}, {"2005010102", "", "4"}});
    EXPECT_EQ(TemplateNames(messages.get(), 0), "A2 A3 B2 B3 ");
    EXPECT_EQ(legacy->asked, "24");
    EXPECT_EQ(standards->asked, "13");

    messages->next.reset();
    EXPECT_EQ(TemplateNames(messages.get(), 0), "B2 B3 ");
}

TEST_F(Lists, EndWithTheFirstBackEndThatFails) {
    auto [outcome, catalogues] = dispatcher.GetAllZoroList();
    EXPECT_EQ(outcome, 0);
    ASSERT_EQ(catalogues.size(), 2U);
    catalogues[0]->zoroId = "urn:x";
    catalogues[1]->zoroId = "2005010101";
    EXPECT_EQ(dispatcher.SaveAllZoroList(catalogues), 0);
    EXPECT_EQ(legacy->asked + standards->asked, "BA");

    standards->status = -1;
    EXPECT_EQ(dispatcher.GetAllZoroList().status, -1);
    catalogues.pop_back();

    legacy->status = -2;
    catalogues[0]->zoroId = "urn:x";
    EXPECT_EQ(dispatcher.SaveAllZoroList(catalogues), -1);
    catalogues[0]->zoroId = "1";
    EXPECT_EQ(dispatcher.SaveAllZoroList(catalogues), -2);
}

}  // namespace
}  // namespace Dunex::Engine
