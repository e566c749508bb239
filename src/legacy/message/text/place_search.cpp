#include "legacy/message/text/place_search.h"

#include <algorithm>
#include <cassert>
#include <limits>
#include <tuple>
#include <utility>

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

Stand NumberedStands::StandOf(int stand) const {
    const int other = stand - grammar_.RowCount();
    return other > 0 ? *others_[static_cast<std::size_t>(other - 1)] : Stand{stand, {}};
}

int NumberedStands::RowOf(int stand) const {
    const int other = stand - grammar_.RowCount();
    return other > 0 ? others_[static_cast<std::size_t>(other - 1)]->row : stand;
}

bool NumberedStands::HasCome(int row, int stand) const {
    const int other = stand - grammar_.RowCount();
    if (other <= 0) return false;
    return std::ranges::any_of(others_[static_cast<std::size_t>(other - 1)]->used,
                               [&](const auto& used) { return std::ranges::binary_search(used, row); });
}

NumberedStands::Move NumberedStands::GoTo(int row, int stand, std::size_t way) {
    const int from = RowOf(stand);
    if (from == stand && !grammar_.IsInFreeOrder(from) && !grammar_.IsInFreeOrder(row)) {
        const Step* step = grammar_.StepBetween(from, row);
        return {step ? row : kNone, row, false, step};
    }
    if (moves_.size() <= static_cast<std::size_t>(stand)) moves_.resize(static_cast<std::size_t>(stand) + 1);
    std::vector<Move>& moves = moves_[static_cast<std::size_t>(stand)];
    auto known = std::ranges::lower_bound(moves, row, {}, &Move::row);
    if (known == moves.end() || known->row != row) {
        const Stand before = StandOf(stand);
        std::vector<Move> ways;
        for (int leave = 0;; leave = ways.back().step->leave + 1) {
            Stand next = before;
            const std::optional<Step> step = grammar_.GoTo(row, next, leave);
            if (!step) break;
            if (!ways.empty()) ways.back().hasOther = true;
            ways.push_back({NumberOf(next), row, false, &*steps_.insert(*step).first});
        }
        if (ways.empty()) ways.push_back({kNone, row});
        known = moves.insert(known, ways.begin(), ways.end());
    }
    known += static_cast<std::ptrdiff_t>(way);
    return *known;
}

// ---- What may come next

PlaceSearch::PlaceSearch(const MessageGrammar& grammar, std::span<const SearchedSet> sets,
                         const MessagePart& part, const Agrees& agrees, bool isBeginning)
    : grammar_(grammar), sets_(sets), part_(part), agrees_(agrees), stands_(grammar),
      firstStand_(stands_.NumberOf(part.first > 1 ? grammar.StandBefore(part.first) : Stand())),
      anyValues_{false, isBeginning, sets.size(), std::vector(sets.size() + 1, NumberedStands::kNone)},
      rightValues_{true, isBeginning, sets.size(), anyValues_.open} {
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
            if (IsWithinLimits(set, rows[i])) limit = rows[i];
        }
    }
}

bool PlaceSearch::IsWithinLimits(std::size_t set, int row) const {
    return part_.first <= row && row <= part_.last && grammar_.FirstRowBehind(row) <= limits_[set + 1];
}

std::optional<std::size_t> PlaceSearch::FirstWithoutRow() const {
    int from = grammar_.FirstRowBehind(stands_.RowOf(firstStand_));
    if (limits_.front() >= from) return std::nullopt;
    // Sets that can stand outside do so, and the others take the lowest rows.
    for (std::size_t i = 0; i < sets_.size(); ++i) {
        if (sets_[i].outside) continue;
        const auto row = std::ranges::lower_bound(*sets_[i].rows, std::max(from, part_.first));
        if (row == sets_[i].rows->end() || *row > part_.last) return i;
        from = grammar_.FirstRowBehind(*row);
    }
    return sets_.size();
}

std::size_t PlaceSearch::FirstCandidate(std::size_t set, int stand) const {
    const int first = grammar_.FirstRowBehind(stands_.RowOf(stand));
    return static_cast<std::size_t>(std::ranges::lower_bound(*sets_[set].rows, first) -
                                    sets_[set].rows->begin());
}

/// Goes to the next row that the definition allows: from `begin` on, then before it, and last "outside the
/// rows". Where several ways lead to a row, each call takes another one.
std::optional<FoundRow> PlaceSearch::NextRow(std::size_t set, Visit& visit, int begin) {
    const std::vector<int>& rows = *sets_[set].rows;
    const std::size_t first = FirstCandidate(set, visit.stand), count = rows.size() - first;
    const auto start = static_cast<std::size_t>(std::ranges::lower_bound(rows, begin) - rows.begin());
    while (visit.tried < count) {
        const std::size_t candidate = std::max(start, first) + visit.tried;
        const int row = rows[candidate < rows.size() ? candidate : candidate - count];
        NumberedStands::Move move;
        if (IsWithinLimits(set, row)) move = stands_.GoTo(row, visit.stand, visit.way);
        visit.way = move.hasOther ? visit.way + 1 : 0;
        visit.tried += !move.hasOther;
        if (move.stand != NumberedStands::kNone) return FoundRow{row, move.stand, move.step};
    }
    if (visit.tried++ > count || !sets_[set].outside) return std::nullopt;
    if (grammar_.FirstRowBehind(stands_.RowOf(visit.stand)) > limits_[set + 1]) return std::nullopt;
    return FoundRow{sets_[set].outside, visit.stand, nullptr};
}

/// A part of a message may also end where the definition goes on behind it.
bool PlaceSearch::MayEnd(int stand) {
    if (stands_.GoTo(0, stand).step) return true;
    for (int row = part_.last + 1; !part_.isWhole && row <= grammar_.RowCount(); ++row) {
        if (!grammar_.Index().FindSet(row)->segmentEnd && stands_.GoTo(row, stand).step) return true;
    }
    return false;
}

// ---- Can the others be placed?

/// So many rows may lead to dead ends behind members of free-order groups. Sixteen segments that open with
/// the same set need 28 million for a right message.
constexpr std::size_t kMostTries = 32'000'000;

bool PlaceSearch::CanPlace(Question& question, std::size_t set, int stand) {
    if (question.IsOpen(set, stand)) return true;
    if (question.deadEnds.contains(Key(set, stand))) return false;
    if (question.tries > kMostTries) return false;
    std::vector<Visit> way{{stand}};
    while (!way.empty()) {
        const std::size_t number = set + way.size() - 1;
        const int from = way.back().stand;
        question.furthest = std::max(question.furthest, number);
        const bool isEnd = number == question.end && (question.isBeginning || MayEnd(from));
        if (isEnd || question.IsOpen(number, from)) {
            for (std::size_t i = 0; i < way.size(); ++i) question.Open(set + i, way[i].stand);
            return true;
        }
        // Best to where the others are known to find places. Else most messages go on behind the last row.
        const int known = number < question.end ? question.open[number + 1] : NumberedStands::kNone;
        const int begin = known != NumberedStands::kNone ? stands_.RowOf(known) : stands_.RowOf(from) + 1;
        const auto nextRow = [&] { return NextRow(number, way.back(), begin); };
        std::optional<FoundRow> next = number < question.end ? nextRow() : std::nullopt;
        while (next && (HasBetterRow(question, number, from, *next) || !MayTake(question, number, *next)))
            next = nextRow();
        if (next) {
            way.push_back({next->stand});
        } else {
            if (question.tries > kMostTries) return false;
            question.deadEnds.insert(Key(number, from));
            if (stands_.RowOf(from) != from) question.tries += way.back().tried;
            way.pop_back();
        }
    }
    return false;
}

/// False when the sets behind are known to find no places. Where values count, they must at least find some
/// without regard to theirs.
bool PlaceSearch::MayTake(const Question& question, std::size_t set, const FoundRow& next) {
    if (question.deadEnds.contains(Key(set + 1, next.stand))) return false;
    if (!question.valuesCount) return true;
    return agrees_(set, next.row) &&
           (anyValues_.tries > kMostTries || CanPlace(anyValues_, set + 1, next.stand));
}

/// Whether the set can take another row of the same free-order group, and a later set can do at this one what
/// it would do there. The best are those that must still come, then those that may come again.
bool PlaceSearch::HasBetterRow(const Question& question, std::size_t set, int stand,
                               const FoundRow& found) const {
    const int row = found.row;
    if (!found.step || !grammar_.AreInFreeOrder(row, row)) return false;
    const bool isNewGroup = !found.step->enter.empty();
    const auto hasCome = [&](int one) { return !isNewGroup && stands_.HasCome(one, stand); };
    const auto isRepeatable = [&](int one) { return grammar_.Index().FindSet(one)->repeatable; };
    const auto mustCome = [&](int one) {
        return grammar_.Index().FindSet(one)->IsMandatory() && !hasCome(one);
    };
    const auto forces = [&](int one) { return question.valuesCount && !grammar_.ForcedAt(one).empty(); };
    const auto rank = [&](int one) {
        return std::tuple(mustCome(one), isRepeatable(one), forces(one), -one);
    };
    const auto isBetter = [&](int other) {
        if (!grammar_.HaveSameFollowers(row, other) || !IsWithinLimits(set, other)) return false;
        if (hasCome(other) && !isRepeatable(other)) return false;
        if (rank(other) <= rank(row)) return false;
        if (!question.valuesCount) return true;
        const bool staysFree = isRepeatable(other) && !mustCome(row);
        return (staysFree || !forces(row) || grammar_.ForcedAt(row) == grammar_.ForcedAt(other)) &&
               agrees_(set, other);
    };
    return std::ranges::any_of(*sets_[set].rows, isBetter);
}

// ---- The first rows

bool PlaceSearch::Find() {
    const bool isFound = Answer(anyValues_);
    TakeFirstRows(anyValues_);
    return isFound;
}

void PlaceSearch::FindAgreeing() {
    const std::vector<FoundRow> known = std::exchange(rows_, {});
    visits_.clear();
    if (Answer(rightValues_) || anyValues_.tries <= kMostTries) {
        TakeFirstRows(rightValues_);
        TakeFirstRows(anyValues_);
    }
    if (rows_.size() < sets_.size()) rows_ = known;  // it has given up
}

/// When not all sets can be placed, the question is about those before the one that gets furthest.
bool PlaceSearch::Answer(Question& question) {
    if (CanPlace(question, 0, firstStand_)) return true;
    question.isBeginning = true;
    question.end = question.furthest;
    question.deadEnds.clear();
    question.tries = 0;
    CanPlace(question, 0, firstStand_);
    return false;
}

void PlaceSearch::TakeFirstRows(Question& question) {
    while (rows_.size() < question.end) {
        visits_.push_back({LastStand()});
        if (TakeNextRow(question)) continue;
        visits_.pop_back();  // it has given up
        return;
    }
}

/// Goes on with the last visit, from the lowest row to the highest.
bool PlaceSearch::TakeNextRow(Question& question) {
    const std::size_t set = rows_.size();
    while (const std::optional<FoundRow> next = NextRow(set, visits_.back(), 0)) {
        if (MayTake(question, set, *next) && CanPlace(question, set + 1, next->stand)) {
            rows_.push_back(*next);
            return true;
        }
    }
    return false;
}

bool PlaceSearch::FindNext() {
    assert(rows_.size() == sets_.size());
    for (; !visits_.empty(); visits_.pop_back()) {
        rows_.pop_back();
        if (!TakeNextRow(rightValues_)) continue;
        TakeFirstRows(rightValues_);
        return true;
    }
    return false;
}

int PlaceSearch::RefusedRow() const {
    const std::size_t set = rows_.size();
    if (set == sets_.size()) return 0;
    const std::vector<int>& rows = *sets_[set].rows;
    for (std::size_t i = FirstCandidate(set, LastStand()); i < rows.size(); ++i) {
        if (IsWithinLimits(set, rows[i])) return rows[i];
    }
    return 0;
}

}  // namespace Legacy
