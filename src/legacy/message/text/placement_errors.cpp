#include "legacy/message/text/placement_errors.h"

#include <algorithm>
#include <ranges>

namespace Legacy {

void PlacementErrors::AddUnknownSet(std::size_t set) const {
    const SetLine& line = message_.sets[set];
    found_.push_back({.code = ErrorCode::SetNotInMessage,
                      .line = line.firstLine,
                      .set_name = std::string(line.identifier),
                      .set_ordinal = line.ordinal});
}

void PlacementErrors::AddOutOfPlace(std::size_t set) const {
    const SetLine& line = message_.sets[set];
    Finding finding = AboutSet(ErrorCode::SetOutOfPlace, set);
    if (line.set->specialNumber == kUnrecognisedSet) finding.element_name = line.identifier;
    found_.push_back(std::move(finding));
}

void PlacementErrors::AddWrongValue(std::size_t set, std::size_t field) const {
    Finding finding = AboutSet(ErrorCode::IllegalValue, set);
    finding.field_number = static_cast<int>(field) + 1;
    const bool isKnown = std::ranges::any_of(found_, [&](const Finding& other) {
        return other.set_ordinal == finding.set_ordinal && other.field_number == finding.field_number;
    });
    if (!isKnown) found_.push_back(std::move(finding));
}

bool PlacementErrors::AddMissing(const PlaceSearch& search) const {
    const std::size_t known = found_.size();
    const int row = search.RefusedRow();
    const int last = search.Stands().RowOf(search.LastStand());
    if (row == 0 || row > last) {
        AddMissingMembers(search);
        AddMissingRows(search, {last + 1, row == 0 ? part_.last : row - 1}, false);
    } else {
        // The members that the rows belong to on the level that both lie on.
        int from = last, to = row;
        while (grammar_.SegmentAround(from) != grammar_.SegmentAround(to)) {
            to = grammar_.SegmentAround(to);
            if (to > 0) continue;
            from = grammar_.SegmentAround(from);
            to = row;
        }
        // Unless they may come in any order, the segment around them repeats.
        if (from == to || !grammar_.AreInFreeOrder(from, to)) from = to = grammar_.SegmentAround(from);
        if (from > 0) {
            // Something is missing at the end of the one, or at the beginning of the other.
            const int end = grammar_.Index().FindSet(from)->lastRow;
            AddMissingMembers(search);
            AddMissingRows(search, {last + 1, end}, false);
            AddMissingRows(search, {to + 1, row - 1}, true);
        }
    }
    return found_.size() > known;
}

/// Members of free-order groups that stand in front of the last accepted set or of a segment around it.
void PlacementErrors::AddMissingMembers(const PlaceSearch& search) const {
    std::vector<int> way;
    for (int row = search.Stands().RowOf(search.LastStand()); row > 0; row = grammar_.SegmentAround(row))
        way.push_back(row);
    for (const int row : std::views::reverse(way)) {
        const int first = grammar_.Index().FindSet(row)->sequenceGroupStart;
        if (grammar_.AreInFreeOrder(first, row)) AddMissingRows(search, {first, row - 1}, false);
    }
}

void PlacementErrors::AddMissingRows(const PlaceSearch& search, Rows rows, bool inNewSegment) const {
    const std::size_t refusedSet = search.Rows().size();
    const int refused = search.RefusedRow();
    const int before = search.Stands().RowOf(search.LastStand());
    // Also when a segment around the other row is in free order with this one, or an alternative to it.
    const auto isBeside = [&](int row, int other, auto areBeside) {
        while (other > 0 && !(grammar_.*areBeside)(row, other)) other = grammar_.SegmentAround(other);
        return other > 0;
    };
    int reported = 0;  // of a choice one is enough
    for (int row = std::max(rows.first, part_.first); row <= rows.last; ++row) {
        const Shared::IndexedSet& set = *grammar_.Index().FindSet(row);
        const bool isWhole = set.segmentStart && set.lastRow <= rows.last;
        if (set.segmentEnd || (set.segmentStart && !isWhole)) continue;
        const bool isMissing = set.IsMandatory() &&
                               !isBeside(row, refused, &MessageGrammar::AreInFreeOrder) &&
                               !isBeside(row, refused, &MessageGrammar::AreAlternatives) &&
                               !grammar_.AreAlternatives(row, reported) &&
                               (inNewSegment || (!isBeside(row, before, &MessageGrammar::AreAlternatives) &&
                                                 !search.Stands().HasCome(row, search.LastStand())));
        if (isMissing) {
            const ErrorCode code = isWhole ? ErrorCode::MissingSegment : ErrorCode::MissingSet;
            Finding finding = inNewSegment ? About(code, row, {refusedSet})
                                           : About(code, row, {refusedSet - 1, refusedSet});
            finding.set_name = isWhole ? grammar_.FirstSetOf(row)->sfi : set.sfi;
            finding.missing_set = row;
            found_.push_back(std::move(finding));
            reported = row;
        }
        if (isWhole) row = set.lastRow;
    }
}

/// About a row, with the segment that the row lies in: the one of the first of these sets that stands in it.
Finding PlacementErrors::About(ErrorCode code, int row, std::initializer_list<std::size_t> sets) const {
    Finding finding{.code = code};
    const int around = row < kUnrecognisedSet ? grammar_.SegmentAround(row) : 0;
    if (around == 0) return finding;
    finding.segment_name = grammar_.FirstSetOf(around)->sfi;
    for (const std::size_t set : sets) {
        if (set >= message_.sets.size()) continue;
        for (const Segment* segment = message_.sets[set].place.segment; segment; segment = segment->parent) {
            if (segment->start == around) {
                finding.segment = segment->firstSet;
                return finding;
            }
        }
    }
    return finding;
}

Finding PlacementErrors::AboutSet(ErrorCode code, std::size_t set) const {
    const SetLine& line = message_.sets[set];
    Finding finding = About(code, line.place.row, {set});
    finding.line = line.firstLine;
    finding.set_name = line.set->sfi;
    finding.set_ordinal = line.ordinal;
    return finding;
}

}  // namespace Legacy
