#include <utility>

#include <dunex/functions.h>

#include "api/plain/entry_list.h"
#include "api/plain/error_codes.h"
#include "api/plain/status.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/convert/errors.h"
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
    int status = Status::kNoTree;
    bool isValid = false;

    /// A text may be several messages. The earlier one stays when both have as many findings.
    bool IsBetterThan(const Judgement& earlier) const {
        if (isValid || !earlier.parsed.tree) return true;
        return parsed.tree && findings.size() < earlier.findings.size();
    }
};

}  // namespace

Answer<std::unique_ptr<MessageIdList>> Zireru4BackEnd::IdentifyMsg(std::string_view text) {
    std::vector<MsgId> found;
    IdentifyMessage(text, baselines_, found);

    return {found.empty() ? Status::kNotIdentified : 0, MakeIdList(std::move(found))};
}

MessageAnswer Zireru4BackEnd::IdentifyAndValidateMsg(std::string_view text, int options, bool) {
    return Judge(text, options, LayoutFindings::Blanks);
}

MessageAnswer Zireru4BackEnd::Judge(std::string_view text, int options, LayoutFindings layout) {
    const auto judge = [&](const MsgId& id, const MessageFormat& format) {
        Judgement result{id, &format, {}, {}};
        result.parsed = ParseMessage(text, format, result.findings);
        KeepLayoutFindings(result.findings, layout);
        if (!result.parsed.tree) return result;

        const bool hasParseErrors = !result.findings.empty();
        ValidationOptions checks;
        checks.reportEmptyRequiredFields = true;
        result.isValid = ValidateMessage(format, result.parsed.tree.get(), result.findings, phrases_, checks,
                                         result.parsed.locations.get());
        result.status = hasParseErrors            ? Status::kOnlyWarnings
                        : result.findings.empty() ? 0
                                                  : Status::kInvalid;
        return result;
    };

    std::vector<MsgId> candidates;
    IdentifyMessage(text, baselines_, candidates);
    Judgement best;
    for (const MsgId& candidate : candidates) {
        const MessageFormat* format = LocateMessageFormat(candidate);
        if (!format) continue;
        Judgement judged = judge(candidate, *format);
        if (judged.IsBetterThan(best)) best = std::move(judged);
        if (best.isValid) break;
    }

    MessageAnswer answer{best.status, std::make_unique<MsgId>(best.id)};
    if (best.id.mtfId.empty()) {
        answer.status = Status::kNotIdentified;
        return answer;
    }
    answer.errors = CreateMsgErrorcodeList(*best.format, best.findings, options & kReportAllErrors, true);
    answer.tree = std::move(best.parsed.tree);
    return answer;
}

MessageAnswer Zireru4BackEnd::ParseMsg(const MsgId* message, std::string_view text, int, int firstSet,
                                       int lastSet, bool keepUnrecognised) {
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return {Status::kNotRead};

    ValidationErrors findings;
    ParseResult parsed = ParseMessage(text, *format, findings, {firstSet, lastSet, keepUnrecognised});
    KeepLayoutFindings(findings, LayoutFindings::None);
    std::erase_if(findings,
                  [](const ValidationError& error) { return error.code == ErrorCode::WrongColumnHeader; });
    MessageAnswer answer{findings.empty() ? 0 : Status::kNotRead};
    answer.errors = CreateMsgErrorcodeList(*format, findings, true, true);
    answer.tree = std::move(parsed.tree);
    answer.form = parsed.form == MessageForm::Xml ? 'x' : 't';
    return answer;
}

Answer<BackEnd::Errors> Zireru4BackEnd::ValidateMsg(const MsgId* message, const MtfNode* tree, int options,
                                                    int, int firstSet, int lastSet, bool longNames,
                                                    bool upperCaseNames) {
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return {Status::kNoDefinition};

    ValidationErrors findings;
    const ValidationOptions checks{firstSet, lastSet, (options & kCheckRequiredFields) != 0, longNames,
                                   upperCaseNames};
    ValidateMessage(*format, tree, findings, phrases_, checks, nullptr);
    return {0, CreateMsgErrorcodeList(*format, findings, options & kReportAllErrors, false)};
}

Answer<BackEnd::Errors> Zireru4BackEnd::ValidateBuffer(const MsgId* message, std::string_view text,
                                                       int options, int, int, bool longNames) {
    if (!message) {
        MessageAnswer answer = Judge(text, options, LayoutFindings::All);
        return {answer.status, std::move(answer.errors)};
    }

    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return {Status::kNoDefinition};

    ValidationErrors findings;
    const ParseResult parsed = ParseMessage(text, *format, findings);
    if (!parsed.tree && findings.empty()) return {Status::kNothingRead};
    if (parsed.tree) {
        const ValidationOptions checks{0, 0, (options & kCheckRequiredFields) != 0, longNames, false};
        ValidateMessage(*format, parsed.tree.get(), findings, phrases_, checks, parsed.locations.get());
    }
    return {0, CreateMsgErrorcodeList(*format, findings, options & kReportAllErrors, true)};
}

Answer<MessageParts> Zireru4BackEnd::ExtractBuffer(std::string_view text, const MsgId* message, bool) {
    const auto identify = [&](std::string_view found) {
        const Definition::Standard* const named = message ? StandardOf(*message) : nullptr;
        if (named) return named;
        std::vector<MsgId> candidates;
        IdentifyMessage(found, baselines_, candidates);
        return candidates.empty() ? nullptr : StandardOf(candidates.front());
    };
    const std::optional<ExtractedParts> parts = ExtractMessage(text, identify);
    if (!parts) return {Status::kNoText};
    return {0, {std::string(parts->before), std::string(parts->content), std::string(parts->after)}};
}

}  // namespace Dunex::Engine
