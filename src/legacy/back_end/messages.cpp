#include <algorithm>
#include <optional>
#include <tuple>

#include <dunex/functions.h>

#include "api/plain/entry_list.h"
#include "api/plain/error_codes.h"
#include "legacy/back_end/legacy_back_end.h"
#include "legacy/back_end/with_message.h"
#include "runtime/ascii.h"
#include "runtime/xml_extent.h"

// Which message is a text, what does it say, and is it right?

namespace Dunex::Engine {

namespace {

Legacy::ValidateOptions OptionsOf(int options) {
    Legacy::ValidateOptions result;
    result.sequence = options & kCheckStructure;
    result.values = options & kCheckValues;
    result.rules = options & kCheckRules;
    return result;
}

/// The first message that the document can be read as: other classes may have one of the same name.
const MsgId& OwnerOf(std::string_view xml, const std::vector<MsgId>& candidates) {
    const auto fits = [&](const MsgId& candidate) {
        OwnedTree tree;
        std::vector<Finding> found;
        return WithMessage("OwnerOf", candidate, [&](const Legacy::OpenMessage& message) {
                   return Legacy::ParseXml(message, xml, false, found, tree);
               }) == 0;
    };
    if (candidates.size() == 1) return candidates.front();
    const auto owner = std::ranges::find_if(candidates, fits);
    return owner == candidates.end() ? candidates.front() : *owner;
}

}  // namespace

Answer<std::unique_ptr<MessageIdList>> LegacyBackEnd::IdentifyMsg(std::string_view text) {
    std::vector<MsgId> found;
    const int status = Legacy::IdentifyMessage(text, found);
    return {status, MakeIdList(std::move(found))};
}

/// The first message that the text fits without an error, else the one that it fits best; of equals the last.
MessageAnswer LegacyBackEnd::IdentifyAndValidateMsg(std::string_view text, int options, bool identifyOnly) {
    std::vector<MsgId> candidates;
    const int identified = Legacy::IdentifyMessage(text, candidates);
    if (identified == Status::kNotIdentified) return {identified};
    if (identifyOnly || BeginsAsXml(text)) {
        const MsgId& first = BeginsAsXml(text) ? OwnerOf(text, candidates) : candidates.front();
        return {.status = identified, .id = std::make_unique<MsgId>(first)};
    }

    Legacy::ValidateOptions checks = OptionsOf(options);
    checks.layout = LayoutFindings::Blanks;
    MessageAnswer best{Status::kNoTree};
    std::optional<std::tuple<bool, int, std::size_t>> least;
    for (const MsgId& candidate : candidates) {
        std::vector<Finding> found;
        bool isText = false;
        const int status =
            WithMessage("mtfss_IdentifyAndValidateMsg", candidate, [&](const Legacy::OpenMessage& message) {
                isText = !message.grammar.Index().binary;
                return isText ? Legacy::ValidateText(message, text, checks, found) : 0;
            });
        if (!isText || status != 0) continue;
        const std::size_t count = found.size();
        Errors errors = MakeRecords(found);  // the host gets all, also those that the grade leaves out
        const int grade = Legacy::GradeFindings(found, true, options & kReportWarnings);
        const std::tuple wrong(grade == Status::kNoTree, grade, count);
        if (least && wrong > *least) continue;
        least = wrong;
        best = {.status = grade, .id = std::make_unique<MsgId>(candidate), .errors = std::move(errors)};
        if (count == 0) break;
    }
    return best;
}

MessageAnswer LegacyBackEnd::ParseMsg(const MsgId* message, std::string_view text, int options, int firstSet,
                                      int lastSet, bool keepUnrecognised) {
    if (!message) return {Status::kNotRead};
    MessageAnswer answer;
    std::vector<Finding> found;
    answer.status = WithMessage("mtfss_ParseMsg", *message, [&](const Legacy::OpenMessage& open) {
        if (BeginsAsXml(Ascii::TrimLeft(text))) {
            answer.form = 'x';
            return Legacy::ParseXml(open, text, options & kBuildComponents, found, answer.tree);
        }
        if (open.grammar.Index().binary) {
            answer.form = 'b';
            return Legacy::ParseBinary(open, text, found, answer.tree);
        }
        answer.form = 't';
        return Legacy::ParseText(open, text,
                                 {.firstSet = firstSet,
                                  .lastSet = lastSet,
                                  .keepUnrecognised = keepUnrecognised,
                                  .buildComponents = (options & kBuildComponents) != 0,
                                  .reportWarnings = (options & kReportWarnings) != 0},
                                 found, answer.tree);
    });
    answer.errors = MakeRecords(found);
    return answer;
}

Answer<BackEnd::Errors> LegacyBackEnd::ValidateBuffer(const MsgId* message, std::string_view text,
                                                      int options, int firstSet, int lastSet, bool) {
    if (text.empty()) return {Status::kNothingRead};
    const bool isNamed = message;
    std::vector<MsgId> candidates;
    std::unique_ptr<MsgId> best;
    if (!message) {
        const int status = Legacy::IdentifyMessage(text, candidates);
        if (candidates.empty()) return {AsFailure(status)};
        if (candidates.size() > 1) best = IdentifyAndValidateMsg(text, options, false).id;
        message = best ? best.get() : &candidates.front();
    }
    Legacy::ValidateOptions checks = OptionsOf(options);
    checks.firstSet = firstSet;
    checks.lastSet = lastSet;
    checks.stopAtFirst = !(options & kReportAllErrors);
    std::vector<Finding> found;
    const int status = WithMessage("mtfss_ValidateBuffer", *message, [&](const Legacy::OpenMessage& open) {
        OwnedTree tree;  // of XML and binary messages, which are judged by what they say
        if (BeginsAsXml(Ascii::TrimLeft(text))) {
            if (Legacy::ParseXml(open, text, false, found, tree) != 0) return 0;
        } else if (open.grammar.Index().binary) {
            const auto behindHeader = isNamed ? std::nullopt : Legacy::ExtractMessage(text, message, true);
            const std::string_view bits = behindHeader ? behindHeader->content : text;
            const int read = Legacy::ParseBinary(open, bits, found, tree);
            if (read != 0) return found.empty() ? read : 0;
        } else if (Ascii::Trim(text).empty()) {
            return Status::kNothingRead;
        } else {
            const int read = Legacy::ValidateText(open, text, checks, found);
            // The other sets can be judged, too.
            checks.keepUnrecognised = std::ranges::any_of(
                found, [](const Finding& f) { return f.code == ErrorCode::SetNotInMessage; });
            if (!checks.keepUnrecognised) return read;
            return Legacy::ValidateText(open, text, checks, found);
        }
        return Legacy::ValidateTree(open, tree.get(), options, 0, firstSet, lastSet, found);
    });
    return {AsFailure(status), MakeRecords(found)};
}

Answer<BackEnd::Errors> LegacyBackEnd::ValidateMsg(const MsgId* message, const MtfNode* tree, int options,
                                                   int segmentStart, int firstSet, int lastSet, bool, bool) {
    if (!message) return {Status::kNoDefinition};
    std::vector<Finding> found;
    const int status = WithMessage("mtfss_ValidateMsg", *message, [&](const Legacy::OpenMessage& open) {
        return Legacy::ValidateTree(open, tree, options, segmentStart, firstSet, lastSet, found);
    });
    return {AsFailure(status), MakeRecords(found)};
}

Answer<MessageParts> LegacyBackEnd::ExtractBuffer(std::string_view text, const MsgId* message, bool binary) {
    const std::optional<Legacy::ExtractedParts> parts = Legacy::ExtractMessage(text, message, binary);
    if (!parts) return {binary ? 0 : Status::kNoText};
    return {0, {std::string(parts->before), std::string(parts->content), std::string(parts->after)}};
}

}  // namespace Dunex::Engine
