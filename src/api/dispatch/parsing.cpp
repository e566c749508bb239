#include "api/dispatch/delegator.h"
#include "api/dispatch/host_text.h"
#include "api/plain/class_type.h"
#include "api/plain/error_codes.h"
#include "runtime/ascii.h"
#include "runtime/xml_reader.h"

// Reading a text whose message is known, with a second attempt where the first one may have failed for a
// reason that can be helped.

namespace Dunex::Engine {

namespace {

bool IsClass(const Owned<CLASS_DEFINITION_T>& messageClass, ClassType type) {
    return messageClass && messageClass->class_type == type;
}

}  // namespace

MessageAnswer Delegator::ParseMsg(const MsgId* message, std::string_view text, int options, int firstSet,
                                  int lastSet, bool keepUnrecognised) {
    const auto parse = [&](std::string_view content) {
        return BackEndOf(message).ParseMsg(message, content, options, firstSet, lastSet, keepUnrecognised);
    };

    if (&BackEndOf(message) == &Standards() || IsXmlText(text)) return parse(text);
    const Owned<CLASS_DEFINITION_T> messageClass = ClassOf(message);
    const bool othGold = IsClass(messageClass, kOthGold);
    if (IsClass(messageClass, kVmf) || (othGold && keepUnrecognised)) return parse(text);

    const std::string repaired = RepairText(*message, messageClass.get(), text);
    MessageAnswer answer = parse(repaired);
    if (repaired == text) return answer;
    if (answer.tree && !(othGold && HasError(answer.errors.get(), ErrorCode::TooManyFields))) return answer;
    return parse(text);
}

Answer<Delegate::Errors> Delegator::ValidateBuffer(const MsgId* message, std::string_view text, int options,
                                                   int firstSet, int lastSet, bool longNames) {
    Delegate& backEnd = BackEndOf(message, text);
    const auto validate = [&](bool keepUnrecognised) {
        return backEnd.ValidateBuffer(message, text, options, firstSet, lastSet, keepUnrecognised, longNames);
    };

    Answer<Delegate::Errors> answer = validate(false);
    const bool mayBeReadAnyway =
        HasError(answer.result.get(), ErrorCode::SetNotInMessage) && !IsClass(ClassOf(message), kVmf);
    return mayBeReadAnyway ? validate(true) : std::move(answer);
}

Owned<CLASS_DEFINITION_T> Delegator::ClassOf(const MsgId* message) {
    if (!message) return {};
    return BackEndOf(*message).GetClsDef(message->className, message->zoroId).result;
}

std::string Delegator::RepairText(const MsgId& message, const CLASS_DEFINITION_T* messageClass,
                                  std::string_view text, TextOrigin* origin) {
    if (MayBeXml(text)) return std::string(Ascii::Trim(text));  // its line ends and "//" belong to values
    const SetTypes* const types = messageClass ? GetSetTypes(message) : nullptr;
    if (!types) return std::string(text);
    std::string repaired = RepairFreeText(text.substr(0, text.find('\0')), *types, *messageClass, origin);
    return repaired.empty() ? std::string(text) : repaired;
}

const SetTypes* Delegator::GetSetTypes(const MsgId& message) {
    // A back-end builds the whole definition of the message for this answer, so it is asked once. An empty
    // answer is not kept: hosts may ask about any number of messages that nobody knows.
    const std::tuple key(message.zoroId, message.className, message.mtfId);
    Delegate& backEnd = BackEndOf(message);
    const unsigned revision = backEnd.DefinitionsRevision();
    const auto known = setTypes_.find(key);
    if (known != setTypes_.end()) {
        if (known->second.revision == revision) return &known->second.types;
        setTypes_.erase(known);
    }

    const Answer<DeepDefinition> definition = backEnd.GetDeepMsgDef(message);
    if (definition.status < 0 || !definition.result.message) return nullptr;
    SetTypes types;
    for (const SET_DEFINITION_LIST_T* set = definition.result.sets.get(); set; set = set->next) {
        if (!set->definition) continue;
        types.emplace(set->definition->set_id, SetType{set->definition->type});
    }
    if (types.empty()) return nullptr;
    return &setTypes_.emplace(key, KnownSetTypes{revision, std::move(types)}).first->second.types;
}

}  // namespace Dunex::Engine
