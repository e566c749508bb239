#pragma once

#include <functional>
#include <optional>
#include <string>

#include <dunex/plain_types.h>

#include "shared/error_texts/error_texts.h"

namespace Shared {

/// How a host wants an error worded. The names are those of GenerateErrorDesc.
struct SentenceOptions {
    bool useElementName = false;
    bool keepCase = false;
    bool longText = false;
    bool placeholders = false;  ///< the sentence has {1} to {4} in place of names, which `values` receives
    char*** values = nullptr;
};

/// Words the rule that a message breaks.
using RuleWriter = std::function<std::string(const std::string& rule, const RuleWording&)>;

/// The error in English; nothing when its code has no text. The names in the record get the case that the
/// sentence shows.
std::optional<std::string> DescribeError(MSG_ERRORCODE_LIST_T& error, const MESSAGE_DEFINITION_T* definition,
                                         const ErrorTexts& texts, const SentenceOptions& options,
                                         const RuleWriter& describeRule);

}  // namespace Shared
