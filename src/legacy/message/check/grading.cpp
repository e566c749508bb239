#include <algorithm>
#include <iterator>

#include "api/plain/error_codes.h"
#include "legacy/message/processing.h"

namespace Legacy {

namespace {

struct Grade {
    ErrorCode code;
    int level;               ///< 3 the message cannot be read, 2 sets are missing or out of order, 1 the rest
    bool isWarning = false;  ///< hosts get it only when they ask for warnings
};

/// Findings that are not here only a validation reports.
constexpr Grade kGrades[] = {
    {ErrorCode::EmptyLine, 3},
    {ErrorCode::TextBehindSet, 3},
    {ErrorCode::UnknownSet, 3},
    {ErrorCode::NoFieldMarker, 3},
    {ErrorCode::TooManyFields, 3},
    {ErrorCode::SetNotInMessage, 3},
    {ErrorCode::NoInitialSet, 2},
    {ErrorCode::MissingSet, 2},
    {ErrorCode::MissingSegment, 2},
    {ErrorCode::SetOutOfPlace, 2},
    {ErrorCode::SetNotTerminated, 1},
    {ErrorCode::WrongDescriptor, 1},
    {ErrorCode::IllegalCompositeValue, 1},
    {ErrorCode::LineTooLong, 1, true},
    {ErrorCode::BlanksBehindSet, 1, true},
    {ErrorCode::FieldTooShort, 1, true},
    {ErrorCode::FieldTooLong, 1, true},
    {ErrorCode::WrongFirstColumnLine, 1, true},
    {ErrorCode::WrongColumnHeader, 1, true},
    {ErrorCode::WrongColumnLayout, 1, true},
    {ErrorCode::NotLeftJustified, 1, true},
    {ErrorCode::NotRightJustified, 1, true},
    {ErrorCode::NotJustified, 1, true},
    {ErrorCode::UnrecognisedSet, 1, true},
};

}  // namespace

void KeepLayoutFindings(std::vector<Finding>& found, LayoutFindings kept) {
    std::erase_if(found, [&](const Finding& finding) {
        return finding.isAboutLayout && !Includes(kept, finding.code);
    });
}

int GradeFindings(std::vector<Finding>& found, bool keepCompositeValues, bool reportWarnings) {
    int level = 0;
    std::erase_if(found, [&](const Finding& finding) {
        const Grade* const grade = std::ranges::find(kGrades, finding.code, &Grade::code);
        const bool isComposite = finding.code == ErrorCode::IllegalCompositeValue;
        if (grade == std::end(kGrades) || (isComposite && !keepCompositeValues)) return true;
        level = std::max(level, grade->level);
        return grade->isWarning && !reportWarnings;
    });
    constexpr int kStatuses[] = {0, Status::kOnlyWarnings, Status::kInvalid, Status::kNoTree};
    return kStatuses[level];
}

}  // namespace Legacy
