#include <algorithm>

#include <dunex/functions.h>

#include "api/plain/error_codes.h"
#include "api/plain/status.h"
#include "runtime/c_memory.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/message/mtf_formatter.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/xml_formatter.h"

// Messages written as text and as XML.

namespace Dunex::Engine {

using namespace Zireru4;
using Definition::MessageFormat;
using Definition::Standard;

namespace {

constexpr unsigned kFirstPhrase = 21600;

Answer<WrittenMessage> FormatAsText(Formatter formatter, const MtfNode* tree) {
    std::string text = formatter.Format(tree);
    const int status = formatter.NoDataWritten() ? Status::kRequiredValueMissing : 0;
    return {status, {std::move(text), formatter.LineTooLong()}};
}

/// Errors of a text that do not keep it from being written in another form.
bool IsMinor(const ValidationError& error) {
    constexpr ErrorCode kMinorCodes[] = {
        ErrorCode::WrongColumnHeader,
        ErrorCode::NotLeftJustified,
        ErrorCode::NotRightJustified,
        ErrorCode::FieldTooShort,
    };
    return std::ranges::find(kMinorCodes, error.code) != std::end(kMinorCodes);
}

}  // namespace

Answer<WrittenMessage> Zireru4BackEnd::FormatMsg(const MsgId* message, const MtfNode* tree, int options,
                                                 bool wrapLines, char form, bool trimFields) {
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return {-1};

    Answer<WrittenMessage> answer{0};
    if (form == 'x') {
        const bool withGhosts = (options & kWriteGhosts) != 0;
        const Owned<GHOST_ITEM_T> ghosts = withGhosts ? ListGhosts(*format, tree) : nullptr;
        answer.result.text = FormatXml(*format, tree, withGhosts, ghosts.get());
    } else {
        answer = FormatAsText(Formatter(*format, wrapLines, Standard::kMaximumLineLength, trimFields), tree);
    }
    if (answer.result.text.ends_with('\n')) answer.result.text.pop_back();
    return answer;
}

Answer<OptionalText> Zireru4BackEnd::ReformatMsg(const MsgId* message, std::string_view text, char form) {
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return {-1};

    const MessageForm source = form == 'x' ? MessageForm::Text : MessageForm::Xml;
    ValidationErrors findings;
    const ParseResult parsed = ParseMessageAs(source, text, *format, findings, {.acceptUnrecognised = true});
    KeepLayoutFindings(findings, LayoutFindings::None);
    if (source == MessageForm::Xml) {
        auto [status, written] = FormatAsText(Formatter(*format, false, 0, false), parsed.tree.get());
        return {status, std::move(written.text)};
    }

    if (!std::all_of(findings.begin(), findings.end(), &IsMinor)) return {Status::kCannotReformat, ""};
    return {findings.empty() ? 0 : Status::kOnlyWarnings, FormatXml(*format, parsed.tree.get())};
}

Answer<Owned<GHOST_ITEM_T>> Zireru4BackEnd::MsgGhost(const MsgId& message, const MtfNode* tree) {
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return {};
    return {0, ListGhosts(*format, tree)};
}

void Zireru4BackEnd::SetErrorString(unsigned code, const char* text) {
    if (code >= kFirstPhrase) phrases_[static_cast<int>(code)] = TextOf(text);
}

}  // namespace Dunex::Engine
