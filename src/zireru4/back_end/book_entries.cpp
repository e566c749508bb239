#include <ctime>

#include <boost/filesystem/operations.hpp>

#include "api/back_end/message_selection.h"
#include "runtime/c_memory.h"
#include "runtime/report.h"
#include "shared/templates/template_codec.h"
#include "zireru4/back_end/zireru4_back_end.h"

// Every message has a template that came with the standard. A user can have one of their own beside it: a
// book entry.

namespace Dunex::Engine {

using namespace Zireru4;

namespace {

MessageData* FindRecord(SchemaData& baseline, const MsgId& id) {
    const bool isMeant = baseline.zoroId == id.zoroId && IsClassNamed(baseline.title, id.className);
    return isMeant ? baseline.FindExactly(id.mtfId) : nullptr;
}

/// Takes the place of the message's book entry, whose file is appended to `replaced`.
TemplateData& ReplaceBookEntry(SchemaManager& baseline, MessageData& message,
                               std::vector<BackEnd::Path>& replaced) {
    message.RemoveTemplates([&](const TemplateData& record) {
        if (record.IsOwn()) replaced.push_back(baseline.FindTemplateFile(record));
        return record.IsOwn();
    });
    TemplateData& entry = baseline.Root().AddTemplate(message);
    entry.type = 'I';
    return entry;
}

}  // namespace

Answer<int> Zireru4BackEnd::CreateBookEntry(const MsgId& id, const char* name, const char* description) {
    for (const auto& store : baselines_) {
        SchemaManager* const baseline = store->Accepted();
        if (!baseline || !FindRecord(baseline->Root(), id)) continue;
        SchemaManager::WriteScope scope(*baseline);
        MessageData* const message = FindRecord(baseline->Root(), id);
        if (!message) continue;  // another process has just changed the baseline
        if (message->state == RecordState::Deleted) {
            ReportError(Here(), "Cannot create customisation for deleted template: " + id.mtfId +
                                    ", with identifier: " + id.zoroId);
            return {Status::kNothingFound, -1};
        }
        std::vector<Path> replaced;
        TemplateData& entry = ReplaceBookEntry(*baseline, *message, replaced);
        entry.name = TextOf(name);
        entry.description = TextOf(description);
        scope.Commit();
        for (const Path& file : replaced) remove(file);
        return {0, entry.number};
    }
    ReportError(Here(), "Cannot find message: " + id.mtfId + ", with identifier: " + id.zoroId);
    return {Status::kNothingFound, -1};
}

bool Zireru4BackEnd::ChangeTemplate(const TemplateId& id,
                                    const std::function<void(const TemplatePlace&)>& change,
                                    const std::function<void()>& afterwards) {
    const std::optional<TemplatePlace> known = FindTemplate(id);
    if (!known) return false;
    SchemaManager::WriteScope scope(*known->baseline);
    const std::optional<TemplatePlace> place = FindTemplate(id);
    if (!place || place->baseline != known->baseline) return false;
    change(*place);
    scope.Commit();
    if (afterwards) afterwards();
    return true;
}

/// Its file knows the name, too: it is all that a new import has.
int Zireru4BackEnd::SaveBookEntry(const TemplateId& id, const char* name, const char* description) {
    Path file;
    const bool isSaved = ChangeTemplate(
        id,
        [&](const TemplatePlace& place) {
            place.record->name = TextOf(name);
            place.record->description = TextOf(description);
            file = place.baseline->FindTemplateFile(*place.record);
        },
        [&] { Shared::RenameTemplate(file, TextOf(name), TextOf(description)); });
    if (isSaved) return 0;
    ReportError(Here(), "Cannot find template to save. Identifier: " + id.zoroId +
                            ", template no.: " + std::to_string(id.number));
    return Status::kNothingFound;
}

int Zireru4BackEnd::UpdateMtfTemplateUsage(const TemplateId& id) {
    const bool isCounted = ChangeTemplate(id, [](const TemplatePlace& place) {
        place.record->lastUsed = static_cast<std::int32_t>(std::time(nullptr));
        ++place.record->usageCount;
    });
    if (isCounted) return 0;
    ReportError(Here(), "Cant find template to update, Zoro: " + id.zoroId +
                            ", Template no.: " + std::to_string(id.number));
    return Status::kNothingFound;
}

/// Who deletes a template that is not there has what they want. The file goes first: who is killed in between
/// leaves an entry to delete again, and no file that nobody knows.
int Zireru4BackEnd::DeleteMtfTemplate(const TemplateId& id) {
    const bool isDeleted = ChangeTemplate(id, [&](const TemplatePlace& place) {
        remove(place.baseline->FindTemplateFile(*place.record));
        place.message->RemoveTemplates([&](const auto& record) { return &record == place.record; });
    });
    if (!isDeleted) {
        ReportError(Here(), "Cant find template to delete, Zoro: " + id.zoroId +
                                ", template no.: " + std::to_string(id.number));
    }
    return 0;
}

}  // namespace Dunex::Engine
