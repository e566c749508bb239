#pragma once

#include <memory>
#include <optional>
#include <string>

#include <dunex/identifiers.h>
#include <dunex/plain_types.h>

#include "api/plain/ownership.h"
#include "api/plain/status.h"
#include "api/tree/owned_tree.h"

// What back-ends answer. Some results count beside a failing status, too.

namespace Dunex::Engine {

/// No text is not an empty one.
using OptionalText = std::optional<std::string>;

/// A status, see status.h, and what was found.
template <class Result> struct Answer {
    int status = Status::kNothingFound;
    Result result = {};
};

/// About a text.
struct MessageAnswer {
    int status = 0;
    std::unique_ptr<MsgId> id = {};  ///< for a text that was to be identified
    Owned<MSG_ERRORCODE_LIST_T> errors = {};
    OwnedTree tree = {};
    char form = 0;  ///< of the text, see FormatMsg
};

struct MessageParts {
    OptionalText before = {}, content = {}, after = {};
};

struct WrittenMessage {
    std::string text = {};
    bool lineTooLong = false;
};

struct DeepDefinition {
    Owned<MESSAGE_DEFINITION_T> message = {};
    Owned<SET_DEFINITION_LIST_T> sets = {};
};

/// Lists of equal length.
struct LegalValues {
    Owned<TEXT_LIST_T> codes = {}, items = {}, explanations = {};
};

}  // namespace Dunex::Engine
