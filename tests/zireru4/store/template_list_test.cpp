#include "zireru4/store/template_list.h"

#include <gmock/gmock.h>

#include "zireru4/store/baseline_fixture.h"

using namespace Zireru4;

namespace {

TEST_F(BaselineTest, TemplatesOfActiveMessagesAreListedAndThoseSetAsideOnRequest) {
    const auto add = [&](const char* baseline, RecordState kind, const char* message, RecordState state) {
        auto store = ImportMessage(schemas_ / baseline, message, "text");
        store->Commit();
        SchemaManager::WriteScope scope(*store);
        store->Root().kind = kind;
        store->Root().FindMessage(message)->state = state;
        scope.Commit();
    };
    using enum RecordState;
    add("active", Active, "active", Active);
    add("active", Active, "aside", SetAside);
    add("active", Active, "deleted", Deleted);
    add("aside", SetAside, "active in aside", Active);
    add("deleted", Deleted, "active in deleted", Active);

    OpenStores stores;
    for (const char* baseline : {"deleted", "aside", "active"}) {
        stores.push_back(Open(schemas_ / baseline / "schemadata.bin2"));
    }
    const auto names = [&](bool includeSetAside) {
        std::vector<std::string> list;
        for (const ListedTemplate& entry : ListTemplates(stores, includeSetAside)) {
            EXPECT_EQ(entry.record.name, entry.message.name);
            list.emplace_back(entry.baseline.zoroId.View());
            list.emplace_back(entry.record.name.View());
        }
        return list;
    };
    EXPECT_THAT(names(false), testing::ElementsAre("active", "active"));
    EXPECT_THAT(names(true),
                testing::ElementsAre("aside", "active in aside", "active", "active", "active", "aside"));
}

}  // namespace
