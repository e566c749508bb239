#pragma once

#include <cstddef>

#include "api/plain/error_codes.h"
#include "legacy/message/fields/content.h"
#include "legacy/message/text/parsed_message.h"

namespace Legacy {

/// A field as one of the entries of a position.
struct Candidate {
    int entry = 0;               ///< 0: no entry is left for the field
    std::size_t descriptor = 0;  ///< length of a descriptor that still stands in the value
    bool isWhole = false;        ///< what looks like a descriptor is a part of the value
    bool isMissing = false;      ///< it must have a value
    ContentFit fit = {};

    bool IsWrong() const { return fit.code != ErrorCode::None; }
    bool IsRight() const { return !IsWrong() && !isMissing; }
};

/// The field at the position that begins with the entry `first`. Of its alternatives the first right one
/// counts, of composite fields that with most components; else the one that comes closest.
Candidate JudgeField(const ValueRules& rules, const SetGrammar& set, const ParsedField& field, int first);

}  // namespace Legacy
