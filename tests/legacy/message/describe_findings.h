#pragma once

#include <string>
#include <vector>

#include "api/plain/error_codes.h"

/// Findings as "20 line 3 TIME.1, 34 line 4 SHIP": number, line, set and field.
inline std::string Describe(const std::vector<Finding>& found) {
    std::string text;
    for (const Finding& finding : found) {
        text += (text.empty() ? "" : ", ") + std::to_string(static_cast<int>(finding.code)) + " line " +
                std::to_string(finding.line) + ' ' + finding.set_name;
        if (finding.field_number) text += '.' + std::to_string(finding.field_number);
    }
    return text;
}
