#include <dunex/functions.h>

#include "legacy/back_end/legacy_back_end.h"
#include "legacy/back_end/with_message.h"
#include "legacy/message/check/empty_parts.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

// Messages as text, as XML and in binary form, and what could be inserted into them.

namespace Dunex::Engine {

namespace {

int Write(const Legacy::OpenMessage& message, const MtfNode* tree, int options, char form, bool complete,
          std::string& text) {
    const bool isBinary = message.grammar.Index().binary;
    if (form == 'd') form = isBinary ? 'b' : 't';
    switch (form) {
    case 't':
        return Legacy::FormatText(message.grammar, tree, complete, text);
    case 'x':
        return Legacy::FormatXml(message, tree, options, text);
    case 'p':
        text = Legacy::FormatParseRepresentation(message.grammar, tree);
        return 0;
    case 'b':
        if (isBinary) return Legacy::FormatBinary(message, tree, text);
        Log_WriteAt(Here(), "Can not format message as binary");
        return -1;
    default:
        Log_WriteAt(Here(), "Unknown media format");
        return -1;
    }
}

}  // namespace

Answer<WrittenMessage> LegacyBackEnd::FormatMsg(const MsgId* message, const MtfNode* tree, int options, bool,
                                                char form, bool trimFields) {
    if (!message) return {-1};
    Answer<WrittenMessage> answer;
    const int status = WithMessage("mtfss_FormatMsg", *message, [&](const Legacy::OpenMessage& open) {
        const bool keepsEmpty = !(options & kLeaveOutEmpty);
        const bool isWhole = keepsEmpty && form == 'x';  // editors want the places of its nodes
        const Legacy::FilledTree filled =
            isWhole ? Legacy::FilledTree() : Legacy::WithoutEmptyParts(open.grammar, tree, keepsEmpty);
        if (filled.first) tree = filled.first;
        return Write(open, tree, options, form, trimFields, answer.result.text);
    });
    answer.status = status == Status::kRequiredValueMissing ? status : AsFailure(status);
    return answer;
}

Answer<OptionalText> LegacyBackEnd::ReformatMsg(const MsgId* message, std::string_view text, char form) {
    // Where nothing is wrong, nothing has to be kept as it came. Lines that were cut are joined then in
    // classes without end-of-set markers, too.
    MessageAnswer parsed = ParseMsg(message, text, kReportWarnings, 0, 0, false);
    if (parsed.status != 0) parsed = ParseMsg(message, text, 0, 0, 0, true);
    if (parsed.status == Status::kNoMessage) return {AsFailure(parsed.status)};
    if (parsed.status != 0 && !parsed.tree) return {parsed.status};
    Answer<WrittenMessage> written = FormatMsg(message, parsed.tree.get(), 0, true, form, false);
    if (written.status < 0) return {written.status};
    const bool isComplete = parsed.status == Status::kNotRead || written.status == 0;
    return {isComplete ? parsed.status : written.status, std::move(written.result.text)};
}

Answer<Owned<GHOST_ITEM_T>> LegacyBackEnd::MsgGhost(const MsgId& message, const MtfNode* tree) {
    return AsFailure(AnswerOf("mtfss_MsgGhost", message, [&](const Legacy::OpenMessage& open) {
        const bool firstRowsExclude = Legacy::FirstRowsExclude(*open.grammar.MessageClass(), open.stored);
        return Legacy::ListGhosts(open.grammar, tree, firstRowsExclude);
    }));
}

}  // namespace Dunex::Engine
