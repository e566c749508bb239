#pragma once

#include <cstddef>
#include <vector>

#include "zireru4/message/parsed_message.h"

// The third stage of reading a text: each set gets its place in the message.
//
// The same set may stand at several places, in segments above all, and its text does not say at which: only
// the sets around it do. Those that have a single place, or tell theirs by a value, are fixed points. Between
// them all ways over the automaton of the message are tried, and the one with the fewest sets out of order
// counts. When the message is not right so, values tell more: each set stands at the one place that wants its
// very value, also where others take any. Else it would take that of a missing one. Sets that have only
// changed places leave none missing, and stay.
//
// place_candidates.h lists where a set could stand, place_search.h finds the best way through these lists,
// and automaton_moves.h remembers the moves over the automaton.

namespace Zireru4 {

/// Finds out which place of the message each set takes that could stand at several. False when there is no
/// way; then `stopped` is the set that no place fits.
bool PlaceSets(const MessageIndex& index, SetWindow window, std::vector<ParsedSet>& sets,
               std::size_t& stopped);

}  // namespace Zireru4
