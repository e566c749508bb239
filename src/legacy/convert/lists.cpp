#include "legacy/convert/lists.h"

#include <boost/make_shared.hpp>

#include "legacy/convert/identities.h"
#include "runtime/text_codec.h"

namespace Dunex::Engine {

// ---- Messages

std::unique_ptr<MessageIdList> MakeMessageIdList(const MSG_ID_LIST_T* records) {
    std::unique_ptr<MessageIdList> first;
    for (auto* end = &first; records; records = records->next, end = &(*end)->next) {
        *end = std::make_unique<MessageIdList>();
        (*end)->id = *MakeMsgId(&records->id);
    }
    return first;
}

Owned<MSG_ID_LIST_T> CreateMsgIdList(const MessageIdList* messages) {
    ListBuilder<MSG_ID_LIST_T> records;
    for (; messages; messages = messages->next.get()) records.Append().id = *CreateMsgIdRecord(&messages->id);
    return Owned<MSG_ID_LIST_T>(records.Take());
}

// ---- Templates

std::unique_ptr<MtfTemplateList> MakeMtfTemplateList(const MTF_TEMPLATE_LIST_T* records) {
    std::unique_ptr<MtfTemplateList> first;
    for (auto* end = &first; records; records = records->next, end = &(*end)->next) {
        *end = std::make_unique<MtfTemplateList>();
        MtfTemplateList& entry = **end;
        entry.name = TextOf(records->name);
        entry.description = TextOf(records->description);
        entry.enabled = records->enabled;
        entry.state = records->state;
        entry.catalogueName = TextOf(records->catalogue_name);
        entry.custom = records->custom != 0;
        entry.type = records->type;
        entry.lastUsed = records->last_used;
        entry.useCount = records->use_count;
        entry.id = {{records->zoro_id, records->class_name, records->mtf_id}, records->number};
    }
    return first;
}

// ---- Catalogues

namespace {

boost::shared_ptr<MtfMfmMessageTree> MakeMessage(const MTF_MFM_MESSAGE_TREE_T& record) {
    auto message = boost::make_shared<MtfMfmMessageTree>();
    message->className = record.class_name;
    message->mtfId = record.mtf_id;
    message->state = record.state;
    message->enabled = record.enabled;
    message->validFrom = record.valid_from;
    message->validTo = record.valid_to;
    message->classification = record.classification;
    return message;
}

void FillRecord(MTF_MFM_MESSAGE_TREE_T& record, const MtfMfmMessageTree& message) {
    CopyText(record.class_name, message.className);
    CopyText(record.mtf_id, message.mtfId);
    record.state = static_cast<char>(message.state);
    record.enabled = message.enabled;
    record.valid_from = message.validFrom;
    record.valid_to = message.validTo;
    record.classification = message.classification;
}

}  // namespace

void MakeMtfMfmLmcLists(const MTF_MFM_ZORO_LIST_T* records, CatalogueList& catalogues) {
    for (; records; records = records->next) {
        auto catalogue = boost::make_shared<MtfMfmLmcList>();
        catalogue->zoroId = records->zoro_id;
        catalogue->name = TextOf(records->name);
        catalogue->version = TextOf(records->version);
        catalogue->description = TextOf(records->description);
        catalogue->state = static_cast<char>(records->state);  // the other bytes hold no state
        for (const auto* message = records->messages; message; message = message->next) {
            catalogue->messages.push_back(MakeMessage(*message));
        }
        catalogues.push_back(std::move(catalogue));
    }
}

Owned<MTF_MFM_ZORO_LIST_T> CreateMtfMfmZoroList(const CatalogueList& catalogues) {
    ListBuilder<MTF_MFM_ZORO_LIST_T> records;
    for (const auto& catalogue : catalogues) {
        MTF_MFM_ZORO_LIST_T& record = records.Append();
        CopyText(record.zoro_id, catalogue->zoroId);
        record.name = NewTextOrNull(catalogue->name);
        record.version = NewTextOrNull(catalogue->version);
        record.description = NewTextOrNull(catalogue->description);
        record.state = catalogue->state;

        ListBuilder<MTF_MFM_MESSAGE_TREE_T> messages;
        for (const auto& message : catalogue->messages) FillRecord(messages.Append(), *message);
        record.messages = messages.Take();
    }
    return Owned<MTF_MFM_ZORO_LIST_T>(records.Take());
}

}  // namespace Dunex::Engine
