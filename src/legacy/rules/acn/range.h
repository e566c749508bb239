#pragma once

namespace Legacy {

/// The rows of the message definition that a tree holds, when it is not a whole message.
struct ACNRange {
    bool partial = false;
    int first = 0, last = 0;
};

}  // namespace Legacy
