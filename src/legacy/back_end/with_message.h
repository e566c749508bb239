#pragma once

#include <type_traits>
#include <vector>

#include "api/back_end/answers.h"
#include "api/plain/error_codes.h"
#include "legacy/catalogue/files/frame.h"
#include "legacy/message/processing.h"

// Frames of operations: on a catalogue, or on one message of it.

namespace Dunex::Engine {

/// `work` answers a status.
template <class Work> int WithMessage(const char* operation, const MsgId& id, Work work) {
    return Legacy::WithCatalogue(operation, id.zoroId, [&](const Legacy::Catalogue& catalogue) {
        const auto* const stored = catalogue.FindMessage(id.mtfId, id.className);
        return work(Legacy::OpenMessage(catalogue, Legacy::Require(stored, Status::kNoMessage)));
    });
}

/// The answer is what `make` returns, or the status of the NoAnswer that it throws.
template <class Make> auto AnswerOf(const char* operation, std::string_view catalogueId, Make make) {
    Answer<std::invoke_result_t<Make, const Legacy::Catalogue&>> answer;
    answer.status = Legacy::WithCatalogue(operation, catalogueId, [&](const Legacy::Catalogue& catalogue) {
        answer.result = make(catalogue);
        return 0;
    });
    return answer;
}
template <class Make> auto AnswerOf(const char* operation, const MsgId& id, Make make) {
    Answer<std::invoke_result_t<Make, const Legacy::OpenMessage&>> answer;
    answer.status = WithMessage(operation, id, [&](const Legacy::OpenMessage& message) {
        answer.result = make(message);
        return 0;
    });
    return answer;
}

/// What cannot be looked at must not pass as right: exports throw for negative statuses only.
constexpr int AsFailure(int status) {
    return status > 0 ? -status : status;
}
template <class Result> Answer<Result> AsFailure(Answer<Result> answer) {
    return {AsFailure(answer.status), std::move(answer.result)};
}

inline Owned<MSG_ERRORCODE_LIST_T> MakeRecords(const std::vector<Finding>& found) {
    ListBuilder<MSG_ERRORCODE_LIST_T> records;
    for (const Finding& finding : found) AppendFinding(records, finding);
    return Owned<MSG_ERRORCODE_LIST_T>(records.Take());
}

}  // namespace Dunex::Engine
