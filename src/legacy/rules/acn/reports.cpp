/*
 * Writes a broken rule's error to the log, under the source position where it was thrown.
 */
#include "legacy/rules/acn/reports.h"

#include "runtime/log.h"
#include "runtime/positional_format.h"
#include "runtime/source_location.h"

namespace Legacy {

void Report(const AcnRuleError& error, std::string_view messageId, int ruleNumber) {
    const std::string text = FormatPositional(error.text, error.expression);
    // The length goes along because a string_view need not end in a null.
    Log_WriteAt(Here(error.place), "In %.*s rule %d: %s", static_cast<int>(messageId.size()),
                messageId.data(), ruleNumber, text.c_str());
}

}  // namespace Legacy
