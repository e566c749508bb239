/*
 * Identifies, parses and validates message texts. Candidates come from IdentifyMessage, their
 * formats from LocateMessageFormat; parsing gives a tree and findings, and validation works on
 * that tree with the same findings list. At the end the findings become an error list, and list
 * and tree pass to the caller. The operations that need stores refresh them before they look up a
 * format, because a refresh may close definitions found earlier.
 */
#include <utility>

#include <dunex/functions.h>

#include "api/back_end/status.h"
#include "zireru4/convert/errors.h"
#include "zireru4/delegate/zireru4_delegate.h"
#include "zireru4/message/error_codes.h"
#include "zireru4/message/processing.h"

// Which message is a text, what does it say, and is it right?

namespace Dunex::Engine {

using namespace Zireru4;
using Definition::MessageFormat;

namespace {

/// What came out when a text was read as one of the messages that it may be.
struct Judgement {
    MsgId id;
    const MessageFormat* format = nullptr;
    ParseResult parsed;
    ValidationErrors findings;
    // Stays like this when parsing gives no tree.
    int status = Status::kNoTree;
    bool isValid = false;

    /// A text may be several messages. The earlier one stays when both have as many findings.
    bool IsBetterThan(const Judgement& earlier) const {
        // Anything replaces a judgement without a tree, even another one without, so the first
        // candidate judged always fills the empty start value.
        if (isValid || !earlier.parsed.tree) return true;
        // Needs strictly fewer findings: after an earlier 3, another 3 loses and 2 wins. A text
        // without a tree cannot displace one that has a tree.
        return parsed.tree && findings.size() < earlier.findings.size();
    }
};

}  // namespace

int Zireru4Delegate::IdentifyMsg(RAW_T text, MessageIdList*& candidates) {
    RefreshStores();
    std::vector<MsgId> found;
    IdentifyMessage({text.buffer, text.length}, schemaManagers_, found);

    std::unique_ptr<MessageIdList> first;
    // Points at the empty slot where the next node goes, which keeps the order of the candidates
    // without a special case for the first.
    auto* end = &first;
    for (MsgId& id : found) {
        *end = std::make_unique<MessageIdList>();
        (*end)->id = std::move(id);
        end = &(*end)->next;
    }
    // The caller owns the chain from here; it is null when nothing was identified.
    candidates = first.release();
    return candidates ? 0 : Status::kNotIdentified;
}

int Zireru4Delegate::IdentifyAndValidateMsg(RAW_T text, int flags, MsgId*& message,
                                            MSG_ERRORCODE_LIST_T*& errors, TreeHandle& tree, bool) {
    RefreshStores();
    const std::string_view content(text.buffer, text.length);
    const auto judge = [&](const MsgId& id, const MessageFormat& format) {
        Judgement result{id, &format, {}, {}};
        result.parsed = ParseMessage(content, format, result.findings);
        if (!result.parsed.tree) return result;

        // Must be taken before validation, which gets the same list for its own findings.
        const bool hasParseErrors = !result.findings.empty();
        ValidationOptions options;
        options.reportEmptyRequiredFields = true;
        result.isValid = validateZireru4Message(format, errors_, result.parsed.tree.get(), result.findings,
                                                phrases_, options, result.parsed.locations.get());
        // Parse findings decide first: one of them gives kOnlyWarnings, however many validation
        // adds. A clean parse followed by two validation findings gives kInvalid, and no findings
        // at all give 0.
        result.status = hasParseErrors            ? Status::kOnlyWarnings
                        : result.findings.empty() ? 0
                                                  : Status::kInvalid;
        return result;
    };

    std::vector<MsgId> candidates;
    IdentifyMessage(content, schemaManagers_, candidates);
    Judgement best;
    for (const MsgId& candidate : candidates) {
        const MessageFormat* format = LocateMessageFormat(candidate);
        // A candidate without a definition is passed over and cannot become the best.
        if (!format) continue;
        Judgement judged = judge(candidate, *format);
        if (judged.IsBetterThan(best)) best = std::move(judged);
        // The first fully valid candidate ends the search, so the order of the candidates matters.
        if (best.isValid) break;
    }

    // Allocated even when nothing was identified, so the caller has an id to free in that case,
    // too.
    message = new MsgId(best.id);
    // An empty name means that no candidate was judged. The format is then still null and must not
    // be used below.
    if (best.id.mtfId.empty()) return Status::kNotIdentified;
    errors = CreateMsgErrorcodeList(*best.format, best.findings, flags & kReportAllErrors, true).release();
    tree = TreeHandle(best.parsed.tree.release());
    return best.status;
}

int Zireru4Delegate::ParseMsg(const MsgId* message, int, int first, int last, RAW_T text, char& form,
                              TreeHandle& tree, SET_LINE_LIST_T*&, MSG_ERRORCODE_LIST_T*& errors,
                              bool keepUnrecognised, const MsgId*) {
    RefreshStores();
    form = 0;
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return Status::kNotRead;

    ValidationErrors findings;
    ParseResult parsed =
        ParseMessage({text.buffer, text.length}, *format, findings, {first, last, keepUnrecognised});
    form = parsed.form == MessageForm::Xml ? 'x' : 't';
    // Dropped before the list and the status are made: a text whose only findings are wrong column
    // headers returns 0 with no errors listed.
    std::erase_if(findings,
                  [](const ValidationError& error) { return error.code == ErrorCode::WrongColumnHeader; });
    errors = CreateMsgErrorcodeList(*format, findings, true, true).release();
    tree = TreeHandle(parsed.tree.release());
    // Errors and tree have already been handed over, so a caller may find a partial tree beside
    // kNotRead.
    return findings.empty() ? 0 : Status::kNotRead;
}

int Zireru4Delegate::ValidateMsg(const MsgId* message, int flags, int, int first, int last,
                                 const MtfNode* tree, MSG_ERRORCODE_LIST_T*& errors, bool longNames,
                                 bool upperCaseNames) {
    RefreshStores();
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return Status::kNoDefinition;

    ValidationErrors findings;
    const ValidationOptions options{first, last, (flags & kCheckRequiredFields) != 0, longNames,
                                    upperCaseNames};
    // The tree comes from the caller, so there are no text locations to pass. The result is
    // ignored; findings show only in the error list, and the status is 0 either way.
    validateZireru4Message(*format, errors_, tree, findings, phrases_, options, nullptr);
    errors = CreateMsgErrorcodeList(*format, findings, flags & kReportAllErrors, false).release();
    return 0;
}

int Zireru4Delegate::ValidateBuffer(const MsgId* message, int flags, int, int, RAW_T text,
                                    MSG_ERRORCODE_LIST_T*& errors, bool, bool longNames, RAW_T&) {
    // Without a message the text is identified first. Id and tree are released on return, and the
    // status is that of the identification, not the plain 0 used below.
    if (!message) {
        MsgIdHandle id;
        TreeHandle tree;
        return IdentifyAndValidateMsg(text, flags, id.slot(), errors, tree, false);
    }

    RefreshStores();
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return Status::kNothingFound;

    ValidationErrors findings;
    const ParseResult parsed = ParseMessage({text.buffer, text.length}, *format, findings);
    // Without a tree but with findings the code goes on, skips validation and reports what the
    // parser found.
    if (!parsed.tree && findings.empty()) return Status::kNothingRead;
    if (parsed.tree) {
        const ValidationOptions options{0, 0, (flags & kCheckRequiredFields) != 0, longNames, false};
        validateZireru4Message(*format, errors_, parsed.tree.get(), findings, phrases_, options,
                               parsed.locations.get());
    }
    errors = CreateMsgErrorcodeList(*format, findings, flags & kReportAllErrors, true).release();
    return 0;
}

int Zireru4Delegate::ExtractBuffer(std::string_view text, const MsgId*, OptionalText& before,
                                   OptionalText& content, OptionalText& after, bool) {
    // Collected apart, so that a failure leaves the caller's three texts untouched.
    std::string parts[3];
    const int status = ExtractZireru4Buffer(text, parts[0], parts[1], parts[2]);
    if (status != 0) return status;
    before = std::move(parts[0]);
    content = std::move(parts[1]);
    after = std::move(parts[2]);
    return 0;
}

}  // namespace Dunex::Engine
