#include <string>

#include <dunex/engine.h>

#include "end_to_end/host_folder.h"
#include "process.h"

namespace {

using namespace Dunex::Engine;

const std::string kCatalogue = "2024061501";

class CatalogueDefinitions : public HostFolder {};

TEST_F(CatalogueDefinitions, AreToldToHosts) {
    EXPECT_TRUE(
        Process([] {
            ImportMissionFile(nullptr, DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID", true);

            const auto [message, sets] = GetDeepMsgDef(MsgId{kCatalogue, "HARBOR", "ARRIVAL"});
            EXPECT_GT(message->set_count, 0);
            EXPECT_TRUE(sets.get());
            EXPECT_THROW(GetMsgDef(MsgId{kCatalogue, "HARBOR", "WEATHER"}), Exception);

            // Each class has its own markers and characters.
            const ClassDefinitionHandle harbor = GetClsDef({"HARBOR"}, {kCatalogue});
            const ClassDefinitionHandle coast = GetClsDef({"COAST"}, {kCatalogue});
            EXPECT_EQ(harbor->class_type, 1);
            EXPECT_EQ(coast->class_type, 4);
            const FieldId port{{kCatalogue, "HARBOR", ""}, "0009/001"};
            const ClsDef characters{harbor.get()};
            EXPECT_EQ(LegalChars(&characters, &port, 3, 0), "AN");
            std::string legal;
            GetLegalChars(&characters, &port, 2, false, &legal);
            EXPECT_EQ(legal, "-0123456789");

            EXPECT_STREQ(GetLegalFieldValues(port).get<0>()->next->text, "HELSINGØR");
            EXPECT_STREQ(GetRangeSpec({{kCatalogue, "HARBOR", ""}, "0003/001"}).get<0>()->text,
                         "[001 THROUGH 999]");
            EXPECT_FALSE(GetLegalFieldValues({{"1999010101", "HARBOR", ""}, "0009/001"}).get<0>().get());
            EXPECT_STREQ(GetCmpFldDef({{kCatalogue, "HARBOR", ""}, "5002/001"})->name, "QUAY");
            EXPECT_EQ(GetSetDef({{kCatalogue, "HARBOR", ""}, "CREW"})->type, 'C');
        }).Succeeds());
}

}  // namespace
