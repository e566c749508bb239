#include "zireru4/message/tree_builder.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "zireru4/message/automaton_walk.h"
#include "zireru4/message/special_places.h"

namespace Zireru4 {
namespace {

using Dunex::Engine::GrowingTree;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Dunex::Engine::OwnedTree;
using Path = AutomatonWalk::Path;

bool OpensSegment(const Definition::MessageAutomata::Transition& transition) {
    return !transition.isSegmentEnd && transition.label->IsSegmentStructure();
}

/// Takes out the segments that a way passes from their beginning to their end: they get no node.
void RemovePassedSegments(Path& path) {
    for (auto begin = path.begin(); begin != path.end();) {
        auto end = begin;
        if (OpensSegment(**begin)) {
            const auto closesSegment = [&](const auto* transition) {
                return transition->isSegmentEnd && transition->label == (*begin)->label;
            };
            end = std::find_if(path.rbegin(), std::make_reverse_iterator(begin), closesSegment).base();
        }
        begin = end == begin ? std::next(begin) : path.erase(begin, end);
    }
}

/// Unrecognised, amplification and narrative sets may follow every set.
bool MayFollowAnySet(const PlaceEntry& place) {
    return place.setSequenceNumber >= kUnrecognisedSet && place.setSequenceNumber <= kGroupInformation;
}

/// Nodes have the number of the place where their set stands.
void SetProduction(MtfNode* first, int production) {
    for (MtfNode* node = first; node; node = node->next) {
        node->SetProd(production);
        SetProduction(node->GetFirstChild(), production);
    }
}

class TreeBuilder {
public:
    explicit TreeBuilder(const MessageIndex& index) : walk_(index) {}

    OwnedTree Build(ParsedMessage& message) {
        OwnedTree rest = message.tree.Take();
        for (const ParsedSet& set : message.sets) {
            OwnedTree node = std::move(rest);
            rest.reset(std::exchange(node->next, nullptr));
            if (const int production = set.place->automatNumber; node->GetProd() != production)
                SetProduction(node.get(), production);
            node->SetValid(MoveTo(*set.place));
            tree_.Append(segments_.back(), std::move(node));
        }
        return tree_.Take();
    }

private:
    /// Closes and opens segments on the way to the place of a set. False when the set cannot stand behind the
    /// one before it.
    bool MoveTo(const PlaceEntry& place) {
        const bool isInPlace = walk_.JumpBehind(place.component, path_, false) || MayFollowAnySet(place);
        if (!isInPlace) {
            walk_.JumpBehind(nullptr, path_, false);
            RemovePassedSegments(path_);
            for (const auto* transition : path_) {
                if (transition->isSegmentEnd) CloseSegment();
            }
            walk_.Reset();
            walk_.JumpBehind(place.component, path_, false);
        }

        RemovePassedSegments(path_);
        for (const auto* transition : path_) {
            if (transition->isSegmentEnd) {
                CloseSegment();
            } else if (OpensSegment(*transition)) {
                const int production = transition->label->automatNumber;
                segments_.push_back({tree_.Append(segments_.back(), MtfNodeKind::Segment, production)});
            }
        }
        if (!isInPlace && segments_.size() > 1) segments_.back().parent->SetValid(false);
        return isInPlace;
    }

    void CloseSegment() {
        if (segments_.size() > 1) segments_.pop_back();
    }

    AutomatonWalk walk_;
    Path path_;
    GrowingTree tree_;
    /// The message and the open segments, from the outermost on.
    std::vector<GrowingTree::Level> segments_{GrowingTree::Level()};
};

}  // namespace

OwnedTree BuildTree(const MessageIndex& index, ParsedMessage& message) {
    return TreeBuilder(index).Build(message);
}

}  // namespace Zireru4
