#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

int Zireru4Delegate::GetLegalFieldValues(const FieldId& field, int templateNumber, TEXT_LIST_T*& codes,
                                         TEXT_LIST_T*& items, TEXT_LIST_T*& explanations) {
    return EmptyDelegate::GetLegalFieldValues(field, templateNumber, codes, items, explanations);
}

int Zireru4Delegate::GetRangeSpec(const FieldId& field, int templateNumber, TEXT_LIST_T*& a, TEXT_LIST_T*& b,
                                  TEXT_LIST_T*& c) {
    return EmptyDelegate::GetRangeSpec(field, templateNumber, a, b, c);
}

int Zireru4Delegate::LegalChars(const ClsDef* characters, const FieldId* field, unsigned mask,
                                OptionalText& text, int& unused) {
    return EmptyDelegate::LegalChars(characters, field, mask, text, unused);
}

int Zireru4Delegate::GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned mask,
                                   bool markers, std::string& text) {
    return EmptyDelegate::GetLegalChars(characters, field, mask, markers, text);
}

}  // namespace Dunex::Engine
