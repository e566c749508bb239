#include "zireru4/store/definition/rule_check.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>

#include "api/plain/special_sets.h"

namespace Zireru4::Definition {

namespace {

/// Whether the statement is false where its place does not occur.
bool AsksForOccurrence(const SN::Expression& statement) {
    if (statement.kind == SN::Expression::Kind::Occurrence) return statement.reqPro != SN::ReqPro::Prohibited;
    if (statement.kind != SN::Expression::Kind::Comparison) return false;
    if (statement.comparator == SN::Comparator::OccursMoreThan) return true;
    const auto mayBeZero = [](const SN::RightOperand& operand) {
        return operand.path || operand.value.find_first_of("123456789") == operand.value.npos;
    };
    return statement.comparator == SN::Comparator::OccursTimes &&
           std::ranges::none_of(statement.rightOperands, mayBeZero);
}

bool Includes(const SN::Segment& named, std::uint32_t number) {
    if (named.numbers.empty()) return named.first <= number && number <= named.last;
    return std::ranges::find(named.numbers, number) != named.numbers.end();
}

/// Rules call a segment by the set that opens it, and one that begins with a segment by its own number.
bool IsCalled(const SegmentStructure& segment, const SN::Segment& named) {
    for (const Ref<Alternative>& alternative : segment.alternatives) {
        bool isRequired = alternative->IsRequired();
        for (const Ref<SegmentComponent>& component : alternative->components) {
            const SetFormatPosition* const set = component->AsSetPosition();
            const int number = set ? set->setSequenceNumber : segment.automatNumber;
            if (Includes(named, static_cast<std::uint32_t>(number))) return true;
            isRequired = isRequired || component->required;
        }
        if (isRequired) return false;
    }
    return false;
}

bool CanHold(const SetFormatPosition& position, const SN::Set& set) {
    if (static_cast<std::uint32_t>(position.setSequenceNumber) != set.number) return false;
    const SetFormat& format = *position.setFormat;
    if (set.field) return format.GetFieldFormatPosition(static_cast<int>(set.field->number)) != nullptr;
    return !set.fieldGroupSubscript || format.FirstGroupPositionIndex() != -1;
}

/// Whether a path leads from a segment, or from the message, to a place.
bool CanHold(const SegmentStructure& segment, std::span<const SN::Segment> inside,
             const std::optional<SN::Set>& set) {
    if (inside.empty() && !set) return true;
    return std::ranges::any_of(segment.alternatives, [&](const Ref<Alternative>& alternative) {
        return std::ranges::any_of(alternative->components, [&](const Ref<SegmentComponent>& component) {
            if (inside.empty())
                return component->AsSetPosition() && CanHold(*component->AsSetPosition(), *set);
            const SegmentStructure* const next = component->AsSegment();
            return next && IsCalled(*next, inside.front()) && CanHold(*next, inside.subspan(1), set);
        });
    });
}

bool CanHold(const SegmentStructure& message, const SN::Path& place) {
    const bool isAnywhere = place.set && place.set->number >= kUnrecognisedSet;  // such as amplifications
    return isAnywhere || CanHold(message, place.segments, place.set);
}

bool CanHoldAll(const SegmentStructure& message, const SN::Expression& expression) {
    const auto isThere = [&](const SN::RightOperand& operand) {
        return !operand.path || CanHold(message, *operand.path);
    };
    if (expression.parts.empty())
        return CanHold(message, expression.path) && std::ranges::all_of(expression.rightOperands, isThere);
    return std::ranges::all_of(expression.parts,
                               [&](const SN::Expression& part) { return CanHoldAll(message, part); });
}

}  // namespace

bool AsksForTheImpossible(const SN::Rule& rule, const SegmentStructure& message) {
    return AsksForOccurrence(rule.statement) && !CanHold(message, rule.statement.path);
}

bool NamesTheImpossible(const SN::Rule& rule, const SegmentStructure& message) {
    return !CanHoldAll(message, rule.statement) || (rule.condition && !CanHoldAll(message, *rule.condition));
}

}  // namespace Zireru4::Definition
