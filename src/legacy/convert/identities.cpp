#include "legacy/convert/identities.h"

#include "runtime/text_codec.h"

namespace Dunex::Engine {

std::optional<MSG_ID_T> CreateMsgIdRecord(const MsgId* message) {
    if (!message) return std::nullopt;
    MSG_ID_T record{};
    CopyText(record.zoro_id, message->zoroId);
    CopyText(record.class_name, message->className);
    CopyText(record.mtf_id, message->mtfId);
    return record;
}

std::optional<SET_ID_T> CreateSetIdRecord(const SetId* set) {
    if (!set) return std::nullopt;
    SET_ID_T record{};
    CopyText(record.zoro_id, set->zoroId);
    CopyText(record.class_name, set->className);
    CopyText(record.set_id, set->setId);
    return record;
}

std::optional<FLD_ID_T> CreateFldIdRecord(const FieldId* field) {
    if (!field) return std::nullopt;
    FLD_ID_T record{};
    CopyText(record.zoro_id, field->zoroId);
    CopyText(record.class_name, field->className);
    CopyText(record.field_key, field->fieldKey);
    return record;
}

std::optional<MTF_TEMPLATE_ID_T> CreateMtfTemplateId(const TemplateId& id) {
    if (id.zoroId.empty()) return std::nullopt;
    MTF_TEMPLATE_ID_T record{};
    CopyText(record.zoro_id, id.zoroId);
    record.number = id.number;
    return record;
}

std::optional<std::string> CreateClassNameText(const std::string& className) {
    if (className.empty()) return std::nullopt;
    return std::string(CutUtf8(className, sizeof(MSG_ID_T::class_name) - 1));
}

std::unique_ptr<MsgId> MakeMsgId(const MSG_ID_T* record) {
    if (!record) return nullptr;
    return std::make_unique<MsgId>(MsgId{record->zoro_id, record->class_name, record->mtf_id});
}

}  // namespace Dunex::Engine
