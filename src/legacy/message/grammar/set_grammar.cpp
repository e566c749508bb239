/*
 * Works out which entry of a set may follow which. Entries are alternatives, and several can share
 * a position. At construction, FindFollowers condenses them into how many positions may be passed
 * over, where a run repeats from and which position is the last required one. MayFollow then only
 * compares positions.
 */
#include "legacy/message/grammar/set_grammar.h"

#include <algorithm>
#include <string_view>

#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/text/legacy_text.h"

namespace Legacy {

std::vector<std::string_view> ColumnHeadsOf(const Shared::SetDefinition& set) {
    if (!set.IsColumnar() || set.columnHeader.empty()) return {};
    // The first character of the header is the separator, so an empty header must be turned away
    // before.
    return SplitColumnHeads(set.columnHeader, set.columnHeader.front());
}

SetGrammar::SetGrammar(const Catalogue& catalogue, const Model::Set& set)
    : definition_(*FindSetDefinition(catalogue, set)), set_(&set) {
    FindFollowers();
}

SetGrammar::SetGrammar(const Shared::SetDefinition& definition) : definition_(definition) {
    FindFollowers();
}

const Model::Field* SetGrammar::FieldOf(int entry) const {
    // Entries count from 1, so 0 must not be passed.
    return set_ ? set_->alternatives[static_cast<std::size_t>(entry) - 1].field.get() : nullptr;
}

int SetGrammar::FreeTextPosition() const {
    const bool endsWithText = IsFreeTextSet(definition_.type) && definition_.firstRepeated == 0;
    // A set without counted positions still gives 1, as 0 says that there is no such text.
    return endsWithText ? std::max(1, definition_.positionCount) : 0;
}

void SetGrammar::FindFollowers() {
    occurrences_.push_back(' ');
    int last = 0;
    for (const Shared::FieldAlternative& entry : definition_.alternatives) {
        const bool counts = std::string_view("RMOCSrmocs").find(entry.occurrence) != std::string_view::npos;
        // An unknown letter takes over the occurrence before it: 'R', '-', 'O' becomes R, R, O.
        occurrences_.push_back(counts ? entry.occurrence : occurrences_.back());
        last = std::max(last, entry.position);
    }

    // The last entry of a position says whether a set may end before it, the first one whether it may be
    // passed over.
    positions_.resize(static_cast<std::size_t>(last) + 2);
    // Both lists have one element behind the last position, so that a look ahead stays inside and
    // a run at the very end is closed.
    std::vector<int> repeatStart(positions_.size());
    for (int entry = 1; entry <= EntryCount(); ++entry) {
        const auto position = static_cast<std::size_t>(PositionOf(entry));
        const bool isLast = entry == LastAlternative(entry);
        const bool isRequired = Shared::IsRequired(Occurrence(entry));
        if (isLast && isRequired) lastRequired_ = PositionOf(entry);
        const int group = Entry(entry).group;
        repeatStart[position] = group > 0 && group <= EntryCount() ? PositionOf(group) : 0;
        hasChoices_ = hasChoices_ || Shared::MayBePassedOver(Occurrence(entry)) ||
                      (group != 0 && group != Entry(EntryCount()).group);
    }
    // Backwards, so that the counts add up: if 2 and 3 may be passed over but 4 may not, 3 gets 1
    // and 2 gets 2.
    for (int entry = EntryCount(); entry > 0; --entry) {
        const auto position = static_cast<std::size_t>(PositionOf(entry));
        const bool isFirst = PositionOf(entry - 1) != PositionOf(entry);
        if (isFirst && Shared::MayBePassedOver(Occurrence(entry)))
            positions_[position].passable = positions_[position + 1].passable + 1;
    }
    // A run ends where its start changes. For one from 2 to 4, position 5 has start 0, so 4 gets
    // repeatFrom 2.
    for (std::size_t position = 1; position < positions_.size(); ++position) {
        const int started = repeatStart[position - 1];
        if (repeatStart[position] != started) positions_[position - 1].repeatFrom = started;
    }
}

// For `next` 0 it tells whether the set may end. The only way back is from the end of a run to its
// start. Ahead from 1 to 4, two positions are skipped, so `passable` of position 2 must be at
// least 2.
bool SetGrammar::MayFollow(int entry, int next) const {
    const int from = PositionOf(entry);
    const int to = PositionOf(next);
    if (next == 0) return from >= lastRequired_;
    if (to <= from) return to != 0 && positions_[static_cast<std::size_t>(from)].repeatFrom == to;
    return to - from - 1 <= positions_[static_cast<std::size_t>(from) + 1].passable;
}

}  // namespace Legacy
