#include "zireru4/import/store_records.h"

#include <algorithm>
#include <ranges>
#include <string_view>

#include <boost/filesystem/operations.hpp>

#include "runtime/ascii.h"
#include "zireru4/import/identity.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/standard_manager.h"

namespace Zireru4 {

using Definition::FieldFormat;
using Definition::MessageFormat;
using Definition::SetFormatPosition;
using Definition::Standard;
using Dunex::Engine::SchemaReference;
namespace fs = boost::filesystem;

namespace {

void DescribeBaseline(SchemaData& baseline, const Standard& standard, const SchemaReference& identity) {
    baseline.kind = RecordState::Active;
    baseline.zoroId = identity.baseNamespace;
    baseline.title = standard.title;
    baseline.organization = standard.organization;
    baseline.standard = standard.name;
    baseline.version = standard.version;
    baseline.description = "";
    baseline.targetNamespace = identity.targetNamespace;
    baseline.xmlLang = standard.xmlLang;
}

MessageData& CreateMessageRecord(SchemaManager& store, const MessageFormat& format) {
    MessageData& message = store.CreateMessageData();
    message.validFrom = 1;
    message.name = format.name;
    message.identifier = format.identifier;
    message.xmlName = format.xmlName;

    TemplateData& record = store.CreateTemplateData(message);
    record.name = format.name;
    record.description = format.identifier;
    record.book = "shared";
    return message;
}

void StoreIdentificationLists(SchemaData& baseline, const Standard& standard) {
    Heap* heap = HeapOf(baseline.messages);
    for (const auto& [setIdentifier, lists] : BuildIdentificationLists(standard)) {
        IdentifyingFields& fields =
            baseline.identifyingFields.try_emplace(Text(heap, setIdentifier), heap).first->second;
        fields.messageName.assign(lists.messageName.begin(), lists.messageName.end());
        fields.standardName.assign(lists.standardName.begin(), lists.standardName.end());
        fields.version.assign(lists.version.begin(), lists.version.end());
        fields.freeText.assign(lists.freeText.begin(), lists.freeText.end());
    }
}

/// The fields that hold a text: by a rule of the message, or because it is in their list of values.
std::vector<std::int32_t> FieldsWith(std::string_view text, const SetFormatPosition& position) {
    const std::string upperCase = Ascii::ToUpper(text);
    std::vector<std::int32_t> fields;
    for (const auto& [field, value] : position.assignedValues) {
        if (Ascii::EqualIgnoringCase(value, text)) {
            fields.push_back(static_cast<std::int32_t>(field));
            continue;
        }
        for (const auto& place : position.setFormat->fieldPositions) {
            for (const auto& assigned : place->assignedFieldFormats) {
                const FieldFormat& format = *assigned->fieldFormat;
                if (format.ContainsIndividualValue(text) || format.ContainsIndividualValue(upperCase)) {
                    fields.push_back(place->positionNumber);
                }
            }
        }
    }
    return fields;
}

std::vector<std::int32_t> FreeTextFields(const SetFormatPosition& position) {
    std::vector<std::int32_t> fields;
    for (const auto& place : position.setFormat->fieldPositions) {
        const auto& formats = place->assignedFieldFormats;
        if (!formats.empty() && formats.front()->fieldFormat->IsFreeText()) {
            fields.push_back(place->positionNumber);
        }
    }
    return fields;
}

/// The last folder, but for one, with a standard that defines the message; empty when there is none.
fs::path FindOtherDefinition(const fs::path& exceptFolder, std::string_view message) {
    for (const fs::path& folder : FoldersInImportOrder(exceptFolder.parent_path()) | std::views::reverse) {
        if (folder == exceptFolder) continue;
        for (const char* const stage : {"standard.unc2", "standard.bin2"}) {
            if (!fs::exists(folder / stage)) continue;
            const auto other = StandardManager::Open(folder / stage);
            if (other && other->Root().FindMessageFormat(message, Definition::Report::No)) return folder;
            break;
        }
    }
    return {};
}

/// A new edition may not have all messages of the old one. Those that no other import has brought have no
/// definition any more.
void ForgetMissingMessages(SchemaManager& store, const Standard& standard, const fs::path& standardFolder) {
    SchemaData& baseline = store.Root();
    std::vector<MessageData*> missing;
    for (const auto& message : baseline.messages) {
        if (store.StandardFolder(*message) != standardFolder) continue;
        if (!standard.FindMessageFormat(message->name, Definition::Report::No))
            missing.push_back(message.get());
    }
    for (MessageData* message : missing) {
        const fs::path folder = FindOtherDefinition(standardFolder, message->name);
        if (folder.empty()) {
            baseline.RemoveMessage(*message);
        } else {
            message->standardFolder = folder.string();
        }
    }
}

}  // namespace

void ApplyStandardIdentity(Standard& standard, const SchemaReference& identity) {
    standard.name = identity.standard;
    standard.title = MakeStandardTitle(identity);
    standard.organization = identity.organization;
    standard.messageType = identity.messageType;
    standard.version = identity.version;
    standard.targetNamespace = identity.targetNamespace;
    standard.messageName = identity.messageName;
}

void AddMessageRecords(SchemaManager& store, const Standard& standard, const SchemaReference& identity,
                       const boost::filesystem::path& standardFolder) {
    SchemaData& baseline = store.Root();
    DescribeBaseline(baseline, standard, identity);
    for (const auto& format : standard.messageFormats) {
        MessageData* known = baseline.FindMessage(format->name);
        MessageData& message = known ? *known : CreateMessageRecord(store, *format);
        message.state = RecordState::Active;
        message.standardFolder = standardFolder.string();
        message.standardCommitted = false;
    }
    ForgetMissingMessages(store, standard, standardFolder);
    StoreIdentificationLists(baseline, standard);
}

MessageData* FindNamedMessage(const SchemaData& baseline, std::string messageName) {
    if (MessageData* message = baseline.FindMessage(messageName)) return message;
    std::replace(messageName.begin(), messageName.end(), '_', ' ');
    return baseline.FindMessage(messageName);
}

std::map<std::string, IdentificationLists> BuildIdentificationLists(const Standard& standard) {
    std::map<std::string, IdentificationLists> lists;
    if (standard.messageFormats.empty()) return lists;

    const MessageFormat& first = *standard.messageFormats.front();
    for (const auto& [number, component] : first.components) {
        const SetFormatPosition* position = component->AsSetPosition();
        if (!position || position->setFormat->identifier.empty()) continue;
        IdentificationLists& set = lists[std::string(position->setFormat->identifier)];
        set = {FieldsWith(first.name, *position), FieldsWith(standard.name, *position),
               FieldsWith(standard.version, *position), FreeTextFields(*position)};
        if (!set.messageName.empty()) break;
    }

    std::erase_if(lists, [&](const auto& entry) {
        return !std::all_of(standard.messageFormats.begin(), standard.messageFormats.end(),
                            [&](const auto& format) { return format->FindSetFormatById(entry.first); });
    });
    return lists;
}

}  // namespace Zireru4
