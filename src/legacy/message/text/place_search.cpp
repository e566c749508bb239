#include "legacy/message/text/place_search.h"

#include <algorithm>
#include <limits>

namespace Legacy {

// ---- Stands

int NumberedStands::NumberOf(const Stand& stand) {
    if (stand.used.empty()) return stand.row;
    const auto [known, isNew] = numbers_.try_emplace(stand, 0);
    if (isNew) {
        others_.push_back(&known->first);
        known->second = grammar_.RowCount() + static_cast<int>(others_.size());
    }
    return known->second;
}

int NumberedStands::RowOf(int stand) const {
    const int other = stand - grammar_.RowCount();
    return other > 0 ? others_[static_cast<std::size_t>(other - 1)]->row : stand;
}

bool NumberedStands::HasCome(int row, int stand) const {
    const int other = stand - grammar_.RowCount();
    if (other <= 0) return false;
    return std::ranges::any_of(others_[static_cast<std::size_t>(other - 1)]->used,
                               [&](const auto& used) { return std::ranges::find(used, row) != used.end(); });
}

NumberedStands::Move NumberedStands::GoTo(int row, int stand, std::size_t way) {
    const int from = RowOf(stand);
    if (from == stand && !grammar_.IsInFreeOrder(from) && !grammar_.IsInFreeOrder(row)) {
        const Step* step = grammar_.StepBetween(from, row);
        return {step ? row : kNone, step};
    }
    const auto [known, isNew] = moves_.try_emplace(std::uint64_t{static_cast<std::uint32_t>(stand)} << 32 |
                                                   static_cast<std::uint32_t>(row));
    std::vector<Move>& moves = known->second;
    if (isNew) {
        const Stand before = from == stand
                                 ? Stand{from, {}}
                                 : *others_[static_cast<std::size_t>(stand - grammar_.RowCount() - 1)];
        Stand next = before;
        while (const std::optional<Step> step =
                   grammar_.GoTo(row, next, moves.empty() ? 0 : moves.back().step->leave + 1)) {
            if (!moves.empty()) moves.back().hasOther = true;
            moves.push_back({NumberOf(next), &steps_.emplace_back(*step)});
            next = before;
        }
    }
    return way < moves.size() ? moves[way] : Move();
}

// ---- The search

PlaceSearch::PlaceSearch(const MessageGrammar& grammar, const std::vector<SearchedSet>& sets,
                         const MessagePart& part, bool isBeginning)
    : grammar_(grammar), sets_(sets), part_(part), isBeginning_(isBeginning), stands_(grammar) {
    const Stand first = part.first > 1 ? grammar.StandBefore(part.first) : Stand();
    AddNode(-1, {0, stands_.NumberOf(first)});
    FindLimits();
}

void PlaceSearch::FindLimits() {
    limits_.assign(sets_.size() + 1, std::numeric_limits<int>::max());
    for (std::size_t set = sets_.size(); set-- > 0;) {
        const int behind = limits_[set + 1];
        int& limit = limits_[set];
        limit = sets_[set].outside ? behind : 0;
        const std::vector<int>& rows = *sets_[set].rows;
        for (std::size_t i = rows.size(); i-- > 0 && rows[i] > limit;) {
            if (rows[i] >= part_.first && rows[i] <= part_.last &&
                grammar_.FirstRowBehind(rows[i]) <= behind) {
                limit = rows[i];
            }
        }
    }
}

bool PlaceSearch::CanAscend(std::size_t& unplaced) const {
    int from = grammar_.FirstRowBehind(stands_.RowOf(FirstStand()));
    if (limits_.front() >= from) return true;
    // Sets that can stand outside do so, and the others take the lowest rows.
    for (unplaced = 0; unplaced < sets_.size(); ++unplaced) {
        const SearchedSet& set = sets_[unplaced];
        if (set.outside) continue;
        const auto row = std::ranges::lower_bound(*set.rows, std::max(from, part_.first));
        if (row == set.rows->end() || *row > part_.last) break;
        from = grammar_.FirstRowBehind(*row);
    }
    return false;
}

bool PlaceSearch::Find() {
    return Begin(0, 0, nullptr);
}

bool PlaceSearch::FindAgreeing(const Agrees& agrees) {
    disagreements_.clear();
    return Begin(0, 0, &agrees);
}

std::size_t PlaceSearch::FindLeastWrong() {
    std::ranges::stable_sort(disagreements_, std::greater(), &Disagreement::set);
    for (const Disagreement& row : disagreements_) {
        if (Begin(row.set + 1, row.node, nullptr)) return row.set;
    }
    return sets_.size();
}

bool PlaceSearch::FindNext(const Agrees& agrees) {
    if (visits_.empty()) return false;
    const SearchedSet& last = sets_[firstVisited_ + visits_.size() - 1];
    if (visits_.back().candidate >= last.rows->size() + (last.outside ? 1 : 0)) return false;
    for (Visit& visit : visits_) visit.isDeadEnd = false;
    return Run(&agrees);
}

bool PlaceSearch::Begin(std::size_t set, int node, const Agrees* agrees) {
    visits_.assign(1, Visit{node});
    firstVisited_ = set;
    return Run(agrees);
}

bool PlaceSearch::Run(const Agrees* agrees) {
    while (!visits_.empty()) {
        const std::size_t set = firstVisited_ + visits_.size() - 1;
        if (set < sets_.size()) {
            TryNextRow(set, agrees);
        } else if (FindEnd(agrees)) {
            return true;
        }
    }
    return false;
}

/// All sets have rows: the message is found when it may end there.
bool PlaceSearch::FindEnd(const Agrees* agrees) {
    const int node = visits_.back().node;
    const int stand = StandBehind(node);
    visits_.pop_back();
    if (MayEnd(stand)) {
        found_ = node;
        return true;
    }
    Refuse(sets_.size(), 0, node);
    DeadEnds(agrees).insert(Key(sets_.size(), stand));
    return false;
}

/// Tries the last visited set at its next row. Goes on to the set behind it when that is allowed, and back to
/// the one before it when there is no further row.
void PlaceSearch::TryNextRow(std::size_t number, const Agrees* agrees) {
    Visit& visit = visits_.back();
    const SearchedSet& set = sets_[number];
    const int stand = StandBehind(visit.node);
    const int from = grammar_.FirstRowBehind(stands_.RowOf(stand));
    if (visit.candidate == 0) {
        const int first = std::max(from, part_.first);
        visit.candidate =
            static_cast<std::uint32_t>(std::ranges::lower_bound(*set.rows, first) - set.rows->begin());
    }
    const bool isOutside = visit.candidate == set.rows->size() && set.outside;
    if (visit.candidate >= set.rows->size() && !isOutside) {
        if (visit.isDeadEnd) DeadEnds(agrees).insert(Key(number, stand));
        visits_.pop_back();
        return;
    }

    const int row = isOutside ? set.outside : (*set.rows)[visit.candidate];
    const int behind = isOutside ? from : grammar_.FirstRowBehind(row);
    if (behind > limits_[number + 1] || (!isOutside && row > part_.last)) {
        ++visit.candidate;
        return;
    }
    const NumberedStands::Move move =
        isOutside ? NumberedStands::Move{stand} : stands_.GoTo(row, stand, visit.way);
    visit.way = move.hasOther ? visit.way + 1 : 0;
    visit.candidate += !move.hasOther;
    if (move.stand == NumberedStands::kNone) return Refuse(number, row, visit.node);

    const std::uint64_t next = Key(number + 1, move.stand);
    if (deadEnds_.contains(next)) return;
    const int before = visit.node;
    const FoundRow found{row, move.stand, move.step};
    if (agrees && !isOutside && !(*agrees)(number, row)) {
        disagreements_.push_back({number, AddNode(before, found)});
    } else if (!agrees || !deadWithValues_.contains(next)) {
        visits_.push_back({AddNode(before, found)});
    }
}

/// A part of a message may also end where the definition goes on behind it.
bool PlaceSearch::MayEnd(int stand) {
    if (isBeginning_ || stands_.GoTo(0, stand).step) return true;
    for (int row = part_.last + 1; !part_.isWhole && row <= grammar_.RowCount(); ++row) {
        if (!grammar_.Index().FindSet(row)->segmentEnd && stands_.GoTo(row, stand).step) return true;
    }
    return false;
}

void PlaceSearch::Refuse(std::size_t set, int row, int node) {
    if (HasRefused() && set <= furthest_.set) return;
    furthest_ = {set, row};
    furthestNode_ = node;
}

int PlaceSearch::AddNode(int before, const FoundRow& found) {
    nodes_.push_back({before, found});
    return static_cast<int>(nodes_.size()) - 1;
}

std::vector<FoundRow> PlaceSearch::Rows() const {
    std::vector<FoundRow> rows;
    for (int node = found_ >= 0 ? found_ : furthestNode_; node > 0;
         node = nodes_[static_cast<std::size_t>(node)].before) {
        rows.push_back(nodes_[static_cast<std::size_t>(node)].found);
    }
    std::ranges::reverse(rows);
    return rows;
}

}  // namespace Legacy
