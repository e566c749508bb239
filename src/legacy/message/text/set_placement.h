#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "legacy/message/text/parsed_message.h"
#include "legacy/message/text/place_search.h"
#include "legacy/message/text/placement_errors.h"

namespace Legacy {

/// The rows `first` to `last` of a definition, 0 and 0 for all. A part ends with the segment that it begins
/// in.
MessagePart PartOf(const MessageGrammar& grammar, int first, int last);

/// Finds out at which row of the message definition each set stands.
///
/// First the cheap questions: does the message know all sets, may each stand behind the one before it, and do
/// they find rows in ascending order? Then PlaceSearch tries the rows, without regard to forced values at
/// first, since a right message seldom needs more. Where values are wrong, sets may be missing: then the tree
/// has the others where their values are right.
class SetPlacement {
public:
    /// All sets of the message take part.
    SetPlacement(const MessageGrammar& grammar, ParsedMessage& message, const MessagePart& part);

    /// Gives each set its place. False when the message has sets that it does not know, or in wrong order;
    /// then places up to there are accepted, and the sets behind stand where their rows are.
    bool Place(bool checkValues, std::vector<Finding>& found);

    /// All forced values agree, so that other placements may be asked for.
    bool IsRight() const { return isRight_; }
    /// Gives the sets the next places that are right, too; false when there are none, and nothing has
    /// changed.
    bool PlaceAnew();
    /// The rows that were found, and how to go back to them.
    const std::vector<FoundRow>& Rows() const { return search_->Rows(); }
    void Accept(const std::vector<FoundRow>& rows) { Accept(rows, rows.size()); }

private:
    struct WrongValue {
        std::size_t set, field;
    };
    /// An open segment, or the message as the first one.
    struct Level {
        Segment* segment = nullptr;
        int last = 0;  ///< row of the last set or segment on it
    };

    /// The first one at the rows that were found.
    std::optional<WrongValue> FindWrongValue() const;
    /// The first field that has not the value which is forced at a row.
    std::optional<std::size_t> FindDisagreement(std::size_t set, int row) const;

    bool KnowsAllSets(const PlacementErrors& errors) const;
    std::optional<std::size_t> FindWrongPair() const;
    std::optional<std::size_t> FindWithoutRow() const;
    int FirstRowOf(std::size_t set) const;

    void Accept(const std::vector<FoundRow>& rows, std::size_t firstWrong);
    void AcceptBefore(std::size_t unplaced);
    void AcceptAsDraft(std::size_t count, std::size_t refused);
    void AcceptUpTo(const PlaceSearch& search, std::size_t firstWrong);
    int LikelyRow(std::size_t set, int from) const;
    void OpenSegmentsAround(int row);
    void Open(int start);
    void Close(std::size_t count);
    void Add(std::size_t set, int row, std::size_t hidden, bool accepted);

    const MessageGrammar& grammar_;
    ParsedMessage& message_;
    MessagePart part_;
    std::vector<SearchedSet> sets_;

    std::vector<Level> open_;

    std::optional<PlaceSearch> search_;
    PlaceSearch::Agrees agrees_;
    bool isRight_ = false;
};

}  // namespace Legacy
