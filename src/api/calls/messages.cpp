#include <dunex/functions.h>

#include "api/back_end/status.h"
#include "api/calls/check.h"
#include "api/dispatch/delegator.h"
#include "runtime/ascii.h"

namespace Dunex::Engine {

// ---- Which message is it, and is it right?

bool ExtractZireru4SchemaInfo(const std::string& text, SchemaReference* standard) {
    SchemaReference spare;
    return Delegator::Instance().IdentifyText(text, PlaceOr(standard, spare));
}

MessageIdListHandle IdentifyMsg(const RAW_T& text, SchemaReference* standard) {
    MessageIdListHandle candidates;
    SchemaReference spare;
    const int status = Delegator::Instance().IdentifyMsg(text, candidates, PlaceOr(standard, spare));
    Check(status < 0, 40018, "IdentifyMsg", status);
    return candidates;
}

boost::tuple<MsgIdHandle, ErrorListHandle, TreeHandle> IdentifyAndValidateMsg(const RAW_T& text, int options,
                                                                              SchemaReference* standard,
                                                                              int* status,
                                                                              bool identifyOnly) {
    SchemaReference spare;
    const MessageAnswer answer =
        Delegator::Instance().IdentifyAndValidateMsg(text, options, PlaceOr(standard, spare), identifyOnly);
    Check(answer.status < 0, 40036, "IdentifyAndValidateMsg", answer.status);
    if (status) *status = answer.status;
    return {answer.id, answer.errors, answer.tree};
}

boost::tuple<ErrorListHandle, TreeHandle, char, int> ParseMsg(const MsgId* message, int options, int firstSet,
                                                              int lastSet, const RAW_T& text,
                                                              bool keepUnrecognised, const MsgId* unused) {
    const MessageAnswer answer =
        Delegator::Instance().ParseMsg(message, options, firstSet, lastSet, text, keepUnrecognised, unused);
    Check(answer.status == Status::kBinaryMessageFailed, 40055, "ParseMsg", answer.status);
    Check(answer.status < 0, 40035, "ParseMsg", answer.status);
    return {answer.errors, answer.tree, answer.form, answer.status};
}

ErrorListHandle ValidateMsg(const MsgId* message, int options, int segmentStart, int firstSet, int lastSet,
                            const MtfNode* tree, bool longNames, const MtfNode* upperCaseNames) {
    ErrorListHandle errors;
    const int status =
        Delegator::Instance().ValidateMsg(message, options, segmentStart, firstSet, lastSet, tree,
                                          errors.slot(), longNames, upperCaseNames != nullptr);
    Check(status == Status::kNotValidated, 40054, "ValidateMsg", status);
    Check(status < 0, 40031, "ValidateMsg", status);
    return errors;
}

ErrorListHandle ValidateBuffer(const MsgId* message, int options, int firstSet, int lastSet,
                               const RAW_T& text, bool longNames, RAW_T& unused) {
    const MessageAnswer answer =
        Delegator::Instance().ValidateBuffer(message, options, firstSet, lastSet, text, longNames, unused);
    Check(answer.status < 0, 40032, "ValidateBuffer", answer.status);
    return answer.errors;
}

ErrorListHandle ValidateField(const MsgId* message, const MtfNode* field, bool checkEmpty) {
    ErrorListHandle errors;
    const int status = Delegator::Instance().ValidateField(message, field, errors.slot(), checkEmpty);
    Check(status == Status::kNotValidated, 40053, "ValidateField", status);
    Check(status < 0, 40034, "ValidateField", status);
    return errors;
}

ErrorListHandle ValidateElmField(const MsgId* message, const FieldId* component, int setNumber,
                                 int componentNumber, const char* value, char occurrence) {
    ErrorListHandle errors;
    const int status = Delegator::Instance().ValidateElmField(message, component, setNumber, componentNumber,
                                                              value, occurrence, errors.slot());
    Check(status == Status::kNotValidated, 40053, "ValidateElmField", status);
    Check(status < 0, 40033, "ValidateElmField", status);
    return errors;
}

SplitFieldHandle SplitField(const FieldId* field, const char* value) {
    SplitFieldHandle parts;
    const int status = Delegator::Instance().SplitField(field, value, parts.slot());
    Check(status < 0, 40017, "SplitField", status);
    return parts;
}

void ExtractBuffer(const char* text, const MsgId* message, std::string* before, std::string* content,
                   std::string* after, unsigned int length, bool binary) {
    Delegate::OptionalText parts[3];
    const int status =
        Delegator::Instance().ExtractBuffer(text, length, message, parts[0], parts[1], parts[2], binary);
    Check(status < 0, 40044, "ExtractBuffer", status);
    std::string* const results[] = {before, content, after};
    for (int i = 0; i < 3; ++i) {
        if (parts[i] && results[i]) *results[i] = std::move(*parts[i]);
    }
}

// ---- Writing a message

boost::tuple<TextHandle, bool, bool> FormatMsg(const MsgId* message, const MtfNode* tree, int options,
                                               bool wrapLines, char form, const MtfNode* trimFields) {
    TextHandle text;
    bool lineTooLong = false;
    const int status = Delegator::Instance().FormatMsg(message, tree, options, wrapLines, form, text.slot(),
                                                       lineTooLong, trimFields != nullptr);
    Check(status == Status::kBinaryMessageFailed, 40056, "FormatMsg", status);
    Check(status < 0, 40015, "FormatMsg", status);
    return {text, status == Status::kRequiredValueMissing, lineTooLong};
}

boost::tuple<TextHandle, bool> ReformatMsg(const MsgId* message, const RAW_T& text, char form) {
    TextHandle result;
    const int status = Delegator::Instance().ReformatMsg(message, text, form, result.slot());
    Check(status == Status::kBinaryMessageFailed, 40055, "ReformatMsg", status);
    return {result, status == Status::kRequiredValueMissing};
}

TextHandle BuildLongVers(const MsgId* message, const RAW_T& text) {
    TextHandle result;
    const int status = Delegator::Instance().BuildLongVers(message, text, result.slot());
    Check(status == Status::kBinaryMessageFailed, 40055, "BuildLogVers", status);  // hosts know this spelling
    Check(status < 0, 40016, "BuildLongVers", status);
    return result;
}

GhostItemHandle MsgGhost(const MsgId& message, const MtfNode* tree) {
    GhostItemHandle ghosts;
    const int status = Delegator::Instance().MsgGhost(message, tree, ghosts.slot());
    Check(status < 0, 40013, "MsgGhost", status);
    return ghosts;
}

std::string GenerateErrorDesc(const ZoroId& catalogue, MSG_ERRORCODE_LIST_T* error,
                              const MESSAGE_DEFINITION_T* definition, int useElementName, int keepCase,
                              int longText, int placeholders, char*** values) {
    Delegate::OptionalText text;
    const int status = Delegator::Instance().GenerateErrorDesc(
        catalogue.id, error, definition, text, useElementName, keepCase, longText, placeholders, values);
    Check(status < 0 || !text, 40021, "GenerateErrorDesc", status);
    if (!text->empty()) text->front() = Ascii::ToUpper(text->front());
    return *text;
}

}  // namespace Dunex::Engine
