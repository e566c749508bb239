#pragma once

#include <cstdint>

#include "zireru4/message/node_notes.h"

namespace Zireru4 {

/// Where something stands in the text of a message.
struct NodeLocation {
    std::uint32_t line = 0;
    std::uint32_t column = 0;
    std::uint32_t length = 0;
};

/// Where the nodes of a tree stand in the text that it was read from. Quick for questions in the order in
/// which a tree is visited.
class NodeLocations {
public:
    struct Note {
        NodeLocation location;
        bool accepted;  ///< a value that was found right while it was read, or a set in which all are, and
                        ///< none is missing
    };

    /// Takes the nodes in that order, without segments. The note may be changed until the first question.
    Note& Add(const Dunex::Engine::MtfNode* node, NodeLocation location = {}, bool accepted = false) {
        Note& note = notes_.Add(node);  // filled in place: there is one for each field of a message
        note.location = location;
        note.accepted = accepted;
        return note;
    }

    /// That of a segment is the place of its first set. Zeros for an unknown node.
    NodeLocation Find(const Dunex::Engine::MtfNode* node) {
        while (node && node->GetKind() == Dunex::Engine::MtfNodeKind::Segment) node = node->GetFirstChild();
        const Note* note = notes_.Find(node);
        return note ? note->location : NodeLocation();
    }
    bool IsAccepted(const Dunex::Engine::MtfNode* node) {
        const Note* note = notes_.Find(node);
        return note && note->accepted;
    }

private:
    NodeNotes<Note> notes_;
};

}  // namespace Zireru4
