#include "legacy/message/text/set_placement.h"

#include <algorithm>

#include "runtime/ascii.h"

namespace Legacy {

MessagePart PartOf(const MessageGrammar& grammar, int first, int last) {
    const int count = grammar.RowCount();
    first = std::max(first, 1);
    if (last == 0) last = count;
    if (first == 1 && last == count) return {1, count, true};

    while (first < count && grammar.Index().FindSet(first)->segmentEnd) ++first;
    const int segment = grammar.Index().FindSet(first)->segmentStart ? first : grammar.SegmentAround(first);
    const int end = segment > 0 ? grammar.Index().FindSet(segment)->lastRow : count;
    return {first, std::max(last, end), false};
}

SetPlacement::SetPlacement(const MessageGrammar& grammar, ParsedMessage& message, const MessagePart& part)
    : grammar_(grammar), message_(message), part_(part),
      agrees_([this](std::size_t set, int row) { return !FindDisagreement(set, row); }) {
    for (std::size_t i = 0; i < message.sets.size(); ++i) {
        const KnownSet& set = *message.sets[i].set;
        // Remarks that have a row of their own stand nowhere else.
        const bool hasOwnRow =
            set.specialNumber == kMessageInformation && FirstRowOf(i) != kMessageInformation;
        sets_.push_back({&set.rows, hasOwnRow ? 0 : set.specialNumber});
    }
}

bool SetPlacement::Place(bool checkValues, std::vector<Finding>& found) {
    isRight_ = false;
    const PlacementErrors errors(grammar_, message_, part_, found);
    if (!KnowsAllSets(errors)) return false;
    search_.emplace(grammar_, sets_, part_, agrees_);
    std::optional<std::size_t> outOfPlace = FindWrongPair();
    if (!outOfPlace) outOfPlace = FindWithoutRow();
    if (outOfPlace) {
        AcceptBefore(*outOfPlace);
        errors.AddOutOfPlace(*outOfPlace);
        AcceptAsDraft(*outOfPlace, *outOfPlace);
        return false;
    }
    if (!search_->Find()) {
        const std::size_t refused = search_->Rows().size();
        AcceptUpTo(*search_, refused);
        if (!errors.AddMissing(*search_)) errors.AddOutOfPlace(std::min(refused, sets_.size() - 1));
        if (FindWrongValue()) {
            AcceptBefore(refused);
            AcceptAsDraft(sets_.size(), refused);
        }
        return false;
    }
    std::optional<WrongValue> wrong;
    if (checkValues) wrong = FindWrongValue();
    if (wrong) {
        search_->FindAgreeing();
        wrong = FindWrongValue();
    }
    isRight_ = !wrong;
    Accept(search_->Rows());
    if (wrong) {
        errors.AddWrongValue(wrong->set, wrong->field);
        AcceptAsDraft(sets_.size(), sets_.size());
    }
    return true;
}

bool SetPlacement::PlaceAnew() {
    if (!isRight_ || !search_->FindNext()) return false;
    Accept(search_->Rows());
    return true;
}

// ---- What is known without a search

int SetPlacement::FirstRowOf(std::size_t set) const {
    const KnownSet& known = *message_.sets[set].set;
    const auto row = std::ranges::lower_bound(known.rows, part_.first);
    return row != known.rows.end() && *row <= part_.last ? *row : known.specialNumber;
}

bool SetPlacement::KnowsAllSets(const PlacementErrors& errors) const {
    bool knowsAll = true;
    for (std::size_t i = 0; i < sets_.size(); ++i) {
        const int row = FirstRowOf(i);
        if (row > 0 && (row != kMessageInformation || part_.isWhole || part_.last == grammar_.RowCount()))
            continue;
        errors.AddUnknownSet(i);
        knowsAll = false;
    }
    return knowsAll;
}

/// The first set that may not stand behind the one before it, whatever the rows.
std::optional<std::size_t> SetPlacement::FindWrongPair() const {
    const int remarks = grammar_.Index().remarksPosition;
    const auto mayFollow = [&](const KnownSet& before, int rowBefore, const KnownSet& set, int row) {
        const int special = set.specialNumber;
        const bool isBehindRemarks = before.specialNumber == kMessageInformation;
        if (special < kSetInformation) return !isBehindRemarks || remarks < row;
        if (!grammar_.InformationMayFollow(before, special)) return false;
        const bool isBehindInformation = before.specialNumber >= kSetInformation;
        return special != kMessageInformation || isBehindInformation || remarks < 1 || rowBefore <= remarks;
    };
    int rowBefore = 0;  // lines that no set fits do not count
    for (std::size_t i = 0; i < sets_.size(); ++i) {
        const KnownSet& set = *message_.sets[i].set;
        const int row = FirstRowOf(i);
        if (i < 2 && set.specialNumber == kGroupInformation) return i;
        if (i == 0 ? set.specialNumber >= kSetInformation
                   : !mayFollow(*message_.sets[i - 1].set, rowBefore, set, row)) {
            return i;
        }
        if (set.specialNumber != kUnrecognisedSet) rowBefore = row;
    }
    return std::nullopt;
}

/// The first set for which no row is left when they stand in ascending order.
std::optional<std::size_t> SetPlacement::FindWithoutRow() const {
    const std::optional<std::size_t> unplaced = search_->FirstWithoutRow();
    // Remarks in the middle are to blame for what stands behind them.
    for (std::size_t i = unplaced.value_or(0); i-- > 0;) {
        if (message_.sets[i].set->specialNumber && !sets_[i].outside) return i;
    }
    return unplaced;
}

std::optional<SetPlacement::WrongValue> SetPlacement::FindWrongValue() const {
    const std::vector<FoundRow>& rows = search_->Rows();
    for (std::size_t set = 0; set < rows.size(); ++set) {
        if (const auto field = FindDisagreement(set, rows[set].row)) return WrongValue{set, *field};
    }
    return std::nullopt;
}

std::optional<std::size_t> SetPlacement::FindDisagreement(std::size_t set, int row) const {
    const SetLine& line = message_.sets[set];
    // Its values have the blanks of their columns, and each row counts.
    const bool isTable = line.set->entry->Definition().IsColumnar();
    for (const ForcedValue& forced : grammar_.ForcedAt(row)) {
        for (std::size_t i = 0; i < line.fields.size(); ++i) {
            const ParsedField& field = line.fields[i];
            if (isTable && field.entry == 0) continue;  // a cell that its row lacks
            const int position =
                field.entry > 0 ? line.set->grammar->Entry(field.entry).position : static_cast<int>(i) + 1;
            if (position < forced.position) continue;
            if (position == forced.position &&
                (isTable ? Ascii::Trim(field.value) : field.value) != forced.value) {
                return i;
            }
            if (!isTable) break;
        }
    }
    return std::nullopt;
}

// ---- Places and segments

/// Gives the first sets the rows that were found for them.
void SetPlacement::Accept(const std::vector<FoundRow>& rows, std::size_t firstWrong) {
    message_.segments.clear();
    open_.assign(1, {});
    std::vector<int> around;
    for (int segment = part_.first > 1 ? grammar_.SegmentAround(part_.first) : 0; segment > 0;
         segment = grammar_.SegmentAround(segment)) {
        around.push_back(segment);
    }
    for (std::size_t i = around.size(); i > 0; --i) Open(around[i - 1]);

    std::size_t hidden = 0;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        if (rows[i].step) {
            Close(static_cast<std::size_t>(rows[i].step->leave));
            for (const int start : rows[i].step->enter) Open(start);
            hidden = 0;
        } else if (rows[i].row == kMessageInformation) {
            // Remarks belong only to segments that go on behind them.
            const auto next = std::find_if(rows.begin() + static_cast<std::ptrdiff_t>(i), rows.end(),
                                           [](const FoundRow& row) { return row.step; });
            hidden = next == rows.end() ? open_.size() - 1 : static_cast<std::size_t>(next->step->leave);
        }
        Add(i, rows[i].row, hidden, i < firstWrong);
    }
}

/// Places the sets before one that stands in the wrong order, as far as that goes.
void SetPlacement::AcceptBefore(std::size_t unplaced) {
    search_.emplace(grammar_, std::span(sets_).first(unplaced), part_, agrees_, true);
    search_->Find();
    if (FindWrongValue()) search_->FindAgreeing();
    AcceptUpTo(*search_, unplaced);
}

/// A draft lacks sets. So where values of the first ones are wrong, these are placed in a definition that
/// does not require sets with forced values, and then in one that requires none. If all are right there, they
/// stand as there, but those that were refused stay refused.
void SetPlacement::AcceptAsDraft(std::size_t count, std::size_t refused) {
    if (!FindWrongValue()) return;
    // A set stays where it has the forced value, and a wrong value becomes right only where it is forced.
    const std::span known = search_->Rows();
    const PlaceSearch::Agrees isRight = [&](std::size_t set, int row) {
        if (!agrees_(set, row)) return false;
        if (set >= known.size() || row == known[set].row) return true;
        const int before = known[set].row;
        return agrees_(set, before) ? grammar_.ForcedAt(before).empty() : !grammar_.ForcedAt(row).empty();
    };
    Shared::DefinitionIndex index = grammar_.Index();
    for (const bool lacksOthers : {false, true}) {
        for (Shared::IndexedSet& set : index.sets) {
            if (lacksOthers || !grammar_.ForcedAt(set.position).empty()) set.occurrence = 'O';
        }
        const MessageGrammar draft(index);
        const bool isBeginning = lacksOthers || count < sets_.size();
        PlaceSearch search(draft, std::span(sets_).first(count), part_, isRight, isBeginning);
        if (!search.Find()) continue;
        search.FindAgreeing();
        std::size_t right = 0;
        while (right < count && isRight(right, search.Rows()[right].row)) ++right;
        // The set behind one that is out of place says, too, where the others stand.
        const int behind = grammar_.FirstRowBehind(search.Stands().RowOf(search.LastStand()));
        const auto* const next = count + 1 < sets_.size() ? sets_[count + 1].rows : nullptr;
        if (right < count || (next && !next->empty() && next->back() < behind)) continue;
        return AcceptUpTo(search, refused);
    }
}

/// Gives all sets a place. Those for which the search has no row stand where an operator may have meant them,
/// so that they are right as soon as what is wrong before them has been mended.
void SetPlacement::AcceptUpTo(const PlaceSearch& search, std::size_t firstWrong) {
    Accept(search.Rows(), firstWrong);
    int from = grammar_.FirstRowBehind(search.Stands().RowOf(search.LastStand()));
    for (std::size_t i = search.Rows().size(); i < sets_.size(); ++i) {
        const int row = LikelyRow(i, from);
        if (row < kUnrecognisedSet) {
            if (row >= from) from = grammar_.FirstRowBehind(row);
            OpenSegmentsAround(row);
        }
        if (row == kMessageInformation) Close(open_.size() - 1);
        Add(i, row, 0, i < firstWrong);
    }
}

/// The first row whose forced values agree, from one on if possible; else the first one from there on, or at
/// all.
int SetPlacement::LikelyRow(std::size_t set, int from) const {
    const std::vector<int>& all = *sets_[set].rows;
    const std::span rows(std::ranges::lower_bound(all, part_.first),
                         std::ranges::upper_bound(all, part_.last));
    const auto next = std::ranges::lower_bound(rows, from);
    const auto agrees = [&](int row) { return agrees_(set, row); };
    if (const auto row = std::find_if(next, rows.end(), agrees); row != rows.end()) return *row;
    if (const auto row = std::find_if(rows.begin(), next, agrees); row != next) return *row;
    return next != rows.end() ? *next : FirstRowOf(set);
}

/// The set joins the open segments around its row, as long as none of them has a later row already. One that
/// begins a segment and cannot come again in it begins the next occurrence.
void SetPlacement::OpenSegmentsAround(int row) {
    std::vector<int> way{row};
    while (grammar_.SegmentAround(way.back()) > 0) way.push_back(grammar_.SegmentAround(way.back()));
    std::ranges::reverse(way);
    const auto mayJoin = [&](const Level& level, int next) {
        return level.last <= next || grammar_.AreInFreeOrder(level.last, next);
    };
    std::size_t joined = 0;  // so many segments of the way
    while (joined + 1 < way.size() && joined + 1 < open_.size() &&
           open_[joined + 1].segment->start == way[joined] && mayJoin(open_[joined + 1], way[joined + 1])) {
        ++joined;
    }
    const auto isRepeatable = [&](std::size_t i) { return grammar_.Index().FindSet(way[i])->repeatable; };
    const int last = open_[joined].last, next = way[joined];
    if (last == next || grammar_.AreAlternatives(last, next)) {
        std::size_t again = joined;
        while (again > 0 && !isRepeatable(again) && grammar_.MayBegin(way[again - 1], way[again])) --again;
        if (isRepeatable(again)) joined = again;
    }
    Close(open_.size() - 1 - joined);
    for (; joined + 1 < way.size(); ++joined) Open(way[joined]);
}

void SetPlacement::Open(int start) {
    open_.back().last = start;
    Segment& segment = message_.segments.emplace_back();
    segment.start = start;
    segment.parent = open_.back().segment;
    open_.push_back({&segment});
}

void SetPlacement::Close(std::size_t count) {
    open_.resize(open_.size() - count);
}

/// Puts a set into the innermost segment, but for the `hidden` last ones.
void SetPlacement::Add(std::size_t set, int row, std::size_t hidden, bool accepted) {
    SetLine& line = message_.sets[set];
    const std::size_t depth = open_.size() - hidden;
    if (row < kUnrecognisedSet) open_.back().last = row;
    for (std::size_t i = 1; i < depth; ++i) {
        Segment& segment = *open_[i].segment;
        if (segment.firstSet == 0) segment.firstSet = line.ordinal;
        segment.lastSet = line.ordinal;
    }
    line.place = {row, accepted, open_[depth - 1].segment};
}

}  // namespace Legacy
