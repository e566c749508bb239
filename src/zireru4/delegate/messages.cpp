#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

int Zireru4Delegate::IdentifyMsg(RAW_T text, MessageIdList*& candidates) {
    return EmptyDelegate::IdentifyMsg(text, candidates);
}

int Zireru4Delegate::IdentifyAndValidateMsg(RAW_T text, int flags, MsgId*& message,
                                            MSG_ERRORCODE_LIST_T*& errors, TreeHandle& tree,
                                            bool identifyOnly) {
    return EmptyDelegate::IdentifyAndValidateMsg(text, flags, message, errors, tree, identifyOnly);
}

int Zireru4Delegate::ParseMsg(const MsgId* message, int flags, int first, int last, RAW_T text, char& form,
                              TreeHandle& tree, SET_LINE_LIST_T*& lines, MSG_ERRORCODE_LIST_T*& errors,
                              bool keepUnrecognised, const MsgId* unused) {
    return EmptyDelegate::ParseMsg(message, flags, first, last, text, form, tree, lines, errors,
                                   keepUnrecognised, unused);
}

int Zireru4Delegate::ValidateMsg(const MsgId* message, int flags, int segmentStart, int first, int last,
                                 const MtfNode* tree, MSG_ERRORCODE_LIST_T*& errors, bool longNames,
                                 bool upperCaseNames) {
    return EmptyDelegate::ValidateMsg(message, flags, segmentStart, first, last, tree, errors, longNames,
                                      upperCaseNames);
}

int Zireru4Delegate::ValidateBuffer(const MsgId* message, int flags, int first, int last, RAW_T text,
                                    MSG_ERRORCODE_LIST_T*& errors, bool keepUnrecognised, bool longNames,
                                    RAW_T& unused) {
    return EmptyDelegate::ValidateBuffer(message, flags, first, last, text, errors, keepUnrecognised,
                                         longNames, unused);
}

int Zireru4Delegate::ExtractBuffer(std::string_view text, const MsgId* message, OptionalText& before,
                                   OptionalText& content, OptionalText& after, bool binary) {
    return EmptyDelegate::ExtractBuffer(text, message, before, content, after, binary);
}

}  // namespace Dunex::Engine
