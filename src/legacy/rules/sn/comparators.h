#pragma once

#include <iterator>
#include <optional>
#include <string_view>

#include "legacy/rules/sn/rule.h"
#include "shared/error_texts/error_texts.h"

namespace Legacy {

/// What is to know about a comparison: its written form, and its phrases where a rule demands it and where it
/// is a condition. Some have none there.
struct SnComparator {
    std::string_view written;
    std::optional<Shared::TextRow> demand, condition;
};

/// In the order of SnComparison.
inline constexpr SnComparator kSnComparators[] = {
    {"A", Shared::TextRow::IsAssigned, {}},
    {"=", Shared::TextRow::MustEqual, Shared::TextRow::Equals},
    {"!=", Shared::TextRow::MustNotEqual, Shared::TextRow::DoesNotEqual},
    {">", Shared::TextRow::MustBeGreater, Shared::TextRow::IsGreater},
    {"<", Shared::TextRow::MustBeLess, Shared::TextRow::IsLess},
    {"@=", Shared::TextRow::MustEqual, Shared::TextRow::Equals},
    {"@!", Shared::TextRow::MustNotEqual, Shared::TextRow::DoesNotEqual},
    {"@>", Shared::TextRow::MustBeGreater, Shared::TextRow::IsGreater},
    {"@<", Shared::TextRow::MustBeLess, Shared::TextRow::IsLess},
    {"?<", Shared::TextRow::MustBeShorter, {}},
    {"", {}, {}},
};
static_assert(std::size(kSnComparators) == static_cast<std::size_t>(SnComparison::None) + 1);

constexpr const SnComparator& ComparatorOf(SnComparison comparison) {
    return kSnComparators[static_cast<std::size_t>(comparison)];
}

}  // namespace Legacy
