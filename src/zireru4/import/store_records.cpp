#include "zireru4/import/store_records.h"

#include <algorithm>
#include <string_view>

#include "runtime/ascii.h"
#include "zireru4/import/identity.h"

namespace Zireru4 {

using Definition::FieldFormat;
using Definition::MessageFormat;
using Definition::SetFormatPosition;
using Definition::Standard;
using Dunex::Engine::SchemaReference;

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

MessageData& CreateMessageRecord(SchemaData& baseline, const MessageFormat& format) {
    MessageData& message = baseline.AddMessage();
    message.validFrom = 1;
    message.name = format.name;
    message.identifier = format.identifier;
    message.xmlName = format.xmlName;

    TemplateData& record = baseline.AddTemplate(message);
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

void AddMessageRecords(SchemaData& baseline, const Standard& standard, const SchemaReference& identity) {
    DescribeBaseline(baseline, standard, identity);
    for (const auto& format : standard.messageFormats) {
        MessageData* const known = baseline.FindMessage(format->name);
        (known ? *known : CreateMessageRecord(baseline, *format)).state = RecordState::Active;
    }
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
