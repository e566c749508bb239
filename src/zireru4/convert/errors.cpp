#include "zireru4/convert/errors.h"

#include <ranges>

#include "api/plain/error_codes.h"

namespace Zireru4 {
namespace {

/// More than anybody reads. A text of millions of damaged lines has a finding for each.
constexpr std::size_t kMostFindings = 10'000;

/// Names the segment, the set and the place in it.
void NamePlace(const Definition::SegmentComponent& component, Finding& finding) {
    if (component.IsSegmentStructure()) {
        finding.segment_name = component.name;
        finding.set_name = component.name;
    } else {
        if (component.IsInNestedSegment()) {
            finding.segment_name = component.alternative->parentSegment->name;
        }
        finding.set_name = component.GetSetFormatName();
    }
    finding.element_name = component.name;
}

/// What the message has where its definition has no place.
void NameText(const ValidationError& error, Finding& finding) {
    const std::string_view text = error.detail ? std::string_view(error.detail->text) : std::string_view();
    const std::string line = error.node ? error.node->GetText() : "";
    finding.set_name = text;
    finding.element_name = line.empty() ? text : line;
}

void CopyDetail(const ErrorDetail& detail, Finding& finding) {
    finding.detail = detail.descriptor;
    finding.min_length = static_cast<int>(detail.minimumLength);
    finding.max_length = static_cast<int>(detail.maximumLength);
    finding.lower_bound = detail.minimum;
    finding.upper_bound = detail.maximum;
    finding.invalid_characters = detail.illegalCharacters;
}

Finding CreateFinding(const Definition::MessageFormat& format, const ValidationError& error,
                      bool withoutMissingSets) {
    Finding finding;
    finding.code = error.code;
    finding.line = static_cast<int>(error.location.line);
    finding.column = static_cast<int>(error.location.column);
    finding.end_column = static_cast<int>(error.location.column + error.location.length);

    const int number = static_cast<int>(error.automatNumber);
    finding.set_number = number;
    if (const Definition::SegmentComponent* component = format.FindSegmentComponent(number)) {
        NamePlace(*component, finding);
    } else {
        NameText(error, finding);
    }

    finding.segment = static_cast<int>(error.segmentStart);
    if (!IsAboutMissingPart(error)) {
        finding.set_ordinal = static_cast<int>(error.setOrdinal);
    } else if (!withoutMissingSets) {
        finding.missing_set = number;
    }
    finding.field_number = static_cast<int>(error.fieldOrdinal);
    finding.component_number = static_cast<int>(error.componentNumber);

    if (error.detail) CopyDetail(*error.detail, finding);
    if (error.detail && error.code == ErrorCode::BrokenRule) finding.condition = error.detail->rule;
    return finding;
}

}  // namespace

Owned<MSG_ERRORCODE_LIST_T> CreateMsgErrorcodeList(const Definition::MessageFormat& format,
                                                   const ValidationErrors& errors, bool allErrors,
                                                   bool withoutMissingSets) {
    ListBuilder<MSG_ERRORCODE_LIST_T> records;
    for (const ValidationError& error : errors | std::views::take(allErrors ? kMostFindings : 1))
        AppendFinding(records, CreateFinding(format, error, withoutMissingSets));
    return Owned<MSG_ERRORCODE_LIST_T>(records.Take());
}

}  // namespace Zireru4
