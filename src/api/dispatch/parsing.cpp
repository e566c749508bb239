#include "api/dispatch/delegator.h"
#include "api/dispatch/host_text.h"
#include "api/plain/class_type.h"

// Reading a text whose message is known, with a second attempt where the first one may have failed for a
// reason that can be helped.

namespace Dunex::Engine {

namespace {

bool IsClass(const ClassDefinitionHandle& messageClass, ClassType type) {
    return messageClass && messageClass->class_type == type;
}

}  // namespace

MessageAnswer Delegator::ParseMsg(const MsgId* message, int options, int firstSet, int lastSet,
                                  RAW_T hostText, bool keepUnrecognised, const MsgId* unused) {
    const auto parse = [&](std::string& text) {
        MessageAnswer answer;
        SharedResource<SET_LINE_LIST_T*, &F_SET_LINE_LIST_T> lines;
        answer.status = BackEndOf(message).ParseMsg(message, options, firstSet, lastSet, AsRaw(text),
                                                    answer.form, answer.tree, lines.slot(),
                                                    answer.errors.slot(), keepUnrecognised, unused);
        return answer;
    };

    std::string text = TextOf(hostText);
    if (!message || IsXmlText(text)) return parse(text);
    const ClassDefinitionHandle messageClass = ClassOf(message);
    const bool othGold = IsClass(messageClass, kOthGold);
    if (IsClass(messageClass, kVmf) || (othGold && keepUnrecognised)) return parse(text);

    std::string repaired = RepairText(*message, messageClass, text);
    MessageAnswer answer = parse(repaired);
    if (repaired == text) return answer;
    if (answer.tree && !(othGold && HasError(answer, kTooManyFields))) return answer;
    return parse(text);
}

MessageAnswer Delegator::ValidateBuffer(const MsgId* message, int options, int firstSet, int lastSet,
                                        RAW_T hostText, bool longNames, RAW_T& unused) {
    std::string text = TextOf(hostText);
    Delegate& backEnd = BackEndOf(message, text);
    const auto validate = [&](bool keepUnrecognised) {
        MessageAnswer answer;
        answer.status = backEnd.ValidateBuffer(message, options, firstSet, lastSet, AsRaw(text),
                                               answer.errors.slot(), keepUnrecognised, longNames, unused);
        return answer;
    };

    MessageAnswer answer = validate(false);
    if (HasError(answer, kUnknownSet) && !IsClass(ClassOf(message), kVmf)) answer = validate(true);
    return answer;
}

ClassDefinitionHandle Delegator::ClassOf(const MsgId* message) {
    ClassDefinitionHandle definition;
    if (message) GetClsDef(message->className, message->zoroId, definition.slot());
    return definition;
}

std::string Delegator::RepairText(const MsgId& message, const ClassDefinitionHandle& messageClass,
                                  const std::string& text) {
    if (!messageClass) return text;
    const SetTypes& types = GetSetTypes(message);
    if (types.empty()) return text;

    std::string repaired = RepairFreeText(text.c_str(), types, *messageClass);
    return repaired.empty() ? text : repaired;
}

const SetTypes& Delegator::GetSetTypes(const MsgId& message) {
    // A back-end builds the whole definition of the message for this answer, so it is asked once. An empty
    // answer does not count.
    KnownSetTypes& known = setTypes_[{message.zoroId, message.className, message.mtfId}];
    const unsigned revision = BackEndOf(message.zoroId).DefinitionsRevision();
    if (!known.types.empty() && known.revision == revision) return known.types;

    known = {revision, {}};
    MessageDefinitionHandle definition;
    SetDefinitionListHandle sets;
    const int status = GetDeepMsgDef(message, definition.slot(), sets.slot());
    if (status < 0 || !definition || !sets) return known.types;
    for (const SET_DEFINITION_LIST_T* set = sets.get(); set; set = set->next) {
        if (set->definition) known.types.emplace(set->definition->set_id, set->definition->type);
    }
    return known.types;
}

}  // namespace Dunex::Engine
