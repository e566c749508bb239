#include "legacy/catalogue/answers/lists.h"

#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

#include "legacy/catalogue/files/root_fixture.h"
#include "runtime/files.h"

namespace Legacy {
namespace {

namespace fs = boost::filesystem;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ListsTest : public RootFixture {
protected:
    ListsTest() { EXPECT_EQ(Import("old"), 0); }

    /// "id state prepare" of each message that is valid now.
    std::vector<std::string> Valid() const {
        std::vector<std::string> lines;
        OpenCatalogues::Instance().Refresh();
        WithCatalogue("Test", id_, [&](const Catalogue& catalogue) {
            const auto list = ListValidMessages(catalogue);
            for (const auto* message = list.get(); message; message = message->next) {
                lines.push_back(std::string(message->mtf_id) + " " + message->class_name + " " +
                                message->state);
            }
            return 0;
        });
        return lines;
    }
};

TEST_F(ListsTest, HoldTheMessagesInTheOrderOfTheMissionFile) {
    auto catalogues = DescribeCatalogues();
    ASSERT_EQ(catalogues.size(), 1u);
    auto& entry = *catalogues.front();
    EXPECT_EQ(entry.zoroId, id_);
    EXPECT_EQ(entry.name, "old");
    EXPECT_EQ(entry.state, 1);
    const Mission::File mission = SampleCatalogue();
    ASSERT_EQ(entry.messages.size(), mission.messages.size());
    for (std::size_t i = 0; i < mission.messages.size(); ++i) {
        EXPECT_EQ(entry.messages[i]->mtfId, mission.messages[i].id);
        EXPECT_EQ(entry.messages[i]->className, mission.messages[i].className);
        EXPECT_EQ(entry.messages[i]->enabled, mission.messages[i].prepare);
        EXPECT_EQ(entry.messages[i]->state, 1);
    }

    const std::vector<std::string> before = Valid();
    entry.name = "renamed";
    entry.messages.front()->state = 2;
    const auto dropped = boost::make_shared<Dunex::Engine::MtfMfmMessageTree>();
    dropped->mtfId = "OF AN OLDER EDITION";
    dropped->className = "HARBOR";
    dropped->enabled = 'Y';
    entry.messages.insert(entry.messages.begin(), dropped);
    ASSERT_EQ(SaveCatalogues(catalogues), 0);

    const auto changed = DescribeCatalogues().front();
    EXPECT_EQ(changed->name, "renamed");
    EXPECT_EQ(changed->messages.size(), mission.messages.size());
    EXPECT_EQ(changed->messages.front()->state, 2);
    EXPECT_EQ(Valid(), std::vector<std::string>(before.begin() + 1, before.end()));

    ASSERT_EQ(Import("old"), 0);
    EXPECT_EQ(Valid(), before);
    EXPECT_EQ(DescribeCatalogues().front()->name, "old");
}

TEST_F(ListsTest, SavingStoresWhatCanBeStoredAndSaysWhenSomethingFailed) {
    const auto catalogues = DescribeCatalogues();
    const auto withId = [&](const std::string& id) {
        auto copy = boost::make_shared<Dunex::Engine::MtfMfmLmcList>(*catalogues.front());
        copy->zoroId = id;
        return copy;
    };
    catalogues.front()->state = 2;
    EXPECT_EQ(SaveCatalogues({withId("1234567890"), catalogues.front()}), 0);  // the first one is gone
    EXPECT_EQ(DescribeCatalogues().front()->state, 2);
    EXPECT_FALSE(ListAvailableCatalogues());

    fs::create_directory(root_ / "1111111111");
    catalogues.front()->state = 1;
    EXPECT_EQ(SaveCatalogues({withId("1111111111"), catalogues.front()}), -1);
    EXPECT_EQ(ListAvailableCatalogues()->text, id_);
}

TEST_F(ListsTest, KeepTheSettingsOfEachFormOfAMessage) {
    Mission::File file = Variant("forms");
    file.messages.push_back(file.messages.front());
    Mission::Message &old = file.messages.front(), &current = file.messages.back();
    old.startDate = 1, old.expiryDate = 100'000, old.prepare = 'N';
    current.startDate = 100'000, current.expiryDate = 0, current.prepare = 'Y';
    Mission::WriteMissionFile(file, folder_.GetPath() / "forms");
    ASSERT_EQ(Import("forms"), 0);
    const std::string id = old.id + " " + old.className;
    EXPECT_THAT(Valid(), Contains(id + " Y").Times(1));

    // Saved as they came, both keep their times.
    auto catalogues = DescribeCatalogues();
    catalogues.front()->name = "renamed";
    ASSERT_EQ(SaveCatalogues(catalogues), 0);
    EXPECT_THAT(Valid(), Contains(id + " Y").Times(1));

    // An entry is about the form with its dates, also without the others.
    auto& messages = catalogues.front()->messages;
    messages.erase(messages.begin(), messages.end() - 1);
    messages.front()->enabled = 'N';
    ASSERT_EQ(SaveCatalogues(catalogues), 0);
    EXPECT_THAT(Valid(), Contains(id + " N").Times(1));
    const auto changed = DescribeCatalogues().front();
    EXPECT_EQ(changed->messages.front()->validTo, 100'000);
    EXPECT_EQ(changed->messages.back()->validFrom, 100'000);

    // Where the dates are new, the first one that is left counts.
    changed->messages.front()->validTo = 200'000;
    changed->messages.back()->validTo = 150'000;
    ASSERT_EQ(SaveCatalogues({changed}), 0);
    EXPECT_EQ(DescribeCatalogues().front()->messages.front()->validTo, 200'000);
    EXPECT_EQ(DescribeCatalogues().front()->messages.back()->validTo, 150'000);
}

TEST_F(ListsTest, LeaveOutWhatCannotBeRead) {
    fs::create_directory(root_ / "1111111111");
    WriteWholeFile(root_ / "1111111111" / "lmcver.txt", "17 1");
    fs::create_directory(root_ / "2222222222");
    WriteWholeFile(root_ / "2222222222" / "lmcver.txt", "16 1");
    EXPECT_EQ(DescribeCatalogues().size(), 1u);
    EXPECT_EQ(ListAvailableCatalogues()->text, std::string("1111111111"));
    EXPECT_THAT(log_.Messages(), Contains(HasSubstr("2222222222 - wrong version!")).Times(1));
}

}  // namespace
}  // namespace Legacy
