#include <algorithm>
#include <optional>

#include "api/plain/error_codes.h"
#include "legacy/message/processing.h"

namespace Legacy {

namespace {

/// How much a finding says against the message: 3 it cannot be read, 2 sets are missing or out of order, 1
/// something is wrong with a set. Nothing for those that only a validation reports.
std::optional<int> LevelOf(ErrorCode code, bool keepCompositeValues) {
    switch (code) {
    case ErrorCode::EmptyLine:
    case ErrorCode::TextBehindSet:
    case ErrorCode::UnknownSet:
    case ErrorCode::SetNotTerminated:
    case ErrorCode::IllegalCharacter:
    case ErrorCode::NoFieldMarker:
    case ErrorCode::TooManyFields:
    case ErrorCode::SetNotInMessage:
        return 3;
    case ErrorCode::NoInitialSet:
    case ErrorCode::MissingSet:
    case ErrorCode::MissingSegment:
    case ErrorCode::SetOutOfPlace:
        return 2;
    case ErrorCode::WrongDescriptor:
        return 1;
    case ErrorCode::IllegalCompositeValue:
        return keepCompositeValues ? std::optional(1) : std::nullopt;
    default:
        return std::nullopt;
    }
}

/// Findings that count, but that hosts get only when they ask for warnings.
bool IsWarning(ErrorCode code) {
    switch (code) {
    case ErrorCode::LineTooLong:
    case ErrorCode::BlanksBehindSet:
    case ErrorCode::FieldTooShort:
    case ErrorCode::FieldTooLong:
    case ErrorCode::WrongFirstColumnLine:
    case ErrorCode::WrongColumnHeader:
    case ErrorCode::WrongColumnLayout:
    case ErrorCode::NotLeftJustified:
    case ErrorCode::NotRightJustified:
    case ErrorCode::NotJustified:
    case ErrorCode::NotOnSameLine:
    case ErrorCode::NotOnNextLine:
    case ErrorCode::UnrecognisedSet:
        return true;
    default:
        return false;
    }
}

}  // namespace

void KeepLayoutFindings(std::vector<Finding>& found, LayoutFindings kept) {
    if (kept == LayoutFindings::All) return;
    std::erase_if(found, [&](const Finding& finding) {
        const bool isBlank = finding.code == ErrorCode::BlanksBehindSet;
        return finding.isAboutLayout && !(isBlank && kept == LayoutFindings::Blanks);
    });
}

int GradeFindings(std::vector<Finding>& found, bool keepCompositeValues, bool reportWarnings) {
    int level = 0;
    std::erase_if(found, [&](const Finding& finding) {
        const bool isWarning = IsWarning(finding.code);
        const std::optional<int> own = isWarning ? 1 : LevelOf(finding.code, keepCompositeValues);
        level = std::max(level, own.value_or(0));
        return isWarning ? !reportWarnings : !own;
    });
    constexpr int kStatuses[] = {0, Status::kOnlyWarnings, Status::kInvalid, Status::kNoTree};
    return kStatuses[level];
}

}  // namespace Legacy
