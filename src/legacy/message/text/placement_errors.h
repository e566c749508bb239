#pragma once

#include <cstddef>
#include <initializer_list>
#include <vector>

#include "api/plain/error_codes.h"
#include "legacy/message/text/parsed_message.h"
#include "legacy/message/text/place_search.h"

namespace Legacy {

/// Says what is wrong with the places of the sets. Each finding names the set and the segment that it is
/// about, so the sets must have their places, as far as there are any.
class PlacementErrors {
public:
    PlacementErrors(const MessageGrammar& grammar, const ParsedMessage& message, const MessagePart& part,
                    std::vector<Finding>& found)
        : grammar_(grammar), message_(message), part_(part), found_(found) {}

    void AddUnknownSet(std::size_t set) const;
    void AddOutOfPlace(std::size_t set) const;
    /// The field has not the value that is forced where the set stands.
    void AddWrongValue(std::size_t set, std::size_t field) const;
    /// What is missing between the last set that a search has placed and the one that it refused. False when
    /// nothing is.
    bool AddMissing(const PlaceSearch& search) const;

private:
    struct Rows {
        int first, last;
    };

    void AddMissingMembers(const PlaceSearch& search) const;
    void AddMissingRows(const PlaceSearch& search, Rows rows, bool inNewSegment) const;
    Finding About(ErrorCode code, int row, std::initializer_list<std::size_t> sets) const;
    Finding AboutSet(ErrorCode code, std::size_t set) const;

    const MessageGrammar& grammar_;
    const ParsedMessage& message_;
    const MessagePart& part_;
    std::vector<Finding>& found_;
};

}  // namespace Legacy
