/*
 * Gathers the values that the set of a row must have. ForcedValuesOf walks the alternatives, asks
 * the index for one forced value per position, drops those that ForcesNothing recognises and puts
 * the message's identifier in place of the word for it. A last pass removes values behind a
 * repeated run.
 */
#include "legacy/message/grammar/forced_values.h"

#include <algorithm>
#include <string_view>

#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"

namespace Legacy {

namespace {

constexpr std::string_view kVariables[] = {"Month", "Year", "MONTH_NAME", "MFS_NAME"};

}  // namespace

// The beginning is enough and case matters: "Year 1" forces nothing, "YEAR" does.
bool ForcesNothing(std::string_view forced) {
    return std::ranges::any_of(kVariables, [&](auto name) { return Ascii::Trim(forced).starts_with(name); });
}

std::vector<ForcedValue> ForcedValuesOf(const Shared::DefinitionIndex& index, const Shared::IndexedSet& row) {
    std::vector<ForcedValue> values;
    if (!row.definition) return values;
    const Shared::SetDefinition& set = *row.definition;
    const auto isRepeated = [&](int position) {
        return position >= set.firstRepeated && position <= set.lastRepeated;
    };
    int last = 0;
    for (const Shared::FieldAlternative& field : set.alternatives) {
        // Alternatives of one position stand together. The first alone is asked, even when it
        // forces nothing.
        if (field.position == last) continue;
        last = field.position;
        const std::optional<std::string_view> forced = index.ForcedValue(row, field, row.position);
        if (!forced || ForcesNothing(*forced)) continue;
        const std::string_view value = Ascii::Trim(*forced);
        values.push_back({field.position, std::string(value == kMessageIdWord ? index.messageId : value)});
    }
    // Behind a repeated run nobody counts positions, unless a value of the run itself is forced.
    const bool isInRun =
        std::ranges::any_of(values, [&](const ForcedValue& v) { return isRepeated(v.position); });
    // With a run at 3 to 4 and values at 1 and 6, only the one at 1 stays.
    if (set.firstRepeated > 0 && !isInRun) {
        std::erase_if(values, [&](const ForcedValue& v) { return v.position > set.firstRepeated; });
    }
    return values;
}

}  // namespace Legacy
