#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

int Zireru4Delegate::FormatMsg(const MsgId* message, const MtfNode* tree, int flags, bool wrapLines,
                               char form, RAW_T& out, bool& lineTooLong, bool trimFields) {
    return EmptyDelegate::FormatMsg(message, tree, flags, wrapLines, form, out, lineTooLong, trimFields);
}

int Zireru4Delegate::ReformatMsg(const MsgId* message, RAW_T text, char form, RAW_T& out) {
    return EmptyDelegate::ReformatMsg(message, text, form, out);
}

int Zireru4Delegate::MsgGhost(const MsgId& message, const MtfNode* tree, GHOST_ITEM_T*& ghosts) {
    return EmptyDelegate::MsgGhost(message, tree, ghosts);
}

int Zireru4Delegate::BuildLongVers(const MsgId* message, RAW_T text, RAW_T& out) {
    return EmptyDelegate::BuildLongVers(message, text, out);
}

int Zireru4Delegate::SetErrorString(unsigned code, const char* text) {
    return EmptyDelegate::SetErrorString(code, text);
}

}  // namespace Dunex::Engine
