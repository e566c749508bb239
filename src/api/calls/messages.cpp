/*
 * Identifies, checks, takes apart and writes messages for the host. The host's text is usually cut
 * down to the message in it and then goes to the dispatcher or to the back-end that the message id
 * selects. Line numbers of errors refer to the cut text and are moved to the host's lines before
 * the list becomes a handle. Negative statuses become exceptions, and so do positive ones that
 * mean nothing was checked, while a missing required value is only reported as a flag. Trees are
 * measured for depth before a back-end gets them.
 */
#include <dunex/functions.h>

#include <algorithm>

#include "api/calls/check.h"
#include "api/dispatch/dispatcher.h"
#include "api/dispatch/host_text.h"
#include "api/plain/status.h"
#include "api/tree/tree_depth.h"
#include "runtime/ascii.h"

namespace Dunex::Engine {

namespace {

std::string_view MessageOf(const RAW_T& text) {
    return MessageIn(TextOf(text));
}

/// Of a known message. The bits of a binary one may look like a mark, or like XML and zeros.
std::string_view MessageOf(const RAW_T& text, const MsgId* message) {
    const std::string_view buffer = TextOf(text), cleaned = MessageIn(buffer);
    // The definition is looked up only when it can change the outcome, that is for a known message
    // from which something was cut and which does not begin as XML.
    if (!message || cleaned.size() == buffer.size() || BeginsAsXml(cleaned)) return cleaned;
    // Named, so that the frame stays open while `view` is read and does not end with the statement
    // that fetched it.
    const Dispatcher::Frame call = Dispatcher::Call();
    const Shared::MessageView view = call->BackEndOf(*message).ViewOf(*message);
    // A binary message gets its whole buffer back, because the part cut off may be its own data.
    // Without an index the cleaned text is used.
    return view.index && view.index->binary ? buffer : cleaned;
}

/// Hosts count the lines of their own text, also blank ones in front of an XML document.
void CountLinesBefore(std::string_view message, const RAW_T& text, const BackEnd::Errors& errors) {
    const auto lines = static_cast<int>(std::count(TextOf(text).data(), message.data(), '\n'));
    // When no line was cut off, the list is not walked at all.
    for (MSG_ERRORCODE_LIST_T* error = lines ? errors.get() : nullptr; error; error = error->next) {
        // Numbers of 0 or less are left alone, as only positive ones are taken for lines of the
        // text.
        if (error->line > 0) error->line += lines;
    }
}

}  // namespace

// ---- Which message is it, and is it right?

bool ExtractZireru4SchemaInfo(const std::string& text, SchemaReference* standard) {
    // Receives the reference when the host passes null, since the dispatcher needs a place to
    // write to.
    SchemaReference spare;
    return Dispatcher::Call()->IdentifyText(MessageIn(text), PlaceOr(standard, spare));
}

MessageIdListHandle IdentifyMsg(const RAW_T& text, SchemaReference* standard) {
    SchemaReference spare;
    return Accept<MessageIdListHandle>(
        Dispatcher::Call()->IdentifyMsg(MessageOf(text), PlaceOr(standard, spare)), 40018);
}

boost::tuple<MsgIdHandle, ErrorListHandle, TreeHandle> IdentifyAndValidateMsg(const RAW_T& text, int options,
                                                                              SchemaReference* standard,
                                                                              int* status,
                                                                              bool identifyOnly) {
    SchemaReference spare;
    const std::string_view content = MessageOf(text);
    MessageAnswer answer =
        Dispatcher::Call()->IdentifyAndValidateMsg(content, options, PlaceOr(standard, spare), identifyOnly);
    Check(answer.status < 0, 40036, answer.status);
    // Must come before the list is moved into its handle in the return statement.
    CountLinesBefore(content, text, answer.errors);
    // Written after the check, so the host's variable keeps its value when the call throws.
    // Statuses of 0 and more arrive here, for example 20001 when nobody knows the message.
    if (status) *status = answer.status;
    return {MakeHandle<MsgIdHandle>(std::move(answer.id)),
            MakeHandle<ErrorListHandle>(std::move(answer.errors)),
            MakeHandle<TreeHandle>(std::move(answer.tree))};
}

boost::tuple<ErrorListHandle, TreeHandle, char, int> ParseMsg(const MsgId* message, int options, int firstSet,
                                                              int lastSet, const RAW_T& text,
                                                              bool keepUnrecognised,
                                                              const MsgId* /*unused*/) {
    const std::string_view content = MessageOf(text, message);
    MessageAnswer answer = Dispatcher::Call()->BackEndOf(message).ParseMsg(
        message, content, options, firstSet, lastSet, keepUnrecognised);
    CountLinesBefore(content, text, answer.errors);
    // This status is -20022 and would also meet the next condition, so it has to be tested first
    // to be reported as 40055 and not as 40035.
    Check(answer.status == Status::kBinaryMessageFailed, 40055, answer.status);
    Check(answer.status < 0, 40035, answer.status);
    return {MakeHandle<ErrorListHandle>(std::move(answer.errors)),
            MakeHandle<TreeHandle>(std::move(answer.tree)), answer.form, answer.status};
}

ErrorListHandle ValidateMsg(const MsgId* message, int options, int segmentStart, int firstSet, int lastSet,
                            const MtfNode* tree, bool longNames, const MtfNode* upperCaseNames) {
    // Tested before the back-end sees the tree. The exception has the code of any other failure of
    // this call, and only its status tells that the tree was too deep.
    Check(IsTooDeep(tree), 40031, Status::kTreeTooDeep);
    auto answer = Dispatcher::Call()->BackEndOf(message).ValidateMsg(
        message, tree, options, segmentStart, firstSet, lastSet, longNames, upperCaseNames != nullptr);
    // The status is 32 and thus no failure to Accept, which would hand out the list as if the
    // message had been checked.
    Check(answer.status == Status::kNotValidated, 40054, answer.status);
    return Accept<ErrorListHandle>(std::move(answer), 40031);
}

ErrorListHandle ValidateBuffer(const MsgId* message, int options, int firstSet, int lastSet,
                               const RAW_T& text, bool longNames, RAW_T& /*unused*/) {
    const std::string_view content = MessageOf(text, message);
    // One frame covers the choice of the back-end and the check that it makes.
    const Dispatcher::Frame call = Dispatcher::Call();
    // Without a message id the content decides which back-end is asked, so it is passed here as
    // well as to the check.
    auto answer = call->BackEndOf(message, content)
                      .ValidateBuffer(message, content, options, firstSet, lastSet, longNames);
    CountLinesBefore(content, text, answer.result);
    // Nothing was checked. An empty list would say that all is right.
    Check(answer.status == Status::kNotIdentified, 40032, answer.status);
    return Accept<ErrorListHandle>(std::move(answer), 40032);
}

ErrorListHandle ValidateField(const MsgId* message, const MtfNode* field, bool checkEmpty) {
    Check(IsTooDeep(field), 40034, Status::kTreeTooDeep);
    auto answer = Dispatcher::Call()->BackEndOf(message).ValidateField(message, field, checkEmpty);
    // As in ValidateMsg, a positive status that means no check was made must not pass as an answer
    // without errors.
    Check(answer.status == Status::kNotValidated, 40053, answer.status);
    return Accept<ErrorListHandle>(std::move(answer), 40034);
}

ErrorListHandle ValidateElmField(const MsgId* message, const FieldId* component, int setNumber,
                                 int componentNumber, const char* value, char occurrence) {
    auto answer = Dispatcher::Call()->BackEndOf(message).ValidateElmField(message, component, setNumber,
                                                                          componentNumber, value, occurrence);
    Check(answer.status == Status::kNotValidated, 40053, answer.status);
    return Accept<ErrorListHandle>(std::move(answer), 40033);
}

SplitFieldHandle SplitField(const FieldId* field, const char* value) {
    return Accept<SplitFieldHandle>(Dispatcher::Call()->BackEndOf(field).SplitField(field, value), 40017);
}

void ExtractBuffer(const char* text, const MsgId* message, std::string* before, std::string* content,
                   std::string* after, unsigned int length, bool binary) {
    // Null gives an empty view whatever `length` says. Otherwise `length` sets the end, so zeros
    // within the text do not cut it short.
    const std::string_view whole = text ? std::string_view(text, length) : std::string_view();
    auto [status, parts] = Dispatcher::Call()->ExtractBuffer(whole, message, binary);
    Check(status < 0, 40044, status);
    // A string of the host is overwritten only when that part was found. Otherwise it keeps what
    // it held, and null means that the host does not want the part.
    if (before && parts.before) *before = std::move(*parts.before);
    if (content && parts.content) *content = std::move(*parts.content);
    if (after && parts.after) *after = std::move(*parts.after);
}

// ---- Writing a message

boost::tuple<TextHandle, bool, bool> FormatMsg(const MsgId* message, const MtfNode* tree, int options,
                                               bool wrapLines, char form, const MtfNode* trimFields) {
    Check(IsTooDeep(tree), 40015, Status::kTreeTooDeep);
    auto [status, written] = Dispatcher::Call()->BackEndOf(message).FormatMsg(
        message, tree, options, wrapLines, form, trimFields != nullptr);
    // Negative as well, so it must be tested ahead of the general check to get its own code.
    Check(status == Status::kBinaryMessageFailed, 40056, status);
    Check(status < 0, 40015, status);
    // A missing required value has status 20004 and does not throw. The host gets the text that
    // was written, with the second element set to true.
    return {MakeHandle<TextHandle>(std::move(written.text)), status == Status::kRequiredValueMissing,
            written.lineTooLong};
}

boost::tuple<TextHandle, bool> ReformatMsg(const MsgId* message, const RAW_T& text, char form) {
    auto [status, result] =
        Dispatcher::Call()->BackEndOf(message).ReformatMsg(message, MessageOf(text, message), form);
    Check(status == Status::kBinaryMessageFailed, 40055, status);
    return {MakeHandle<TextHandle>(std::move(result)), status == Status::kRequiredValueMissing};
}

TextHandle BuildLongVers(const MsgId* message, const RAW_T& text) {
    auto answer = Dispatcher::Call()->BuildLongVers(message, MessageOf(text, message));
    // Tested ahead of Accept, which would report the same negative status as 40016.
    Check(answer.status == Status::kBinaryMessageFailed, 40055, answer.status,
          "BuildLogVers");  // hosts know this spelling
    return Accept<TextHandle>(std::move(answer), 40016);
}

GhostItemHandle MsgGhost(const MsgId& message, const MtfNode* tree) {
    Check(IsTooDeep(tree), 40013, Status::kTreeTooDeep);
    return Accept<GhostItemHandle>(Dispatcher::Call()->BackEndOf(message).MsgGhost(message, tree), 40013);
}

std::string GenerateErrorDesc(const ZoroId& catalogue, MSG_ERRORCODE_LIST_T* error,
                              const MESSAGE_DEFINITION_T* definition, int useElementName, int keepCase,
                              int longText, int placeholders, char*** values) {
    OptionalText text = Dispatcher::Call()->GenerateErrorDesc(
        catalogue.id, error, definition,
        {useElementName != 0, keepCase != 0, longText != 0, placeholders != 0, values});
    // A missing text is an error, reported with status 0 because the dispatcher gives none here.
    // An empty text is a valid result.
    Check(!text, 40021, 0);
    // An empty string has no first character, so front() may be called only after this test.
    if (!text->empty()) text->front() = Ascii::ToUpper(text->front());
    return *text;
}

}  // namespace Dunex::Engine
