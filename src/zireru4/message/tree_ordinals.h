#pragma once

#include <cstdint>

#include "zireru4/message/node_notes.h"

namespace Zireru4 {

/// Says where in a message tree a node stands, in the numbers that findings have. All sets are numbered with
/// the first question, and the fields of a set when a question is about another set than the one before, so
/// that questions in message order cost no more than a walk through the tree.
class TreeOrdinals {
public:
    struct SetPlace {
        std::uint32_t ordinal = 0;  ///< counts all sets of the message, those in segments too, from 1
        /// Ordinal of the first set of the segment, or of the message; 0 behind a segment of the same level.
        std::uint32_t segmentStart = 0;
    };

    explicit TreeOrdinals(const Dunex::Engine::MtfNode* root) : root_(root) {}

    SetPlace LocateSet(const Dunex::Engine::MtfNode* set);  ///< zeros outside the tree
    /// 0 for what is no field of the set.
    std::uint32_t CountFieldOrdinal(const Dunex::Engine::MtfNode* set, const Dunex::Engine::MtfNode* field);

private:
    void NumberSets(const Dunex::Engine::MtfNode* first, std::uint32_t& lastOrdinal);
    void NumberFields(const Dunex::Engine::MtfNode* first, std::uint32_t& lastOrdinal);

    const Dunex::Engine::MtfNode* root_;
    NodeNotes<SetPlace> sets_;
    NodeNotes<std::uint32_t> fields_;
    const Dunex::Engine::MtfNode* setOfFields_ = nullptr;
};

}  // namespace Zireru4
