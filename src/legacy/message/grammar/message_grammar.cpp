/*
 * Lays a message definition out as levels of rows and answers from that which row may come after
 * which. The constructors work out place, group and choice of the rows, then gather the sets by
 * name. GoTo carries a walk on: it asks Leads on the innermost open level, leaves segments until
 * one is around the wanted row, then enters those between. The Stand it updates takes the used
 * members of free-order groups from call to call. As a position, row 0 is the beginning of the
 * message; as a goal, it is the end.
 */
#include "legacy/message/grammar/message_grammar.h"

#include <algorithm>
#include <cassert>

#include "api/plain/class_type.h"
#include "api/plain/status.h"
#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/files/catalogue.h"

namespace Legacy {

namespace {

bool Contains(const std::vector<int>& rows, int row) {
    return std::ranges::find(rows, row) != rows.end();
}

}  // namespace

// The index is held by reference and must outlive this object. A set that the catalogue stores
// uses the catalogue's grammar; one with only a definition gets its own, in a deque so that
// pointers to it stay valid.
MessageGrammar::MessageGrammar(const Catalogue& catalogue, const Model::Message& message)
    : index_(catalogue.Get<LegacyMessageView>(message).Index()),
      class_(catalogue.Root().classes.Find(message.className)) {
    LayOut();
    NameSets([&](const Shared::IndexedSet& set) -> const SetGrammar* {
        if (!set.definition) return nullptr;
        const Model::Set* stored = catalogue.Root().sets.Find(set.sfi, set.className);
        return stored ? &catalogue.Get<SetGrammar>(*stored) : &ownGrammars_.emplace_back(*set.definition);
    });
}

MessageGrammar::MessageGrammar(const Shared::DefinitionIndex& index) : index_(index) {
    LayOut();
    NameSets([this](const Shared::IndexedSet& set) {
        return set.definition ? &ownGrammars_.emplace_back(*set.definition) : nullptr;
    });
}

// With 10 rows, 5 to 0 is fine, 5 to 3 gives kNoLastSet and 11 to 0 gives kNoFirstSet.
int MessageGrammar::CheckPart(int first, int last) const {
    if (first < 0 || first > RowCount()) return Dunex::Engine::Status::kNoFirstSet;
    const bool endsTooEarly = last != 0 && last < first;
    return last < 0 || last > RowCount() || endsTooEarly ? Dunex::Engine::Status::kNoLastSet : 0;
}

// ---- What follows what

void MessageGrammar::LayOut() {
    const int count = RowCount();
    rows_.resize(static_cast<std::size_t>(count) + 1);
    members_.resize(rows_.size());
    known_.resize(rows_.size());
    for (int number = 1; number <= count; ++number) {
        const Shared::IndexedSet& set = *index_.FindSet(number);
        Row& row = rows_[static_cast<std::size_t>(number)];
        row.start = set.segmentEnd ? set.parentSegment : number;
        // An "(END)" takes its level from its "(START)", which has a lower number and so is laid
        // out already.
        row.level = set.segmentEnd ? At(row.start).level : set.parentSegment;
        row.isSegment = set.segmentStart;
        row.isRepeatable = set.segmentStart || set.repeatable;
        row.isMandatory = set.IsMandatory();
        row.isAlternative = set.initial;
        // An "(END)" is no member, or its segment would have two places on the level.
        if (set.segmentEnd) continue;

        std::vector<int>& level = members_[static_cast<std::size_t>(row.level)];
        row.place = static_cast<int>(level.size());
        // The first set of a segment counts as an alternative even without a mark, so that marked
        // ones behind it join its choice.
        row.isAlternative |= row.level > 0 && row.place == 0 && !row.isSegment;
        level.push_back(number);
    }
    // Outer segments come before inner ones, so FindRuns can pass inFreeOrder on inwards.
    for (std::size_t segment = 0; segment < members_.size(); ++segment) FindRuns(static_cast<int>(segment));
    // Now an "(END)" gets the place, group and choice of its "(START)". Its number still differs
    // from its start, by which LevelBehind tells the two apart.
    for (Row& row : rows_) row = Row(At(row.start));
}

/// Finds the free-order groups and choices of a level.
void MessageGrammar::FindRuns(int segment) {
    const std::vector<int>& members = members_[static_cast<std::size_t>(segment)];
    const auto rowAt = [&](std::size_t place) -> Row& {
        return rows_[static_cast<std::size_t>(members[place])];
    };
    const auto groupAt = [&](std::size_t place) {
        const int start = place < members.size() ? index_.FindSet(members[place])->sequenceGroupStart : 0;
        // A group that starts on another level does not bind members here.
        return start > 0 && At(start).level == segment ? start : 0;
    };
    for (std::size_t begin = 0, end; begin < members.size(); begin = end) {
        end = begin + 1;
        while (groupAt(begin) > 0 && groupAt(end) == groupAt(begin)) ++end;
        for (std::size_t place = begin; place < end; ++place) {
            Row& row = rowAt(place);
            row.inFreeOrder = At(segment).inFreeOrder || end > begin + 1;
            // A run of one is no group: groupEnd stays 0.
            if (end > begin + 1) row.groupEnd = static_cast<int>(end);
            row.groupStart = static_cast<int>(begin);
        }
    }
    for (std::size_t place = 0; place < members.size(); ++place) {
        Row& row = rowAt(place);
        if (!row.isAlternative) continue;
        // Neighbouring alternatives take the number of the first: rows 4, 5 and 6 all get choice
        // 4.
        row.choice = place > 0 && rowAt(place - 1).choice > 0 ? rowAt(place - 1).choice : members[place];
    }
}

// Behind a "(START)" the walk is inside that segment, behind an "(END)" or a set on the level
// around it.
int MessageGrammar::LevelBehind(int row) const {
    return row == At(row).start && At(row).isSegment ? row : At(row).level;
}

bool MessageGrammar::MayBegin(int segment, int row) const {
    const std::vector<int>& members = members_[static_cast<std::size_t>(segment)];
    const Row& to = At(row);
    // Any member of a free-order group at the very beginning may come first, whatever its place.
    if (to.place == 0 || to.groupStart == 0) return true;
    const auto before = [&](auto isPassable) {
        return std::all_of(members.begin(), members.begin() + to.place,
                           [&](int member) { return isPassable(At(member)); });
    };
    // Segments at the beginning may be missing when another one follows.
    if (to.isSegment && At(members.front()).isSegment)
        return before([](const Row& member) { return !member.isMandatory; });
    return to.isAlternative && before([](const Row& member) { return member.isAlternative; });
}

// Judges one level: `next` must be a member of it, or 0 for its end. The scan goes ahead from
// `row` and stops at the first member that cannot be missing. With sets A, B, C and D of which
// only B is optional, A leads to B and C, but not to D.
bool MessageGrammar::Leads(int row, int next, int level, const std::vector<int>& used) const {
    const std::vector<int>& members = members_[static_cast<std::size_t>(level)];
    const Row& from = At(row);
    const Row& to = At(next);
    // A segment cannot end directly behind its "(START)", so 0 is refused here.
    if (row == level && level > 0) return next > 0 && MayBegin(level, next);

    std::size_t place = 0;
    if (row > 0) {
        // For an "(END)" the start is its "(START)", so this is where a segment repeats.
        if (next == from.start) return from.isRepeatable;
        place = static_cast<std::size_t>(from.place) + 1;
        if (from.groupEnd > 0) {
            if (next > 0 && to.groupEnd == from.groupEnd) return to.isRepeatable || !Contains(used, next);
            place = static_cast<std::size_t>(from.groupEnd);
            // The walk leaves the group, so its mandatory members must all have come. If 3, 4 and
            // 5 are mandatory and `used` is {3, 5}, this refuses.
            for (int member = from.groupStart; member < from.groupEnd; ++member) {
                const int number = members[static_cast<std::size_t>(member)];
                if (At(number).isMandatory && !Contains(used, number)) return false;
            }
        }
    }
    for (; place < members.size(); ++place) {
        const Row& member = At(members[place]);
        if (next > 0 && to.groupStart == member.groupStart)
            return from.choice == 0 || from.choice != to.choice;
        // Of a choice nothing is missing when another one has come, or comes now.
        const bool isChosen =
            member.choice > 0 && (from.choice == member.choice || (next > 0 && to.choice == member.choice));
        if (member.isMandatory && !isChosen) return false;
    }
    // Nothing mandatory is left, so the level may end. A row that the scan did not meet, such as
    // an earlier one, is refused.
    return next == 0;
}

/// Whether the segments of the way, from `left` on, may begin with each other and the last one with the row.
bool MessageGrammar::BeginAll(const std::vector<int>& way, std::size_t left) const {
    for (std::size_t i = left; i > 1; --i) {
        if (!Leads(way[i - 1], way[i - 2], way[i - 1], {})) return false;
    }
    return true;
}

/// Notes that a member of a level has come behind another row of that level, or as its first.
void MessageGrammar::Use(int member, int row, std::vector<int>& used) const {
    const Row& to = At(member);
    const Row& from = At(row);
    // Another level or group starts afresh; row 0 stands for a level just entered.
    if (row == 0 || from.level != to.level || from.groupStart != to.groupStart) used.clear();
    // Leads never looks up an optional repeatable member. Noting it would make stands differ that
    // go on alike.
    if (to.groupEnd == 0 || (to.isRepeatable && !to.isMandatory) || Contains(used, member)) return;
    // Kept sorted, so that the order in which members came does not make stands unequal.
    used.insert(std::ranges::upper_bound(used, member), member);
}

// When it finds no way, `stand` stays untouched. Take set 5 in a segment of rows 3 to 6, and row 7
// on the top level: segment 3 is not in the way {7}, so it is left. Now `at` is 6, `level` is 0
// and step.leave is 1, and 7 is tried from 6.
std::optional<Step> MessageGrammar::GoTo(int row, Stand& stand, int leave) const {
    std::vector<int> way;  // the row, then the segments around it
    for (int member = row; member > 0; member = At(member).level) way.push_back(member);

    Step step;
    int at = stand.row;
    int level = LevelBehind(at);
    std::size_t openLevels = 1;
    for (int outer = level; outer > 0; outer = At(outer).level) ++openLevels;
    std::vector<std::vector<int>> used = stand.used;
    // Stands are stored without trailing empty lists. This puts them back: one for the message and
    // one for each open segment.
    used.resize(openLevels);
    for (;; ++step.leave) {
        // Where the level is around the row, so many steps of the way are left from there.
        std::size_t left = way.size();
        if (level > 0) left = static_cast<std::size_t>(std::ranges::find(way, level) - way.begin());
        // If the wanted row is the "(START)" of this very level, `left` is 0: the segment must end
        // before it can begin again.
        const bool isAround = level == 0 || (left > 0 && left < way.size());
        if (step.leave >= leave && isAround && Leads(at, left > 0 ? way[left - 1] : 0, level, used.back()) &&
            BeginAll(way, left)) {
            // Only the outermost member follows `at`; those further in are each the first on a new
            // level. From the top level, the way {9, 8, 5} enters 5, then 8, and ends at 9.
            for (std::size_t i = left; i > 0; --i) {
                if (i > 1) step.enter.push_back(way[i - 1]);
                if (i < left) used.emplace_back();
                Use(way[i - 1], i == left ? at : 0, used.back());
            }
            if (row == 0) used.clear();
            while (!used.empty() && used.back().empty()) used.pop_back();
            stand = {row, std::move(used)};
            return step;
        }
        const int end = level > 0 ? index_.FindSet(level)->lastRow : 0;
        // The top level cannot be left, and a segment only where Leads allows its end.
        if (end == 0 || !Leads(at, 0, level, used.back())) return std::nullopt;
        at = end;
        level = At(level).level;
        used.pop_back();
    }
}

const Step* MessageGrammar::StepBetween(int from, int to) const {
    // In free order the answer also depends on what has come already, which a pair of rows does
    // not tell.
    assert(!IsInFreeOrder(from) && !IsInFreeOrder(to));
    std::vector<std::int32_t>& known = known_[static_cast<std::size_t>(from)];
    if (known.empty()) known.resize(rows_.size(), kUnknown);
    std::int32_t& number = known[static_cast<std::size_t>(to)];
    if (number == kUnknown) {
        Stand stand{from, {}};
        const std::optional<Step> step = GoTo(to, stand);
        number = step ? static_cast<std::int32_t>(steps_.size()) : kRefused;
        // Growing a deque at its end moves no element, so pointers given out earlier stay valid.
        if (step) steps_.push_back(*step);
    }
    return number == kRefused ? nullptr : &steps_[static_cast<std::size_t>(number)];
}

// For set 9 in a top-level segment 5 outside any group, this is 5 when the segment is repeatable,
// else 6. A free-order group on the top level takes it back to the group's first member.
int MessageGrammar::FirstRowBehind(int row) const {
    if (row == 0) return 1;
    int outermost = At(row).start;
    while (At(outermost).level > 0) outermost = At(outermost).level;
    const Row& whole = At(outermost);
    if (whole.groupEnd > 0) return members_[0][static_cast<std::size_t>(whole.groupStart)];
    return whole.isRepeatable ? outermost : outermost + 1;
}

Stand MessageGrammar::StandBefore(int row) const {
    Stand stand;
    const int level = SegmentAround(row);
    // A row that can open its segment is read as if its "(START)" had just come. For another one,
    // such as row 7 of a choice that begins at 5, the stand is row 4.
    const bool opensSegment = level > 0 && Leads(level, row, level, {});
    // Of a choice no other row has come.
    stand.row = opensSegment ? level : (At(row).choice > 0 ? At(row).choice : row) - 1;
    for (int around = LevelBehind(stand.row), last = stand.row;; last = around, around = At(around).level) {
        std::vector<int>& used = stand.used.emplace_back();
        const Row& member = At(At(last).start);
        // Directly behind a "(START)" nothing of the new level has come, so its list stays empty.
        if (last != around && member.groupEnd > 0) {
            for (int place = member.groupStart; place < member.groupEnd; ++place) {
                const int other = members_[static_cast<std::size_t>(around)][static_cast<std::size_t>(place)];
                if (other < row) used.push_back(other);
            }
        }
        if (around == 0) break;
    }
    // The loop went outwards, but GoTo expects the outermost level first.
    std::ranges::reverse(stand.used);
    while (!stand.used.empty() && stand.used.back().empty()) stand.used.pop_back();
    return stand;
}

// A segment can begin with further segments, whose "(START)" rows are passed until a set comes.
const Shared::IndexedSet* MessageGrammar::FirstSetOf(int segment) const {
    const Shared::IndexedSet* set = index_.FindSet(segment + 1);
    while (set && set->segmentStart) set = index_.FindSet(set->position + 1);
    return set;
}

bool MessageGrammar::InformationMayFollow(const KnownSet& before, int information) const {
    if (before.sfi == "DECL" && (index_.classDefinition.class_type & kUsmtf)) return false;
    // Special numbers must rise from set to set. An ordinary set has 0, so any of them may follow
    // it.
    return before.specialNumber < information;
}

int MessageGrammar::ChoiceOf(int row) const {
    return HasRow(row) && At(row).choice > 0 ? At(row).choice : row;
}

bool MessageGrammar::AreAlternatives(int row, int other) const {
    if (!HasRow(row) || !HasRow(other)) return false;
    return At(row).level == At(other).level && At(row).choice > 0 && At(row).choice == At(other).choice;
}

bool MessageGrammar::AreInFreeOrder(int row, int other) const {
    if (!HasRow(row) || !HasRow(other)) return false;
    // groupEnd is a place on one level, so equal numbers mean the same group only if the levels
    // agree too.
    return At(row).level == At(other).level && At(row).groupEnd > 0 && At(row).groupEnd == At(other).groupEnd;
}

bool MessageGrammar::HaveSameFollowers(int row, int other) const {
    // The choice counts because Leads refuses a second row of the same one.
    return AreInFreeOrder(row, other) && At(row).choice == At(other).choice;
}

// ---- Sets

/// Notes the sets that can open a line. Of several with one name the first tells what such a set is.
void MessageGrammar::NameSets(const std::function<const SetGrammar*(const Shared::IndexedSet&)>& grammarOf) {
    const auto add = [&](const Shared::IndexedSet& set) -> KnownSet& {
        const auto [known, isNew] = setsByName_.try_emplace(set.sfi, nullptr);
        if (isNew) {
            known->second = &sets_.emplace_back();
            known->second->sfi = set.sfi;
            known->second->entry = &set;
            known->second->grammar = grammarOf(set);
        }
        return *known->second;
    };
    for (int row = 1; row <= RowCount(); ++row) {
        const Shared::IndexedSet& set = *index_.FindSet(row);
        // Segment bounds get an entry too, so that ForcedAt can index by the row number less one.
        forced_.push_back(ForcedValuesOf(index_, set));
        if (!set.segmentStart && !set.segmentEnd) add(set).rows.push_back(row);
    }
    for (int number = kUnrecognisedSet; number <= kMessageInformation; ++number) {
        const Shared::IndexedSet* set = index_.FindSet(number);
        // A name that also stands in the message keeps its first entry and grammar, and only gains
        // the number.
        if (set && !set->sfi.empty()) add(*set).specialNumber = number;
    }
}

const KnownSet* MessageGrammar::FindSet(std::string_view sfi) const {
    const auto known = setsByName_.find(sfi);
    return known == setsByName_.end() ? nullptr : known->second;
}

const std::vector<ForcedValue>& MessageGrammar::ForcedAt(int row) const {
    // It is never destroyed, so the reference holds even while the program ends.
    static const auto& none = *new std::vector<ForcedValue>;
    return row >= 1 && row <= RowCount() ? forced_[static_cast<std::size_t>(row - 1)] : none;
}

}  // namespace Legacy
