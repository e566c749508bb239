#include "zireru4/import/store_records.h"

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <utility>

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
    baseline.state = RecordState::Active;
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

/// The fields that hold a text: by a rule of the message, or because it is in their list of values.
void FindFieldsWith(std::string_view text, const SetFormatPosition& position, List<std::int32_t>& fields) {
    const std::string upperCase = Ascii::ToUpper(text);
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
}

void FindFreeTextFields(const SetFormatPosition& position, List<std::int32_t>& fields) {
    for (const auto& place : position.setFormat->fieldPositions) {
        if (place->IsFreeText()) fields.push_back(place->positionNumber);
    }
}

/// Notes which fields tell the name of a message, its standard and its version. Of the sets of the first
/// message up to the one that tells its name, those count that every other message has, too.
void AddIdentifyingFields(SchemaData& baseline, const Standard& standard) {
    if (standard.messageFormats.empty()) return;
    Heap* const heap = HeapOf(baseline.messages);
    const MessageFormat& first = *standard.messageFormats.front();
    for (const auto& [number, component] : first.components) {
        const SetFormatPosition* const position = component->AsSetPosition();
        const std::string_view set = position ? position->setFormat->identifier.View() : "";
        if (set.empty()) continue;
        IdentifyingFields fields(heap);
        FindFieldsWith(first.name, *position, fields.messageName);
        FindFieldsWith(standard.name, *position, fields.standardName);
        FindFieldsWith(standard.version, *position, fields.version);
        FindFreeTextFields(*position, fields.freeText);
        const bool isLast = !fields.messageName.empty();
        const bool isInAll = std::ranges::all_of(
            standard.messageFormats, [&](const auto& format) { return format->FindSetFormatById(set); });
        if (isInAll) baseline.identifyingFields.insert_or_assign(Text(heap, set), std::move(fields));
        if (isLast) return;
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

void AddMessageRecords(SchemaData& baseline, const Standard& standard, const SchemaReference& identity) {
    DescribeBaseline(baseline, standard, identity);
    for (const auto& format : standard.messageFormats) {
        MessageData* const known = baseline.FindMessage(format->name);
        (known ? *known : CreateMessageRecord(baseline, *format)).state = RecordState::Active;
    }
    AddIdentifyingFields(baseline, standard);
}

}  // namespace Zireru4
