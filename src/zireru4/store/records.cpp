#include "zireru4/store/records.h"

#include <algorithm>
#include <ctime>
#include <ranges>

#include <boost/filesystem/path.hpp>

#include "runtime/ascii.h"
#include "runtime/local_day.h"

namespace Zireru4 {

namespace {

/// Ends the records of the list for which that is true.
template <class Record> void RemoveFrom(List<Ref<Record>>& records, const auto& isMeant) {
    const auto removed = std::remove_if(records.begin(), records.end(), [&](const Ref<Record>& record) {
        const bool isRemoved = isMeant(*record);
        if (isRemoved) Destroy(HeapOf(records), record.get());
        return isRemoved;
    });
    records.erase(removed, records.end());
}

/// What another store has about the same template of a message; null when it has nothing. A message has one
/// default. A user's own are known by their files, whose folder may have had another name.
const TemplateData* FindSame(const List<Ref<TemplateData>>& records, const TemplateData& wanted) {
    const auto fileOf = [](const TemplateData& record) {
        return boost::filesystem::path(std::string(record.fileName)).filename();
    };
    const auto same = std::ranges::find_if(records, [&](const auto& record) {
        return record->type == wanted.type && (!wanted.IsOwn() || fileOf(*record) == fileOf(wanted));
    });
    return same == records.end() ? nullptr : same->get();
}

}  // namespace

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

MessageData::~MessageData() {
    RemoveTemplates([](const TemplateData&) { return true; });
}

bool MessageData::IsActive() const {
    const std::time_t now = std::time(nullptr);
    // An import writes 1, and hosts may save the first moment of that day: east of Greenwich it is negative.
    constexpr std::uint32_t kDay = 24 * 60 * 60;
    const bool isFirstDay = validFrom >= 0 - kDay;
    const bool hasBegun = isFirstDay || validFrom <= now || OnLocalDayOf(validFrom, 0, 0, 0) <= now;
    const bool hasEnded = validTo != 0 && validTo <= now && OnLocalDayOf(validTo, 23, 59, 59) <= now;
    return state == RecordState::Active && hasBegun && !hasEnded;
}

void MessageData::RemoveTemplates(const std::function<bool(const TemplateData&)>& isMeant) {
    RemoveFrom(templates, isMeant);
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

const ImportData* SchemaData::FindImportOf(std::string_view schemaSet) const {
    const auto import =
        std::ranges::find(imports, schemaSet, [](const auto& entry) { return entry.schemaSet.View(); });
    return import == imports.end() ? nullptr : &*import;
}

void SchemaData::RemoveUndefinedMessages() {
    RemoveFrom(messages, [&](const MessageData& message) { return !FindImport(message.name); });
}

MessageMarks SchemaData::MarksAfter(const SchemaData& accepted, const MessageData& message) const {
    const MessageData* const known = accepted.FindExactly(message.name);
    if (!known) return message;
    MessageMarks marks = *known;
    const ImportData* const import = FindImport(message.name);
    const bool hasCome = import && !accepted.FindImportIn(import->folder);
    if (hasCome) marks.state = message.state;
    return marks;
}

void SchemaData::TakeMarksFrom(const SchemaData& before) {
    if (before.zoroId.empty()) return;  // no import has filled it
    state = before.state;
    description = before.description.View();
    templateCounter = before.templateCounter;
    for (const auto& message : messages) {
        const MessageData* const known = before.FindExactly(message->name);
        if (known) message->Marks() = *known;
        for (const auto& record : message->templates) {
            const TemplateData* const same = known ? FindSame(known->templates, *record) : nullptr;
            record->number = same ? same->number : ++templateCounter;
            if (!same) continue;
            record->usageCount = same->usageCount;
            record->lastUsed = same->lastUsed;
        }
    }
}

const IdentifyingFields* SchemaData::FindIdentifyingFields(std::string_view setIdentifier) const {
    const auto fields = identifyingFields.find(setIdentifier);
    return fields == identifyingFields.end() ? nullptr : &fields->second;
}

}  // namespace Zireru4
