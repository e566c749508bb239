#include "zireru4/sn/syntax/assignment.h"

#include <algorithm>

namespace Zireru4::SN {

namespace {

bool IsEvery(const std::shared_ptr<Subscript>& subscript) {
    return !subscript || subscript->type == Subscript::Every;
}

bool MeansEveryOccurrence(const Path& path) {
    return IsEvery(path.set->subscript) && IsEvery(path.set->fieldGroupSubscript) &&
           std::all_of(path.segments.begin(), path.segments.end(),
                       [](const auto& segment) { return IsEvery(segment->subscript); });
}

}  // namespace

std::optional<Assignment> ExtractAssignment(const Rule& rule) {
    const auto* assignment = dynamic_cast<const AssignmentExpression*>(rule.statement.get());
    if (!assignment || rule.condition || !MeansEveryOccurrence(*assignment->path)) return std::nullopt;

    const Set& set = *assignment->path->set;
    return Assignment{static_cast<std::int32_t>(set.number), set.field->number,
                      assignment->value.substr(1, assignment->value.size() - 2)};
}

}  // namespace Zireru4::SN
