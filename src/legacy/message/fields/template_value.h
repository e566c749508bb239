#pragma once

#include <string_view>
#include <vector>

#include "legacy/message/fields/content.h"

namespace Legacy {

struct TemplateParts {
    struct Error {
        int element;  ///< from 1
        ErrorCode code;
    };

    std::vector<std::string_view> parts;  ///< one for each element; one that is not there is empty
    std::vector<Error> errors;
};

/// Cuts the value of a field with a template into its elements, so that as few as possible are wrong. Among
/// equally good ways the longest first elements win.
TemplateParts CutTemplate(const ValueRules& rules, const Model::Field& field, std::string_view value);

}  // namespace Legacy
