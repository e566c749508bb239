#include "api/plain/error_codes.h"

#include "runtime/text_codec.h"

namespace {

bool IsAboutRule(ErrorCode code) {
    return code == ErrorCode::BrokenRule || code == ErrorCode::BrokenAcnRule ||
           code == ErrorCode::UndecidedAcnRule;
}

}  // namespace

void AppendFinding(ListBuilder<MSG_ERRORCODE_LIST_T>& records, const Finding& finding) {
    MSG_ERRORCODE_LIST_T& record = records.Append();
    record.code = static_cast<int>(finding.code);
    record.line = finding.line;
    record.column = finding.column;
    record.end_column = finding.end_column;
    CopyText(record.segment_name, finding.segment_name);
    CopyText(record.set_name, finding.set_name);
    CopyText(record.element_name, finding.element_name);
    record.missing_set = finding.missing_set;
    record.segment = finding.segment;
    record.set_ordinal = finding.set_ordinal;
    record.field_number = finding.field_number;
    record.component_number = finding.component_number;
    record.condition =
        IsAboutRule(finding.code) ? NewText(finding.condition) : NewTextOrNull(finding.condition);
    record.set_number = finding.set_number;
    record.detail = NewTextOrNull(finding.detail);
    record.min_length = finding.min_length;
    record.max_length = finding.max_length;
    record.lower_bound = NewTextOrNull(finding.lower_bound);
    record.upper_bound = NewTextOrNull(finding.upper_bound);
    record.invalid_characters = NewTextOrNull(finding.invalid_characters);
}
