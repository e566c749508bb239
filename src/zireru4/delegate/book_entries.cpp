#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

int Zireru4Delegate::CreateBookEntry(const MsgId& message, const char* name, const char* description,
                                     int& number) {
    return EmptyDelegate::CreateBookEntry(message, name, description, number);
}

int Zireru4Delegate::SaveBookEntry(const TemplateId& id, const char* name, const char* description) {
    return EmptyDelegate::SaveBookEntry(id, name, description);
}

int Zireru4Delegate::DeleteMtfTemplate(const TemplateId& id) {
    return EmptyDelegate::DeleteMtfTemplate(id);
}

int Zireru4Delegate::UpdateMtfTemplateUsage(const TemplateId& id) {
    return EmptyDelegate::UpdateMtfTemplateUsage(id);
}

int Zireru4Delegate::GetMtfTemplate(const TemplateId& id, MtfTemplate*& found) {
    return EmptyDelegate::GetMtfTemplate(id, found);
}

}  // namespace Dunex::Engine
