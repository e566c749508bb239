#include <algorithm>
#include <string>
#include <vector>

#include <dunex/engine.h>

#include "end_to_end/host_folder.h"
#include "process.h"

// Host programs that share the legacy catalogues of a machine.

namespace {

using namespace Dunex::Engine;

class Catalogues : public HostFolder {
protected:
    static CatalogueListHandle Import(bool accept = true) {
        return ImportMissionFile(nullptr, DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID", accept)
            .get<0>();
    }

    static std::vector<std::string> Messages() {
        const CatalogueListHandle catalogues = GetAllZoroList();
        if (catalogues->empty()) return {};
        std::vector<std::string> names;
        const MessageListHandle messages = GetMtfList(ZoroId{catalogues->front()->zoroId});
        for (const auto* message = messages.get(); message; message = message->next)
            names.push_back(message->mtf_id);
        return names;
    }
};

TEST_F(Catalogues, AreKnownToEveryHostOnceTheyAreImported) {
    RunHost([] {
        EXPECT_TRUE(GetAllZoroList()->empty());
        EXPECT_EQ(Import()->size(), 1u);
        EXPECT_FALSE(Messages().empty());
    });
    RunHost([] {
        EXPECT_FALSE(Messages().empty());
        const CatalogueListHandle catalogues = GetAllZoroList();
        ASSERT_EQ(catalogues->size(), 1u);
        EXPECT_EQ(std::string(GetZoroIDList()->text), catalogues->front()->zoroId);

        const ZoroId id{catalogues->front()->zoroId};
        DeleteZoro(&id);
        EXPECT_TRUE(GetAllZoroList()->empty());
        EXPECT_FALSE(GetZoroIDList().get());
    });
}

TEST_F(Catalogues, AreOnOfferWhenTheHostAcceptsThem) {
    RunHost([] {
        const CatalogueListHandle imported = Import(false);
        ASSERT_EQ(imported->size(), 1u);
        EXPECT_TRUE(GetAllZoroList()->empty());
        SaveAllZoroList(imported.get());
        EXPECT_EQ(GetAllZoroList()->size(), 1u);
    });
}

TEST_F(Catalogues, AreFreeOfWhatKilledProcessesHaveLeftAfterAStart) {
    const boost::filesystem::path root = folder_ / "settings/zoro";
    const boost::filesystem::path left[] = {
        root / ".import/new/2024061501", root / "2024061501/settings.store.new", root / "2024061501/page.new",
        root / "2024061501/templates/0123456789ab.new"};
    RunHost([] { Import(); });
    for (const auto& path : left) create_directories(path);
    RunHost([] {
        UpdateSchemasIfNeeded(nullptr);
        EXPECT_FALSE(Messages().empty());
    });
    for (const auto& path : left) EXPECT_FALSE(exists(path)) << path;
}

TEST_F(Catalogues, WhatOneHostSavesShowsInTheNextAnswerOfAnother) {
    Signal saved, checked;
    Process other([&] {
        Import();
        const std::vector<std::string> before = Messages();
        checked.Give();
        saved.Await();
        std::vector<std::string> after = Messages();
        EXPECT_EQ(after.size() + 1, before.size());
        EXPECT_EQ(std::ranges::count(after, before.front()), 0);
        checked.Give();
        saved.Await();
        EXPECT_TRUE(GetAllZoroList()->empty());
    });
    RunHost([&] {
        checked.Await();
        const CatalogueListHandle catalogues = GetAllZoroList();
        const std::string first = Messages().front();
        const auto& messages = catalogues->front()->messages;
        (*std::ranges::find(messages, first, [](const auto& message) { return message->mtfId; }))->state = 2;
        SaveAllZoroList(catalogues.get());
        saved.Give();

        checked.Await();
        const auto settings = folder_ / "settings/zoro" / catalogues->front()->zoroId / "settings.store";
        const auto unchanged = boost::filesystem::last_write_time(settings);
        boost::filesystem::last_write_time(settings, unchanged - 100);
        SaveAllZoroList(GetAllZoroList().get());
        EXPECT_EQ(boost::filesystem::last_write_time(settings), unchanged - 100);

        catalogues->front()->state = 3;
        SaveAllZoroList(catalogues.get());
        saved.Give();
    });
    EXPECT_TRUE(other.Succeeds());
}

}  // namespace
