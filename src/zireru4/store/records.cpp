#include "zireru4/store/records.h"

#include <algorithm>
#include <ctime>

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

MessageData::MessageData(Heap* heap)
    : name(heap), identifier(heap), xmlName(heap), standardFolder(heap), templates(heap) {}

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
                                                   [](const auto& record) { return record->type != 'I'; });
    for (auto record = firstOfUser; record != templates.end(); ++record) {
        Destroy(HeapOf(templates), record->get());
    }
    templates.erase(firstOfUser, templates.end());
}

void MessageData::RemoveTemplates() {
    for (const auto& record : templates) Destroy(HeapOf(templates), record.get());
    templates.clear();
}

IdentifyingFields::IdentifyingFields(Heap* heap)
    : messageName(heap), standardName(heap), version(heap), freeText(heap) {}

SchemaData::SchemaData(Heap* heap)
    : zoroId(heap), title(heap), organization(heap), standard(heap), version(heap), description(heap),
      targetNamespace(heap), xmlLang(heap), messages(heap), identifyingFields(heap) {}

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

void SchemaData::RemoveMessage(const MessageData& message) {
    const auto entry = std::find_if(messages.begin(), messages.end(),
                                    [&](const auto& candidate) { return candidate.get() == &message; });
    MessageData* const removed = entry->get();
    messages.erase(entry);
    removed->RemoveTemplates();
    Destroy(HeapOf(messages), removed);
}

const IdentifyingFields* SchemaData::FindIdentifyingFields(std::string_view setIdentifier) const {
    const auto fields = identifyingFields.find(setIdentifier);
    return fields == identifyingFields.end() ? nullptr : &fields->second;
}

}  // namespace Zireru4
