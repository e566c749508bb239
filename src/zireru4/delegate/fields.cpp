#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

int Zireru4Delegate::ValidateField(const MsgId* message, const MtfNode* node, MSG_ERRORCODE_LIST_T*& errors,
                                   bool checkEmpty) {
    return EmptyDelegate::ValidateField(message, node, errors, checkEmpty);
}

int Zireru4Delegate::ValidateElmField(const MsgId* message, const FieldId* field, int setNumber,
                                      int component, const char* value, char occurrence,
                                      MSG_ERRORCODE_LIST_T*& errors) {
    return EmptyDelegate::ValidateElmField(message, field, setNumber, component, value, occurrence, errors);
}

int Zireru4Delegate::SplitField(const FieldId* field, const char* value, MTFSS_SPLITFIELD_A_T*& parts) {
    return EmptyDelegate::SplitField(field, value, parts);
}

}  // namespace Dunex::Engine
