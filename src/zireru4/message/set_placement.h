#pragma once

#include <cstddef>

#include "zireru4/message/parsed_message.h"

namespace Zireru4 {

/// The part of a message that is read: set sequence numbers, both 0 for all of it.
struct SetWindow {
    int first = 0;
    int last = 0;
};

/// Finds out which place of the message each set takes that could stand at several. False when there is no
/// way; then `stopped` is the set that no place fits.
bool PlaceSets(const MessageIndex& index, SetWindow window, ParsedMessage& message, std::size_t& stopped);

}  // namespace Zireru4
