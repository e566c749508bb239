/*
 * Picks out the rules that give a field its value unconditionally; a condition or a subscript
 * other than Every yields nothing.
 */
#include "zireru4/sn/syntax/assignment.h"

#include <algorithm>

namespace Zireru4::SN {

namespace {

// A missing subscript counts as Every, but Every combined with other bits does not.
bool IsEvery(const std::optional<Subscript>& subscript) {
    return !subscript || subscript->type == Subscript::Every;
}

bool MeansEveryOccurrence(const Path& path) {
    return IsEvery(path.set->subscript) && IsEvery(path.set->fieldGroupSubscript) &&
           std::ranges::all_of(path.segments, IsEvery, &Segment::subscript);
}

}  // namespace

std::optional<Assignment> ExtractAssignment(const Rule& rule) {
    const Expression& statement = rule.statement;
    // The kind is tested first, because MeansEveryOccurrence dereferences the set.
    if (statement.kind != Expression::Kind::Assignment || rule.condition ||
        !MeansEveryOccurrence(statement.path))
        return std::nullopt;
    const Set& set = *statement.path.set;
    return Assignment{static_cast<std::int32_t>(set.number), set.field->number,
                      statement.value.substr(1, statement.value.size() - 2)};
}

}  // namespace Zireru4::SN
