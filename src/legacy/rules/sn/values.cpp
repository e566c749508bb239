/*
 * Compares two values, be they texts of fields, counts or operands of a rule, and works out
 * whether fields fit on a line. `CompareValues` first settles missing data, then chooses between
 * numbers, ids and patterns. The order of these steps matters, since the later ones rely on what
 * the earlier ones have sent away. A comparison that makes no sense is undecided rather than
 * violated.
 */
#include "legacy/rules/sn/values.h"

#include <algorithm>
#include <string>

#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/text_numbers.h"

namespace Legacy {

namespace {

bool CompareNumbers(double left, SnComparison comparison, double right) {
    switch (comparison) {
    case SnComparison::Unequal:
    case SnComparison::CountUnequal:
        return left != right;
    case SnComparison::Greater:
    case SnComparison::CountGreater:
        return left > right;
    case SnComparison::Less:
    case SnComparison::CountLess:
        return left < right;
    // Takes in `Assigned` too. Equality is exact, without any tolerance.
    default:
        return left == right;
    }
}

/// A star stands for any text, and quotes for nothing.
bool MatchesPattern(std::string_view value, std::string_view literal) {
    std::string pattern(literal);
    std::erase(pattern, '"');
    std::size_t at = 0, next = 0;
    std::size_t star = std::string::npos, taken = 0;  // the last star, and up to where it has taken the value
    while (at < value.size()) {
        if (next < pattern.size() && pattern[next] == '*') {
            star = next++;
            taken = at;
        } else if (next < pattern.size() && pattern[next] == value[at]) {
            ++next;
            ++at;
        } else if (star != std::string::npos) {
            // For "XAAB" and "X*AB" the star first takes nothing and fails at the second A, then
            // takes one A, and the rest fits.
            next = star + 1;
            at = ++taken;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*', next) == std::string::npos;
}

bool HasId(std::string_view fieldId, const SnValue& ids) {
    const std::size_t slash = fieldId.find('/');
    return slash != std::string_view::npos && ToInt32(fieldId) == ids.number &&
           ToInt32(fieldId.substr(slash + 1)) == ids.secondId;
}

}  // namespace

SnValue::SnValue(const SnOperand& operand)
    : kind(operand.kind), number(operand.kind == SnOperandKind::FieldId ? operand.firstId : operand.value),
      secondId(operand.secondId), offset(operand.offset), text(operand.text) {}

double SnValue::Number(char decimalPoint) const {
    if (kind == SnOperandKind::Number) return number;
    // With a comma as decimal point "12,5E3" is cut to "12,5" and read as 12.5. A copy is needed
    // because `text` is only a view.
    std::string digits(Ascii::Trim(text.substr(0, text.find_first_of("eE"))));  // messages write no exponents
    std::ranges::replace(digits, decimalPoint, '.');
    return ToDouble(digits);
}

SnState CompareValues(const SnValue& left, SnComparison comparison, const SnValue& right,
                      const Shared::DefinitionIndex& index) {
    const bool namesId = right.kind == SnOperandKind::FieldId;
    // Only the text of a field can lack data; literals, ids and counts pass.
    const auto hasData = [&](const SnValue& side) {
        return side.kind != SnOperandKind::Item || HasData(side.text, index);
    };
    // An assignment goes on without data, so that the marker can be compared as text. Against a
    // field id even that is undecided.
    if (!(hasData(left) && hasData(right)) && (namesId || comparison != SnComparison::Assigned))
        return SnState::Undecided;

    // One number is enough to make the comparison numeric: a count of 2 equals the text "2".
    const bool areNumbers = left.kind == SnOperandKind::Number || right.kind == SnOperandKind::Number;
    const bool asksForOrder = comparison == SnComparison::Greater || comparison == SnComparison::Less;
    if (areNumbers || (asksForOrder && right.kind == SnOperandKind::Item)) {
        const char point = index.decimalPoint;
        return StateOf(CompareNumbers(left.Number(point), comparison, right.Number(point)));
    }
    if (asksForOrder || right.kind == SnOperandKind::Remaining) return SnState::Undecided;
    const bool isEqual = namesId ? HasId(left.fieldId, right)
                                 : MatchesPattern(Ascii::Trim(left.text), Ascii::Trim(right.text));
    return StateOf(isEqual == (comparison != SnComparison::Unequal));
}

SnState FitsOnLine(const SnElement& field, int offset, const SnMessage& message) {
    const CLASS_DEFINITION_T& messageClass = message.Index().classDefinition;
    const Shared::SetDefinition* set = message.Index().FindSet(field.item.row)->definition;
    const bool isTable = set && set->IsColumnar();  // only texts pad its columns
    std::size_t used = 0;
    for (int place = 0; place < field.firstField; ++place) {
        const SnField& before = message.Set(field.firstSet).fields[static_cast<std::size_t>(place)];
        const std::string_view value = Ascii::Trim(before.value);
        // In a table "AB" padded to four characters counts 1 + 2 = 3, elsewhere 1 + 4 = 5.
        used += 1 + CountCharacters(isTable ? value : before.value);
        const std::string_view descriptor =
            before.definition ? before.definition->descriptor : std::string_view();
        // A descriptor takes up room only beside a value with data.
        if (!descriptor.empty() && HasData(value, message.Index())) used += 1 + CountCharacters(descriptor);
    }
    // Signed on both sides, so that a negative offset does not wrap round.
    return StateOf(static_cast<std::int64_t>(used) <= std::int64_t{messageClass.max_line_length} + offset);
}

}  // namespace Legacy
