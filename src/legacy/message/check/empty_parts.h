#pragma once

#include <vector>

#include "api/tree/owned_tree.h"
#include "legacy/message/grammar/message_grammar.h"

struct Finding;

// A form shows all that a message may have, and most of it stays empty. A segment, a set or a row of repeated
// fields is there when something in it has a value, be it "-"; a row also when a later one has. What is not
// there is neither judged nor sent.
//
// Where the message must have a part, an empty one stays to carry the finding, unless another repetition or
// another set of the choice takes its place.

namespace Legacy {

/// How many sets the node is: a segment has those that are inside.
int CountSets(const Dunex::Engine::MtfNode& node);

/// A tree without the parts that are not there. It lasts as long as the whole one.
struct FilledTree {
    /// Where a set of it stands in the whole tree.
    struct Place {
        int set = 0;      ///< its number, from 1
        int segment = 0;  ///< where a segment begins with it: the number of the first set there
    };
    /// Fields that were left out between others.
    struct Gap {
        int set = 0, field = 0;  ///< the last one before it, by their numbers in the whole tree
        int count = 0;
    };

    /// Gives a finding the numbers that hosts know.
    void NumberAsInWhole(Finding& finding) const;

    const Dunex::Engine::MtfNode* first = nullptr;  ///< null when nothing is there
    Dunex::Engine::OwnedTree copy = nullptr;        ///< null when the whole tree is there
    std::vector<Place> places = {};                 ///< of the sets of the copy
    std::vector<Gap> gaps = {};
};

/// With `keepsEmpty` only rows are left out that reading has left beside those of a host.
FilledTree WithoutEmptyParts(const MessageGrammar& message, const Dunex::Engine::MtfNode* tree,
                             bool keepsEmpty);

}  // namespace Legacy
