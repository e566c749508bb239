#include <algorithm>

#include <boost/filesystem/operations.hpp>

#include <dunex/exception.h>

#include "runtime/configuration.h"
#include "runtime/log.h"
#include "runtime/mtf_namespace.h"
#include "runtime/platform/folder_watch.h"
#include "runtime/report.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/import/import_schemas.h"
#include "zireru4/store/store_files.h"

// The open stores, and how operations find a message or a template in them.

namespace Dunex::Engine {

using namespace Zireru4;
using Definition::MessageFormat;
using Definition::Report;
using Definition::Standard;

Zireru4BackEnd::Zireru4BackEnd()
    : schemaFolder_(GetConfigString(GetConfiguration(), ConfigKeys::kSchemaPath, "")),
      homeFolder_(GetConfigPath(GetConfiguration(), ConfigKeys::kZoltHome, "")) {
    if (!schemaFolder_.empty()) schemaFolder_ = AbsoluteFolder(schemaFolder_);
}

void Zireru4BackEnd::Refresh() {
    FolderWatch::Instance().WhenChanged(seenChanges_, [&] {
        messages_.clear();  // also when a change by this host has taken over what others have imported
        for (const auto& baseline : baselines_) baseline->Refresh();
        std::erase_if(standards_, [](const auto& store) { return store->IsReplaced(); });
    });
}

const MessageFormat* Zireru4BackEnd::LocateMessageFormat(const MsgId& id, Report report) {
    const std::pair key(id.zoroId, id.mtfId);
    if (const auto known = messages_.find(key); known != messages_.end()) return known->second;

    const Standard* const standard = OpenDefinition(id);
    if (!standard && report == Report::Yes) {
        ReportError(Here(), "Cant find MessageFormat Zoro: " + id.zoroId + ", Classname: " + id.className +
                                ", MtfId: " + id.mtfId);
    }
    const MessageFormat* const format = standard ? standard->FindMessageFormat(id.mtfId, report) : nullptr;
    if (format) messages_[key] = format;
    return format;
}

const Standard* Zireru4BackEnd::StandardOf(const MsgId& id) {
    const MessageFormat* const message = LocateMessageFormat(id, Report::No);
    return message ? message->standard.get() : nullptr;
}

const Definition::SetFormat* Zireru4BackEnd::FindSet(const MessageFormat& message, const std::string& setId) {
    const Definition::SetFormat* const own = message.FindSetFormatById(setId);
    return own ? own : message.standard->Find(Definition::kSetById, setId, Report::Yes);
}

const Standard* Zireru4BackEnd::OpenDefinition(const MsgId& id) {
    for (Path mended;;) {
        const Path folder = FindDefinitionFolder(id);
        if (folder.empty()) return nullptr;
        if (const Standard* const standard = OpenStandard(DefinitionStore(folder))) return standard;
        if (folder == mended || !MendImport(folder)) return nullptr;
        mended = folder;
    }
}

bool Zireru4BackEnd::MendImport(const Path& importFolder) try {
    const Path folder = importFolder.parent_path();
    const auto listed = std::ranges::find(baselines_, folder, &SchemaManager::BaselineFolder);
    SchemaManager* const baseline = listed == baselines_.end() ? nullptr : (*listed)->Accepted();
    if (!baseline) return false;

    const BaselineRight update = RightToUpdate(folder);
    baseline->Refresh();  // another process may have mended it, or replaced it
    const std::string name = importFolder.filename().string();
    const bool isThere = baseline->Root().FindImportIn(name) != nullptr;
    if (!isThere || OpenStandard(DefinitionStore(importFolder))) return true;
    if (MendDefinition(importFolder)) return true;

    SchemaManager::WriteScope scope(*baseline);
    for (ImportData& import : baseline->Root().imports) import.isRefused |= import.folder == name;
    baseline->Root().RemoveUndefinedMessages();
    scope.Commit();
    return true;
} catch (const Exception&) {  // another process updates the standard, which says nothing about the import
    throw;
} catch (const std::exception& failure) {  // the next question tries again
    ReportError(Here(), "Cannot mend " + importFolder.string() + ": " + failure.what());
    return false;
}

BackEnd::Path Zireru4BackEnd::FindDefinitionFolder(const MsgId& id) const {
    Path folder;
    for (const auto& baseline : baselines_) {  // the last one that knows the message counts
        SchemaManager* const accepted = baseline->Accepted();
        if (!accepted || !IsNamed(accepted->Root(), id)) continue;
        const Path found = accepted->FindStandardFolder(id.mtfId);
        if (!found.empty()) folder = found;
    }
    return folder;
}

const Standard* Zireru4BackEnd::OpenStandard(const Path& file) {
    const auto open = std::ranges::find(standards_, file, &MappedStore::File);
    if (open != standards_.end()) return (*open)->FindRoot<Standard>();

    if (auto store = OpenStore<Standard>(file))
        return standards_.emplace_back(std::move(store))->FindRoot<Standard>();
    if (exists(file)) Log_WriteAt(Here(), "Cannot read the store %s", file.c_str());
    return nullptr;
}

bool Zireru4BackEnd::IsNamed(const SchemaData& baseline, const MsgId& id) {
    if (baseline.zoroId == id.zoroId) return true;
    if (baseline.zoroId.View().find("urn:mtf:") != std::string_view::npos) return false;
    const std::optional<SchemaReference> standard = ReadMtfNamespace(id.zoroId + ":" + id.mtfId);
    return standard && baseline.IsOf(*standard);
}

SchemaManager* Zireru4BackEnd::FindBaseline(const std::string& catalogueId) const {
    const auto baseline = std::find_if(baselines_.begin(), baselines_.end(), [&](const auto& candidate) {
        return candidate->Root().zoroId == catalogueId;
    });
    return baseline == baselines_.end() ? nullptr : baseline->get();
}

std::optional<Zireru4BackEnd::TemplatePlace> Zireru4BackEnd::FindTemplate(const TemplateId& id) const {
    for (const auto& store : baselines_) {
        SchemaManager* const baseline = store->Accepted();
        if (!baseline || baseline->Root().zoroId != id.zoroId) continue;
        for (const auto& message : baseline->Root().messages) {
            // The templates of an import that waits may have the same numbers.
            if (!id.mtfId.empty() && message->name != id.mtfId) continue;
            for (const auto& record : message->templates) {
                if (record->number == id.number) {
                    return TemplatePlace{baseline, message.get(), record.get()};
                }
            }
        }
    }
    return std::nullopt;
}

}  // namespace Dunex::Engine
