#include "zireru4/convert/errors.h"

#include <algorithm>
#include <iterator>

#include "runtime/text_codec.h"
#include "zireru4/message/error_codes.h"

namespace Zireru4 {
namespace {

using Definition::ValueResult;

/// What hosts get in MSG_ERRORCODE_LIST_T for the code of a finding.
constexpr struct {
    std::uint32_t code;
    int exported;
} kExportedCodes[] = {
    {ErrorCode::SetNotTerminated, 5},
    {ErrorCode::TextBehindSet, 3},
    {ErrorCode::BlanksBehindSet, 6},
    {ErrorCode::EmptyLine, 1},
    {ErrorCode::NoFieldMarker, 8},
    {ErrorCode::EmptyField, 12},
    {ErrorCode::NoIdentifier, 34},  // and NarrativeOutOfPlace
    {ErrorCode::UnknownSet, 4},
    {ErrorCode::SetOutOfPlace, 34},
    {ErrorCode::SegmentOutOfPlace, 34},
    {ErrorCode::WrongColumnHeader, 23},
    {ErrorCode::MissingSet, 30},
    {ErrorCode::MissingSetOfChoice, 31},
    {ErrorCode::MissingSegment, 32},
    {ErrorCode::MissingSegmentOfChoice, 33},
    {ErrorCode::AssignedValueMissing, 20},
    {ErrorCode::FieldBehindLast, 12},
    {ErrorCode::WrongDescriptor, 13},
    {ErrorCode::NotLeftJustified, 25},
    {ErrorCode::BrokenRule, 35},
    {ErrorCode::LineTooLong, 2},
    {ErrorCode::TooManyFields, 11},
    {ErrorCode::NotRightJustified, 26},
    {ErrorCode::TooManyGroups, 51},
    {ErrorCode::TooFewGroups, 52},
    {ErrorCode::TooManySets, 54},
    {ErrorCode::TooFewSets, 53},
    {ErrorCode::TooManySegments, 56},
    {ErrorCode::TooFewSegments, 55},
    {ErrorCode::EmptyGroup, 57},
    {ErrorCode::NoInitialSet, 29},
    {ErrorCode::LeadingBlank, 58},
    {ErrorCode::TrailingBlank, 59},
    {ErrorCode::UnrecognisedSet, 60},
    {CodeOf(ValueResult::NoMatch), 38},
    {CodeOf(ValueResult::CompositeTooLong), 16},
    {CodeOf(ValueResult::CompositeTooShort), 15},
    {CodeOf(ValueResult::NoFormat), 12},
    {CodeOf(ValueResult::OutOfRange), 61},
    {CodeOf(ValueResult::NotInList), 62},
    {CodeOf(ValueResult::LengthOutOfBounds), 63},
    {CodeOf(ValueResult::WrongFixedLength), 64},
    {CodeOf(ValueResult::OnlyUpperCaseMatches), 65},
    {CodeOf(ValueResult::IllegalCharacters), 66},
};

/// 0 for a code that hosts do not know.
int TranslateErrorCode(std::uint32_t code) {
    const auto row = std::find_if(std::begin(kExportedCodes), std::end(kExportedCodes),
                                  [&](const auto& each) { return each.code == code; });
    return row == std::end(kExportedCodes) ? 0 : row->exported;
}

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

    if (error.code == ErrorCode::BrokenRule)
        record.condition = NewText(error.detail ? error.detail->rule : "");
    if (error.detail) CopyDetail(*error.detail, record);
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

}  // namespace Zireru4
