#include <dunex/functions.h>

#include "api/calls/check.h"
#include "api/dispatch/delegator.h"

namespace Dunex::Engine {

MessageDefinitionHandle GetMsgDef(const MsgId& message) {
    MessageDefinitionHandle result;
    const int status = Delegator::Instance().GetMsgDef(message, result.slot());
    Check(status < 0 || !result, 40006, "GetMsgDef", status);
    return result;
}

boost::tuple<MessageDefinitionHandle, SetDefinitionListHandle> GetDeepMsgDef(const MsgId& message) {
    MessageDefinitionHandle definition;
    SetDefinitionListHandle sets;
    const int status = Delegator::Instance().GetDeepMsgDef(message, definition.slot(), sets.slot());
    Check(status < 0 || !definition || !sets, 40005, "GetDeepMsgDef", status);
    return {definition, sets};
}

SetDefinitionHandle GetSetDef(const SetId& set) {
    SetDefinitionHandle result;
    const int status = Delegator::Instance().GetSetDef(set, result.slot());
    Check(status < 0 || !result, 40004, "GetSetDef", status);
    return result;
}

ClassDefinitionHandle GetClsDef(const ClassId& messageClass, const ZoroId& catalogue) {
    ClassDefinitionHandle result;
    const int status = Delegator::Instance().GetClsDef(messageClass.name, catalogue.id, result.slot());
    Check(status < 0 || !result, 40000, "GetClsDef", status);
    return result;
}

CompositeFieldHandle GetCmpFldDef(const FieldId& field) {
    CompositeFieldHandle result;
    const int status = Delegator::Instance().GetCmpFldDef(field, result.slot());
    Check(status < 0 || !result, 40003, "GetCmpFldDef", status);
    return result;
}

boost::tuple<TextListHandle, TextListHandle, TextListHandle> GetLegalFieldValues(const FieldId& field) {
    TextListHandle codes, items, explanations;
    const int status =
        Delegator::Instance().GetLegalFieldValues(field, codes.slot(), items.slot(), explanations.slot());
    Check(status < 0, 40010, "GetLegalFieldValues", status);
    return {codes, items, explanations};
}

boost::tuple<TextListHandle, TextListHandle, TextListHandle> GetRangeSpec(const FieldId& field) {
    TextListHandle codes, items, explanations;
    const int status =
        Delegator::Instance().GetRangeSpec(field, codes.slot(), items.slot(), explanations.slot());
    Check(status < 0, 40011, "GetRangeSpec", status);
    return {codes, items, explanations};
}

void GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned int characterMask,
                   bool withMarkers, std::string* legal) {
    std::string text, spare;
    std::string& result = PlaceOr(legal, spare);
    result.clear();
    const int status =
        Delegator::Instance().GetLegalChars(characters, field, characterMask, withMarkers, text);
    Check(status < 0, 40046, "GetLegalChars", status);
    result = std::move(text);
}

std::string LegalChars(const ClsDef* characters, const FieldId* field, unsigned int characterMask,
                       int unused) {
    Delegate::OptionalText text;
    const int status = Delegator::Instance().LegalChars(characters, field, characterMask, text, unused);
    Check(status < 0 || !text, 40022, "LegalChars", status);
    return *text;
}

}  // namespace Dunex::Engine
