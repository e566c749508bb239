#include "zireru4/import/store_records.h"

#include "zireru4/import/identifying_fields.h"
#include "zireru4/import/identity.h"

namespace Zireru4 {

using Definition::MessageFormat;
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
