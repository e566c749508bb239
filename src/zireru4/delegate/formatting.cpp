#include <algorithm>

#include <dunex/functions.h>

#include "api/back_end/status.h"
#include "runtime/c_memory.h"
#include "runtime/source_location.h"
#include "zireru4/delegate/zireru4_delegate.h"
#include "zireru4/message/error_codes.h"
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

RAW_T NewRaw(std::string_view text) {
    return {static_cast<std::uint32_t>(text.size()), NewText(text)};
}

std::string FormatAsText(MtfFormatter formatter, const MtfNode* tree, int& status, bool& lineTooLong) {
    std::string text = formatter.Format(tree);
    lineTooLong = formatter.LineTooLong();
    status = formatter.NoDataWritten() ? Status::kRequiredValueMissing : 0;
    return text;
}

/// Errors of a text that do not keep it from being written in another form.
bool IsMinor(const ValidationError& error) {
    constexpr std::uint32_t kMinorCodes[] = {
        ErrorCode::BlanksBehindSet,
        ErrorCode::WrongColumnHeader,
        ErrorCode::NotLeftJustified,
        ErrorCode::NotRightJustified,
        CodeOf(Definition::ValueResult::CompositeTooShort),
    };
    return std::ranges::find(kMinorCodes, error.code) != std::end(kMinorCodes);
}

}  // namespace

int Zireru4Delegate::FormatMsg(const MsgId* message, const MtfNode* tree, int flags, bool wrapLines,
                               char form, RAW_T& out, bool& lineTooLong, bool trimFields) {
    RefreshStores();
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return -1;

    int status = 0;
    std::string text;
    if (form == 'x') {
        const bool withGhosts = (flags & kWriteGhosts) != 0;
        const GhostItemHandle ghosts(withGhosts ? ListGhosts(*format, tree) : nullptr);
        text = XmlFormatter(*format, withGhosts, ghosts.get()).Format(tree);
    } else {
        text = FormatAsText(MtfFormatter(*format, wrapLines, Standard::kMaximumLineLength, trimFields), tree,
                            status, lineTooLong);
    }
    if (text.ends_with('\n')) text.pop_back();
    out = NewRaw(text);
    return status;
}

int Zireru4Delegate::ReformatMsg(const MsgId* message, RAW_T text, char form, RAW_T& out) {
    RefreshStores();
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return -1;

    const MessageForm source = form == 'x' ? MessageForm::Text : MessageForm::Xml;
    ValidationErrors findings;
    const ParseResult parsed =
        ParseMessageAs(source, {text.buffer, text.length}, *format, findings, {.acceptUnrecognised = true});
    if (source == MessageForm::Xml) {
        int status = 0;
        bool lineTooLong = false;
        out = NewRaw(
            FormatAsText(MtfFormatter(*format, false, 0, false), parsed.tree.get(), status, lineTooLong));
        return status;
    }

    if (!std::all_of(findings.begin(), findings.end(), &IsMinor)) {
        out = NewRaw("");
        return Status::kCannotReformat;
    }
    out = NewRaw(XmlFormatter(*format, false, nullptr).Format(parsed.tree.get()));
    return findings.empty() ? 0 : Status::kOnlyWarnings;
}

int Zireru4Delegate::MsgGhost(const MsgId& message, const MtfNode* tree, GHOST_ITEM_T*& ghosts) {
    RefreshStores();
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return Status::kNothingFound;
    ghosts = ListGhosts(*format, tree);
    return 0;
}

int Zireru4Delegate::BuildLongVers(const MsgId* message, RAW_T text, RAW_T&) {
    RefreshStores();
    std::vector<MsgId> candidates;
    if (!message) {
        IdentifyMessage({text.buffer, text.length}, schemaManagers_, candidates);
        if (candidates.size() != 1) {
            errors_.Error(Here(), "Cant identify message uniquely.");
            return Status::kNothingFound;
        }
        message = &candidates.front();
    }
    if (!LocateMessageFormat(message)) return Status::kNothingFound;
    errors_.Error(Here(), "The long version of messages of standards is not built yet.");
    return Status::kNothingFound;
}

int Zireru4Delegate::GenerateErrorDesc(MSG_ERRORCODE_LIST_T*, const MESSAGE_DEFINITION_T*, OptionalText&, int,
                                       int, bool, int, int, char***) {
    errors_.Error(Here(), "GenerateErrorDesc not implemented in Zireru4");
    return 0;
}

int Zireru4Delegate::SetErrorString(unsigned code, const char* text) {
    if (code >= kFirstPhrase) phrases_[static_cast<int>(code)] = TextOf(text);
    return 0;
}

}  // namespace Dunex::Engine
