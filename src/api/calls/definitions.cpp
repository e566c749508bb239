/*
 * Answers questions about the definitions of messages, sets, classes and fields. The id passed in
 * selects the back-end, and its results go out in handles that the host owns. A single definition
 * must be found or the call throws, while the lists of legal values may be missing as long as the
 * status is not negative.
 */
#include <dunex/functions.h>

#include "api/calls/check.h"
#include "api/dispatch/dispatcher.h"

namespace Dunex::Engine {

namespace {

boost::tuple<TextListHandle, TextListHandle, TextListHandle> ThreeLists(LegalValues values) {
    // Each list is released into its handle, so a null list gives an empty handle.
    return {MakeHandle<TextListHandle>(std::move(values.codes)),
            MakeHandle<TextListHandle>(std::move(values.items)),
            MakeHandle<TextListHandle>(std::move(values.explanations))};
}

}  // namespace

MessageDefinitionHandle GetMsgDef(const MsgId& message) {
    // Require throws also when the status is 0 or more but no definition came with it.
    return Require<MessageDefinitionHandle>(Dispatcher::Call()->BackEndOf(message).GetMsgDef(message), 40006);
}

boost::tuple<MessageDefinitionHandle, SetDefinitionListHandle> GetDeepMsgDef(const MsgId& message) {
    auto [status, definition] = Dispatcher::Call()->BackEndOf(message).GetDeepMsgDef(message);
    // Both parts are needed. A message without its sets fails like a negative status, and the
    // exception may then carry a status of 0.
    Check(status < 0 || !definition.message || !definition.sets, 40005, status);
    return {MakeHandle<MessageDefinitionHandle>(std::move(definition.message)),
            MakeHandle<SetDefinitionListHandle>(std::move(definition.sets))};
}

SetDefinitionHandle GetSetDef(const SetId& set) {
    return Require<SetDefinitionHandle>(Dispatcher::Call()->BackEndOf(set).GetSetDef(set), 40004);
}

ClassDefinitionHandle GetClsDef(const ClassId& messageClass, const ZoroId& catalogue) {
    return Require<ClassDefinitionHandle>(
        Dispatcher::Call()->BackEndOf(catalogue.id).GetClsDef(messageClass.name, catalogue.id), 40000);
}

CompositeFieldHandle GetCmpFldDef(const FieldId& field) {
    return Require<CompositeFieldHandle>(Dispatcher::Call()->BackEndOf(field).GetCmpFldDef(field), 40003);
}

boost::tuple<TextListHandle, TextListHandle, TextListHandle> GetLegalFieldValues(const FieldId& field) {
    auto [status, values] = Dispatcher::Call()->BackEndOf(field).GetLegalFieldValues(field);
    Check(status < 0, 40010, status);
    return ThreeLists(std::move(values));
}

boost::tuple<TextListHandle, TextListHandle, TextListHandle> GetRangeSpec(const FieldId& field) {
    auto [status, values] = Dispatcher::Call()->BackEndOf(field).GetRangeSpec(field);
    Check(status < 0, 40011, status);
    return ThreeLists(std::move(values));
}

void GetLegalChars(const ClsDef* characters, const FieldId* field, unsigned int characterMask,
                   bool withMarkers, std::string* legal) {
    // Stands in for the result when the host passes null, so the call still reports failures.
    std::string spare;
    std::string& result = PlaceOr(legal, spare);
    // Cleared before the back-end is asked, so that the host finds an empty string and no old text
    // when the check throws.
    result.clear();
    auto [status, text] =
        Dispatcher::Call()->BackEndOf(field).GetLegalChars(characters, field, characterMask, withMarkers);
    Check(status < 0, 40046, status);
    result = std::move(text);
}

std::string LegalChars(const ClsDef* characters, const FieldId* field, unsigned int characterMask,
                       int /*unused*/) {
    const auto [status, text] =
        Dispatcher::Call()->BackEndOf(field).LegalChars(characters, field, characterMask);
    // A missing text fails too, which is what makes the dereference below valid.
    Check(status < 0 || !text, 40022, status);
    return *text;
}

}  // namespace Dunex::Engine
