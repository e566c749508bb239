#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>

#include "api/plain/error_codes.h"
#include "zireru4/message/node_locations.h"

namespace Zireru4 {

/// What a finding says besides its place. Most findings have none of it.
struct ErrorDetail {
    std::string rule = {};        ///< the English text of a violated rule
    std::string text = {};        ///< what the message has at the place
    std::string descriptor = {};  ///< of a field
    std::uint32_t minimumLength = 0;
    std::uint32_t maximumLength = 0;
    std::string maximum = {};
    std::string minimum = {};
    std::string illegalCharacters = {};
};

/// A problem of a message.
struct ValidationError {
    ErrorCode code = ErrorCode::None;
    NodeLocation location = {};
    std::uint32_t setOrdinal = 0;    ///< counts the sets of the message
    std::uint32_t segmentStart = 0;  ///< ordinal of the set that opens the segment
    std::uint32_t automatNumber = 0;
    std::uint32_t fieldOrdinal = 0;
    std::uint32_t componentNumber = 0;
    const Dunex::Engine::MtfNode* node = nullptr;
    std::shared_ptr<const ErrorDetail> detail = {};  ///< null: nothing to add
    bool isAboutLayout = false;                      ///< the text is cut or joined, and its reader goes on
};

/// True for a missing set or segment: the finding has the number of what is missing, and no set ordinal.
bool IsAboutMissingPart(const ValidationError& error);

/// Grows without being copied: a broken text can have millions of findings.
using ValidationErrors = std::deque<ValidationError>;

// For findings of the text alone.
void AddLineError(ValidationErrors& errors, ErrorCode code, NodeLocation location);
void AddLayoutError(ValidationErrors& errors, ErrorCode code, NodeLocation location);
void AddTextError(ValidationErrors& errors, ErrorCode code, NodeLocation location, std::string text);

/// Takes out what hosts of an operation do not get.
void KeepLayoutFindings(ValidationErrors& errors, LayoutFindings kept);

}  // namespace Zireru4
