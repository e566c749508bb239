#include <boost/filesystem/directory.hpp>
#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

#include "runtime/files.h"
#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

namespace fs = boost::filesystem;

/// The sample standard as the host hands it back, with one message set aside.
CatalogueList Decision(char state) {
    const auto message = boost::make_shared<MtfMfmMessageTree>();
    message->mtfId = "BED REQUEST";
    message->state = 2;
    message->enabled = 'N';
    message->validTo = 1234;
    const auto catalogue = boost::make_shared<MtfMfmLmcList>();
    catalogue->zoroId = AcceptedStandard::Id();
    catalogue->description = "For the summer";
    catalogue->state = state;
    catalogue->messages = {message};
    return {catalogue};
}

TEST(Baselines, AreAcceptedWithWhatTheHostHasDecidedAndDeletedOnce) {
    const OwnSchemaFolder schemas;
    Zireru4BackEnd backEnd;
    ASSERT_EQ(ImportFile(backEnd, StandardCopy().File(), false), 0);
    ASSERT_EQ(backEnd.SaveAllZoroList(Decision(1)), 0);

    const fs::path folder = schemas.Path() / "huts_1.0_RARUVUZO";
    {
        const auto store = Zireru4::MappedStore::Open<Zireru4::SchemaData>(
            folder / "schemadata.bin2", Zireru4::MappedStore::Access::Read);
        ASSERT_TRUE(store);
        const auto& baseline = *store->FindRoot<Zireru4::SchemaData>();
        EXPECT_TRUE(baseline.isAccepted);
        EXPECT_EQ(baseline.description, "For the summer");
        EXPECT_EQ(baseline.FindMessage("BED REQUEST")->state, RecordState::SetAside);
        EXPECT_FALSE(baseline.FindMessage("BED REQUEST")->enabled);
        EXPECT_EQ(baseline.FindMessage("BED REQUEST")->validTo, 1234);
        EXPECT_EQ(baseline.FindMessage("HUT REPORT")->state, RecordState::Active);
    }
    EXPECT_FALSE(backEnd.DataUpdateNeeded().result);

    EXPECT_EQ(backEnd.SaveAllZoroList(Decision(3)), 0);
    EXPECT_FALSE(fs::exists(folder));
    EXPECT_EQ(backEnd.DeleteZoro(AcceptedStandard::Id()), 1);
}

TEST(Baselines, ThatOthersHaveRemovedAreListedNoMoreUnlessTheVolumeIsAway) {
    AcceptedStandard standard;
    Zireru4BackEnd& host = standard.BackEnd();
    const auto update = [&] {
        host.Refresh();
        host.UpdateSchemas(nullptr);
        return host.GetAllZoroList().result.size();
    };
    const fs::path schemas = standard.SchemaFolder(), away = schemas.string() + ".away";
    fs::rename(schemas, away);
    update();
    fs::rename(away, schemas);
    EXPECT_TRUE(host.GetMsgDef(AcceptedStandard::Message("BED REQUEST")).result);

    const fs::path folder = schemas / "huts_1.0_RARUVUZO";
    for (const auto& entry : fs::directory_iterator(folder)) fs::remove_all(entry.path());
    WriteWholeFile(folder / ".hidden", "on a network drive, what was open");
    EXPECT_EQ(update(), 0u);
    EXPECT_FALSE(host.GetMsgDef(AcceptedStandard::Message("BED REQUEST")).result);
}

/// What hosts store in a copy would be gone with the next start.
TEST(Baselines, OfWhichThereIsACopyAreUsedAsSoonAsTheyAreThereAgain) {
    const AcceptedStandard standard;
    const fs::path folder = standard.SchemaFolder() / "huts_1.0_RARUVUZO";
    const fs::path copy = folder.string() + ".bak", away = standard.SchemaFolder().string() + ".away";
    fs::copy(folder, copy, fs::copy_options::recursive);
    fs::rename(folder, away);

    StandardCopy roads;
    roads.RenameMessages("ROAD", "RIDE", "FUEL");

    Zireru4BackEnd host, importing;
    for (Zireru4BackEnd* const each : {&host, &importing}) each->UpdateSchemas(nullptr);
    fs::rename(away, folder);
    host.UpdateSchemas(nullptr);
    host.CreateBookEntry(AcceptedStandard::Message("HUT REPORT"), "Mine", "");
    EXPECT_EQ(ImportFile(importing, roads.File(), true), 0);

    Zireru4BackEnd next;
    next.UpdateSchemas(nullptr);
    EXPECT_TRUE(next.GetMsgDef(AcceptedStandard::Message("ROAD")).result);
    const auto templates = next.GetMtfTemplateList('A', nullptr, 0).result;
    const MtfTemplateList* entry = templates.get();
    while (entry && entry->name != "Mine") entry = entry->next.get();
    EXPECT_TRUE(entry);
}

}  // namespace
}  // namespace Dunex::Engine
