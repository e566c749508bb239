#include "zireru4/convert/errors.h"

#include <algorithm>
#include <iterator>

#include "runtime/text_codec.h"
#include "zireru4/message/error_codes.h"

namespace Zireru4 {
namespace {

constexpr int kBrokenRule = 35;  // exported

/// Names the segment, the set and the place in it.
void NamePlace(const Definition::SegmentComponent& component, MSG_ERRORCODE_LIST_T& record) {
    if (component.IsSegmentStructure()) {
        CopyText(record.segment_name, component.name);
        CopyText(record.set_name, component.name);
    } else {
        if (component.IsInNestedSegment()) {
            CopyText(record.segment_name, component.alternative->parentSegment->name);
        }
        CopyText(record.set_name, component.GetSetFormatName());
    }
    CopyText(record.element_name, component.name);
}

/// What the message has where its definition has no place.
void NameText(const ValidationError& error, MSG_ERRORCODE_LIST_T& record) {
    const std::string_view text = error.detail ? std::string_view(error.detail->text) : std::string_view();
    const std::string line = error.node ? error.node->GetText() : "";
    CopyText(record.set_name, text);
    CopyText(record.element_name, line.empty() ? text : line);
}

void CopyDetail(const ErrorDetail& detail, MSG_ERRORCODE_LIST_T& record) {
    record.detail = NewTextOrNull(detail.descriptor);
    record.min_length = static_cast<int>(detail.minimumLength);
    record.max_length = static_cast<int>(detail.maximumLength);
    record.lower_bound = NewTextOrNull(detail.minimum);
    record.upper_bound = NewTextOrNull(detail.maximum);
    record.invalid_characters = NewTextOrNull(detail.illegalCharacters);
}

}  // namespace

Owned<MSG_ERRORCODE_LIST_T> CreateMsgErrorcodeList(const Definition::MessageFormat& format,
                                                   const ValidationErrors& errors, bool allErrors,
                                                   bool withoutMissingSets) {
    ListBuilder<MSG_ERRORCODE_LIST_T> records;
    for (const ValidationError& error : errors) {
        CreateErrorRecord(format, error, withoutMissingSets, records.Append());
        if (!allErrors) break;
    }
    return Owned<MSG_ERRORCODE_LIST_T>(records.Take());
}

void CreateErrorRecord(const Definition::MessageFormat& format, const ValidationError& error,
                       bool withoutMissingSets, MSG_ERRORCODE_LIST_T& record) {
    record.code = TranslateErrorCode(error.code);
    record.line = static_cast<int>(error.location.line);
    record.column = static_cast<int>(error.location.column);
    record.end_column = static_cast<int>(error.location.column + error.location.length);

    const int number = static_cast<int>(error.productionNumber);
    record.set_number = number;
    if (const Definition::SegmentComponent* component = format.FindSegmentComponent(number)) {
        NamePlace(*component, record);
    } else {
        NameText(error, record);
    }

    record.segment = static_cast<int>(error.segmentStart);
    if (!IsSpecialCode(error)) {
        record.set_ordinal = static_cast<int>(error.setOrdinal);
    } else if (!withoutMissingSets) {
        record.missing_set = number;
    }
    record.field_number = static_cast<int>(error.fieldOrdinal);
    record.component_number = static_cast<int>(error.componentNumber);

    if (record.code == kBrokenRule) record.condition = NewText(error.detail ? error.detail->rule : "");
    if (error.detail) CopyDetail(*error.detail, record);
}

int TranslateErrorCode(std::uint32_t code) {
    const auto row = std::find_if(std::begin(kExportedCodes), std::end(kExportedCodes),
                                  [&](const ExportedCode& each) { return each.code == code; });
    return row == std::end(kExportedCodes) ? 0 : row->exported;
}

}  // namespace Zireru4
