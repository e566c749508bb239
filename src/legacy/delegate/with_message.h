#pragma once

#include <vector>

#include "api/back_end/answers.h"
#include "api/plain/error_codes.h"
#include "legacy/catalogue/files/frame.h"
#include "legacy/message/processing.h"

namespace Dunex::Engine {

constexpr int kUnknownMessage = 4;

/// The frame of an operation on one message.
template <class Work> int WithMessage(const char* operation, const MsgId& id, Work work) {
    return Legacy::WithCatalogue(operation, id.zoroId, [&](const Legacy::Catalogue& catalogue) {
        const Legacy::Model::Message* const stored = catalogue.Root().messages.Find(id.mtfId, id.className);
        if (!stored) return kUnknownMessage;
        return work(Legacy::OpenMessage(catalogue, *stored));
    });
}

/// What cannot be looked at must not pass as right: exports throw for negative statuses only.
constexpr int AsFailure(int status) {
    return status > 0 ? -status : status;
}

inline Owned<MSG_ERRORCODE_LIST_T> MakeRecords(const std::vector<Finding>& found) {
    ListBuilder<MSG_ERRORCODE_LIST_T> records;
    for (const Finding& finding : found) AppendFinding(records, finding);
    return Owned<MSG_ERRORCODE_LIST_T>(records.Take());
}

}  // namespace Dunex::Engine
