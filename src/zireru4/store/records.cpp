#include "zireru4/store/records.h"

#include <algorithm>
#include <ctime>
#include <ranges>
#include <string>
#include <unordered_set>

#include "runtime/ascii.h"
#include "runtime/local_day.h"

namespace Zireru4 {

void TemplateData::CopyFrom(const TemplateData& other) {
    type = other.type;
    number = other.number;
    usageCount = other.usageCount;
    lastUsed = other.lastUsed;
    for (Text TemplateData::*text :
         {&TemplateData::name, &TemplateData::description, &TemplateData::book, &TemplateData::fileName}) {
        this->*text = (other.*text).View();
    }
}

MessageData::MessageData(Heap* heap) : name(heap), identifier(heap), xmlName(heap), templates(heap) {}

bool MessageData::IsActive() const {
    const std::time_t now = std::time(nullptr);
    const bool hasBegun = validFrom <= now || OnLocalDayOf(validFrom, 0, 0, 0) <= now;
    const bool hasEnded = validTo != 0 && validTo <= now && OnLocalDayOf(validTo, 23, 59, 59) <= now;
    return state == RecordState::Active && hasBegun && !hasEnded;
}

bool MessageData::RemoveTemplate(const TemplateData& record) {
    const auto entry = std::find_if(templates.begin(), templates.end(),
                                    [&](const auto& candidate) { return candidate.get() == &record; });
    if (entry == templates.end()) return false;
    TemplateData* removed = entry->get();
    templates.erase(entry);
    Destroy(HeapOf(templates), removed);
    return true;
}

void MessageData::PruneTemplates() {
    const auto firstOfUser = std::stable_partition(templates.begin(), templates.end(),
                                                   [](const auto& record) { return !record->IsOwn(); });
    for (auto record = firstOfUser; record != templates.end(); ++record) {
        Destroy(HeapOf(templates), record->get());
    }
    templates.erase(firstOfUser, templates.end());
}

void MessageData::RemoveTemplates() {
    for (const auto& record : templates) Destroy(HeapOf(templates), record.get());
    templates.clear();
}

bool ImportData::Defines(std::string_view message) const {
    return !isRefused && std::ranges::any_of(messages, [&](const Text& name) {
        return Ascii::EqualIgnoringCase(name, message);
    });
}

IdentifyingFields::IdentifyingFields(Heap* heap)
    : messageName(heap), standardName(heap), version(heap), freeText(heap) {}

SchemaData::SchemaData(Heap* heap)
    : zoroId(heap), title(heap), organization(heap), standard(heap), version(heap), description(heap),
      targetNamespace(heap), xmlLang(heap), messages(heap), imports(heap), identifyingFields(heap) {}

MessageData* SchemaData::FindMessage(std::string_view name) const {
    const auto message = std::find_if(messages.begin(), messages.end(), [&](const auto& candidate) {
        return Ascii::EqualIgnoringCase(candidate->name, name);
    });
    return message == messages.end() ? nullptr : message->get();
}

MessageData* SchemaData::FindExactly(std::string_view name) const {
    const auto message =
        std::ranges::find_if(messages, [&](const auto& candidate) { return candidate->name == name; });
    return message == messages.end() ? nullptr : message->get();
}

MessageData& SchemaData::AddMessage() {
    return *messages.emplace_back(Make<MessageData>(HeapOf(messages)));
}

TemplateData& SchemaData::AddTemplate(MessageData& message) {
    TemplateData& record = *message.templates.emplace_back(Make<TemplateData>(HeapOf(messages)));
    record.number = ++templateCounter;
    return record;
}

void SchemaData::RemoveMessage(const MessageData& message) {
    const auto entry = std::find_if(messages.begin(), messages.end(),
                                    [&](const auto& candidate) { return candidate.get() == &message; });
    MessageData* const removed = entry->get();
    messages.erase(entry);
    removed->RemoveTemplates();
    Destroy(HeapOf(messages), removed);
}

void SchemaData::Clear() {
    imports.clear();
    while (!messages.empty()) RemoveMessage(*messages.back());
    identifyingFields.clear();
}

const ImportData* SchemaData::FindImport(std::string_view message) const {
    for (const ImportData& import : imports | std::views::reverse) {
        if (import.Defines(message)) return &import;
    }
    return nullptr;
}

const ImportData* SchemaData::FindImportIn(std::string_view folder) const {
    const auto import =
        std::ranges::find(imports, folder, [](const auto& entry) { return entry.folder.View(); });
    return import == imports.end() ? nullptr : &*import;
}

void SchemaData::RemoveUndefinedMessages() {
    std::unordered_set<std::string> defined;
    for (const ImportData& import : imports) {
        if (import.isRefused) continue;
        for (const Text& message : import.messages) defined.insert(Ascii::ToUpper(message));
    }
    std::vector<const MessageData*> undefined;
    for (const auto& message : messages) {
        if (!defined.contains(Ascii::ToUpper(message->name))) undefined.push_back(message.get());
    }
    for (const MessageData* message : undefined) RemoveMessage(*message);
}

const IdentifyingFields* SchemaData::FindIdentifyingFields(std::string_view setIdentifier) const {
    const auto fields = identifyingFields.find(setIdentifier);
    return fields == identifyingFields.end() ? nullptr : &fields->second;
}

}  // namespace Zireru4
