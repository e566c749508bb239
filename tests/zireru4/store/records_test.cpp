#include "zireru4/store/records.h"

#include <cstdlib>
#include <ctime>

#include <gtest/gtest.h>
#include <unistd.h>

#include "store/heap_fixture.h"

using namespace Zireru4;

namespace {

TemplateData* AddTemplate(HeapFixture& heap, MessageData& message, char type, std::string_view name) {
    auto* record = heap.Make<TemplateData>();
    record->type = type;
    record->name = name;
    message.templates.push_back(record);
    return record;
}

std::string Names(const MessageData& message) {
    std::string names;
    for (const auto& record : message.templates) names.append(record->name.View()).append(" ");
    return names;
}

TEST(Records, MessagesAreFoundWhateverTheirCaseAndIdentifyingFieldsByTheirExactKey) {
    HeapFixture heap;
    auto* baseline = heap.Make<SchemaData>();
    for (const char* name : {"LOGPLAN", "Logplan", "SITREP"}) {
        baseline->messages.push_back(heap.Make<MessageData>());
        baseline->messages.back()->name = name;
    }
    IdentifyingFields fields(heap.Get());
    fields.messageName = {1, 2};
    baseline->identifyingFields.insert_or_assign(Text(heap.Get(), "MSGID"), fields);
    fields.messageName = {3};
    baseline->identifyingFields.insert_or_assign(Text(heap.Get(), "MSGID"), fields);

    EXPECT_EQ(baseline->FindMessage("logplan"), baseline->messages[0].get());
    EXPECT_EQ(baseline->FindMessage("LOGPLAN "), nullptr);
    ASSERT_NE(baseline->FindIdentifyingFields("MSGID"), nullptr);
    EXPECT_EQ(baseline->FindIdentifyingFields("MSGID")->messageName.size(), 1u);
    EXPECT_EQ(baseline->FindIdentifyingFields("msgid"), nullptr);
}

TEST(Records, TemplatesOfUsersGoAndTheOthersKeepTheirOrder) {
    HeapFixture heap;
    auto* message = heap.Make<MessageData>();
    AddTemplate(heap, *message, 'M', "first");
    AddTemplate(heap, *message, 'I', "mine");
    AddTemplate(heap, *message, 'M', "third");
    AddTemplate(heap, *message, 'I', "yours");

    message->RemoveTemplates([](const TemplateData& record) { return record.IsOwn(); });
    EXPECT_EQ(Names(*message), "first third ");
}

TEST(Records, AMessageIsActiveOnWholeLocalDays) {
    // A zone whose day is not that of UTC, and one whose clock changes.
    for (const char* zone : {"UTC", "XXX-13", "XXX+11", "CET-1CEST,M3.5.0,M10.5.0/3"}) {
        setenv("TZ", zone, 1);
        tzset();
        while (std::time(nullptr) % 3600 >= 3598) sleep(1);  // the day must not end within the test
        const std::time_t now = std::time(nullptr);
        std::tm today{};
        localtime_r(&now, &today);
        const auto at = [&](int days, int hour, int minute, int second) {
            std::tm time = today;
            time.tm_mday += days;
            time.tm_hour = hour;
            time.tm_min = minute;
            time.tm_sec = second;
            time.tm_isdst = -1;
            return static_cast<std::uint32_t>(std::mktime(&time));
        };

        const struct {
            const char* what;
            RecordState state;
            std::uint32_t from, to;
            bool active;
        } cases[] = {
            {"no limits", RecordState::Active, 0, 0, true},
            {"set aside", RecordState::SetAside, 0, 0, false},
            {"as imported", RecordState::Active, 1, 0, true},
            {"only on the first day of all", RecordState::Active, 1, 1, false},
            {"from the end of today", RecordState::Active, at(0, 23, 59, 59), 0, true},
            {"from tomorrow", RecordState::Active, at(1, 0, 0, 0), 0, false},
            {"to the beginning of today", RecordState::Active, 0, at(0, 0, 0, 0), true},
            {"to yesterday", RecordState::Active, 0, at(-1, 23, 59, 59), false},
            {"from 1970, as local midnight", RecordState::Active, 0u - 13 * 3600, 0, true},
            {"to 2040", RecordState::Active, 0, 2'209'032'000, true},
            {"from 2040", RecordState::Active, 2'209'032'000, 0, false},
        };
        HeapFixture heap;
        for (const auto& row : cases) {
            auto* message = heap.Make<MessageData>();
            message->state = row.state;
            message->validFrom = row.from;
            message->validTo = row.to;
            EXPECT_EQ(message->IsActive(), row.active) << row.what << " in " << zone;
        }
    }
}

}  // namespace
