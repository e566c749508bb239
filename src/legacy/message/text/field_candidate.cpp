#include "legacy/message/text/field_candidate.h"

#include <algorithm>

#include "legacy/text/legacy_text.h"

namespace Legacy {

namespace {

/// How close a value with this error has come to its field.
int Weight(ErrorCode code, int bonus) {
    constexpr struct {
        ErrorCode code;
        int weight;
    } kWeights[] = {
        {ErrorCode::FieldTooShort, 11},         {ErrorCode::FieldTooLong, 12},
        {ErrorCode::WrongFieldLength, 13},      {ErrorCode::IllegalCombination, 14},
        {ErrorCode::ValueOutOfRange, 15},       {ErrorCode::IllegalValue, 16},
        {ErrorCode::IllegalCompositeValue, 17}, {ErrorCode::WrongChecksum, 20},
        {ErrorCode::NotLeftJustified, 24},      {ErrorCode::NotRightJustified, 25},
        {ErrorCode::NotJustified, 26},          {ErrorCode::WrongDescriptor, 30},  // nothing else is wrong
    };
    const auto found = std::ranges::find(kWeights, code, [](const auto& row) { return row.code; });
    return found == std::end(kWeights) ? 0 : found->weight + bonus;
}

/// Too short for one alternative and too long for another is simply the wrong length.
ErrorCode Join(ErrorCode known, ErrorCode next) {
    const auto areBoth = [&](ErrorCode a, ErrorCode b) {
        return (known == a && next == b) || (known == b && next == a);
    };
    if (areBoth(ErrorCode::FieldTooShort, ErrorCode::FieldTooLong)) return ErrorCode::WrongFieldLength;
    if (areBoth(ErrorCode::NotLeftJustified, ErrorCode::NotRightJustified)) return ErrorCode::NotJustified;
    return ErrorCode::None;
}

/// Finds the place of what is wrong with a value in the lines that it was joined from.
void PlaceInLines(std::string_view lines, std::size_t before, ContentFit& fit) {
    std::size_t left = before + static_cast<std::size_t>(fit.column), begin = 0, end;
    while ((end = std::min(lines.find('\n', begin), lines.size())) < lines.size() && left >= end - begin) {
        left -= end - begin;
        begin = end + 1;
        ++fit.line;
    }
    fit.column = static_cast<int>(fit.line == 0 ? left - before : left);
    fit.length = std::min(fit.length, static_cast<int>(end - begin - left));
}

Candidate JudgeEntry(const ValueRules& rules, const SetGrammar& set, const ParsedField& field, int entry) {
    Candidate result{.entry = entry};
    const std::string_view known = set.Entry(entry).descriptor;
    std::string_view value = field.ValueAs(set.Entry(entry).kind);
    const char marker = BehindDescriptors(rules.messageClass.descriptorMarker);
    const bool standsInValue = field.descriptor.empty() && !known.empty() && value.starts_with(known) &&
                               value.substr(known.size()).starts_with(marker);
    if (standsInValue) {
        result.descriptor = known.size();
        value.remove_prefix(known.size() + 1);
    }
    result.fit = FitToEntry(rules, set, entry, value, standsInValue ? known : field.descriptor);
    const bool isJoined = !field.valueInOneLine.empty() && !IsFreeTextField(set.Entry(entry).kind);
    if (isJoined && result.IsWrong())
        PlaceInLines(field.value, field.valueInOneLine.size() - value.size(), result.fit);
    if (result.fit.code == ErrorCode::EmptyField) {
        result.isMissing = true;
        result.fit.code = ErrorCode::None;
    }
    return result;
}

Candidate JudgeAlternatives(const ValueRules& rules, const SetGrammar& set, const ParsedField& field,
                            int first) {
    Candidate best;
    const int last = set.LastAlternative(first);
    for (int entry = first; entry <= last; ++entry) {
        Candidate next = JudgeEntry(rules, set, field, entry);
        // A descriptor that no alternative has says more than what is wrong with the value.
        if (entry == last && next.IsWrong() && !field.descriptor.empty() && next.fit.bonus == 0)
            next.fit.code = ErrorCode::WrongDescriptor;
        if (best.entry == 0) {
            best = std::move(next);
        } else if (!next.IsWrong()) {
            if (best.IsWrong() || next.fit.components.size() > best.fit.components.size())
                best = std::move(next);
        } else if (best.IsWrong()) {
            const ErrorCode joined = Join(best.fit.code, next.fit.code);
            const bool isCloser =
                Weight(next.fit.code, next.fit.bonus) > Weight(best.fit.code, best.fit.bonus);
            const bool isJoined = joined != ErrorCode::None && next.fit.bonus >= best.fit.bonus;
            if (isJoined || isCloser) best = std::move(next);
            if (isJoined) best.fit.code = joined;
        }
    }
    return best;
}

}  // namespace

Candidate JudgeField(const ValueRules& rules, const SetGrammar& set, const ParsedField& field, int first) {
    Candidate best = JudgeAlternatives(rules, set, field, first);
    if (best.IsRight() || field.descriptor.empty()) return best;
    ParsedField whole = field;
    whole.TakeDescriptorIntoValue();
    Candidate other = JudgeAlternatives(rules, set, whole, first);
    if (!other.IsRight()) return best;
    other.isWhole = true;
    return other;
}

}  // namespace Legacy
