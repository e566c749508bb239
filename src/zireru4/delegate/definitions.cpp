#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

int Zireru4Delegate::GetClsDef(const std::string& className, const std::string& catalogueId,
                               CLASS_DEFINITION_T*& definition) {
    return EmptyDelegate::GetClsDef(className, catalogueId, definition);
}

int Zireru4Delegate::GetSetDef(const SetId& set, SET_DEFINITION_T*& definition) {
    return EmptyDelegate::GetSetDef(set, definition);
}

int Zireru4Delegate::GetCmpFldDef(const FieldId& field, CMP_FLD_LIST_T*& elements) {
    return EmptyDelegate::GetCmpFldDef(field, elements);
}

int Zireru4Delegate::GetMsgDef(const MsgId& message, MESSAGE_DEFINITION_T*& definition) {
    return EmptyDelegate::GetMsgDef(message, definition);
}

int Zireru4Delegate::GetDeepMsgDef(const MsgId& message, MESSAGE_DEFINITION_T*& definition,
                                   SET_DEFINITION_LIST_T*& sets) {
    return EmptyDelegate::GetDeepMsgDef(message, definition, sets);
}

}  // namespace Dunex::Engine
