#pragma once

#include <algorithm>
#include <cstddef>
#include <unordered_map>

#include <boost/container/deque.hpp>

#include <dunex/mtf_node.h>

namespace Zireru4 {

/// Something about each of many nodes. Questions in the order in which the nodes were added cost next to
/// nothing; the first one out of this order makes a map. Add all nodes before the first question.
template <class Note> class NodeNotes {
public:
    using Node = Dunex::Engine::MtfNode;

    void Add(const Node* node, const Note& note) { Add(node) = note; }
    /// An empty note to be filled in.
    Note& Add(const Node* node) {
        Entry& entry = entries_.emplace_back();
        entry.node = node;
        return entry.note;
    }

    /// Null for an unknown node.
    const Note* Find(const Node* node) {
        if (byNode_.empty()) {
            const auto isMeant = [node](const Entry& entry) { return entry.node == node; };
            const auto next = entries_.begin() + static_cast<std::ptrdiff_t>(current_);
            const auto found = std::find_if(next, entries_.end(), isMeant);
            if (found != entries_.end()) {
                current_ = static_cast<std::size_t>(found - entries_.begin());
                return &found->note;
            }
            for (const Entry& entry : entries_) byNode_.emplace(entry.node, &entry.note);
        }
        const auto found = byNode_.find(node);
        return found == byNode_.end() ? nullptr : found->second;
    }

    bool IsEmpty() const { return entries_.empty(); }

    void Clear() {
        if (!entries_.empty()) entries_.clear();  // Boost would add to a null pointer
        byNode_.clear();
        current_ = 0;
    }

private:
    struct Entry {
        const Node* node = nullptr;
        Note note = {};
    };

    /// The pieces of a std::deque are small: their memory would be a third of what reading a message asks
    /// for.
    using Pieces = boost::container::deque_options_t<boost::container::block_bytes<4096>>;

    boost::container::deque<Entry, void, Pieces> entries_;
    std::size_t current_ = 0;  ///< the entry found last
    std::unordered_map<const Node*, const Note*> byNode_;
};

}  // namespace Zireru4
