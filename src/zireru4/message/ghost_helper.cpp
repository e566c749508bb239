#include <algorithm>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

#include "api/plain/ownership.h"
#include "api/tree/mtf_visitor.h"
#include "zireru4/message/automaton_walk.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/special_places.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfVisitor;

namespace Zireru4 {
namespace {

using Definition::Alternative;
using Definition::SegmentComponent;

bool Holds(int first, int last, int number) {
    return first <= number && number <= last;
}

/// Segments that the way only leaves are those around the gap. What ends with them is not part of it.
void RemoveEndsOfOuterSegments(AutomatonWalk::Path& passed) {
    std::set<int> entered;
    std::erase_if(passed, [&](const AutomatonMoves::Transition* transition) {
        const int number = transition->label->automatNumber;
        if (transition->isSegmentEnd) return !entered.contains(number);
        entered.insert(number);
        return false;
    });
}

/// The numbers of those that cannot stand in the message beside a component, because it was chosen instead.
std::set<int> ExcludedBy(const SegmentComponent& chosen, const AutomatonWalk::Path& passed) {
    std::set<int> excluded;
    const Alternative* known = nullptr;
    for (const AutomatonMoves::Transition* transition : passed) {
        const Alternative& alternative = *transition->label->alternative;
        if (&alternative == known || !alternative.IsExclusive() ||
            !Holds(alternative.GetFirstAutomatNumber(), alternative.GetLastAutomatNumber(),
                   chosen.automatNumber)) {
            continue;
        }
        known = &alternative;
        for (const auto& member : alternative.components) {
            const int first = member->automatNumber, last = member->GetLastAutomatNumber();
            if (Holds(first, last, chosen.automatNumber)) continue;
            for (int number = first; number <= last; ++number) excluded.insert(number);
        }
    }
    return excluded;
}

/// Finds out what could be inserted into a message tree, and where. It walks through the tree and the
/// structure of the message side by side; what the structure passes between two nodes of the tree is missing
/// there. One helper serves one call.
class GhostHelper : private MtfVisitor {
public:
    explicit GhostHelper(const MessageIndex& index) : index_(index), walk_(index) {}

    GHOST_ITEM_T* GetGhosts(const MtfNode* tree) {
        std::vector<Item> items;
        Level level = Enter(items, tree);
        level_ = &level;
        VisitMessage(tree);
        return Export(items);
    }

private:
    using Component = Definition::SegmentComponent;
    struct Numbers {
        int first, last;
    };
    struct Item {
        int position;
        Numbers numbers;
        /// Not 0: the last number of a segment that cannot come again. The item is there for its content.
        int segmentEnd = 0;
        std::vector<Item> children;
    };
    /// The message or an open segment.
    struct Level {
        std::vector<Item>& items;
        int position = 0;                               ///< how many nodes were passed
        std::unordered_map<int, std::uint32_t> counts;  ///< how often each component stands here
    };

    // ---- The walk through the tree

    void VisitMessage(const MtfNode* tree) override {
        MtfVisitor::VisitMessage(tree);
        ListGap(nullptr, false);
    }

    void VisitSegment(const MtfNode* segment) override {
        const PlaceEntry* const place = index_.PlaceAt(segment->GetProd());
        if (!place || place->setPosition) {
            ++level_->position;
            return;
        }
        const Component& component = *place->component;
        const Alternative& alternative = *component.alternative;
        const Numbers numbers{alternative.GetFirstAutomatNumber(), alternative.GetLastAutomatNumber()};
        const bool isRepeatable = MayComeAgain(component);

        ListGap(&component, isRepeatable);
        if (isRepeatable) Add(level_->position, numbers);
        ++level_->position;
        if (isRepeatable) {
            Add(level_->position, numbers);
        } else {
            level_->items.push_back({level_->position, {numbers.first, 0}, numbers.last, {}});
        }

        Level inside = Enter(level_->items.back().children, segment->GetFirstChild());
        Level* const outside = std::exchange(level_, &inside);
        MtfVisitor::VisitSegment(segment);
        if (!walk_.IsNextWithoutGap(&component)) ListGap(&component, isRepeatable);
        level_ = outside;
    }

    void VisitSet(const MtfNode* set) override {
        if (IsRemark(*set) || IsUnrecognised(*set)) {
            MoveBehindRemark();
        } else if (const PlaceEntry* place = index_.PlaceAt(set->GetProd()); place && place->setPosition) {
            // Another one is offered of sets that have a group of fields behind others.
            const bool isRepeatable =
                MayComeAgain(*place->component) && !place->setPosition->setFormat->GroupBeginsAtFirstField();
            ListGap(place->component, isRepeatable);
        }
        ++level_->position;
    }

    Level Enter(std::vector<Item>& items, const MtfNode* first) const {
        Level level{.items = items, .counts = {}};
        for (const MtfNode* node = first; node; node = node->next) ++level.counts[node->GetProd()];
        return level;
    }

    bool MayComeAgain(const Component& component) const {
        const auto count = level_->counts.find(component.automatNumber);
        return count != level_->counts.end() &&
               count->second < static_cast<std::uint32_t>(component.maximumRepeatability);  // -1 is no limit
    }

    // ---- Gaps

    /// Lists what could stand between the last place and the next component, for null the end of the message.
    void ListGap(const Component* next, bool isRepeatable) {
        AutomatonWalk::Path passed;
        if (!walk_.JumpBehind(next, passed, true) && passed.empty()) {
            walk_.Reset();
            if (lastFound_) walk_.Resync(*lastFound_);
            return;
        }
        lastFound_ = next;
        RemoveEndsOfOuterSegments(passed);
        if (!passed.empty()) ListPassed(passed, next, isRepeatable);
        if (isRepeatable && !next->IsSegmentStructure()) {
            const Numbers again{next->automatNumber, next->automatNumber};
            Add(level_->position, again);
            Add(level_->position + 1, again);
        }
    }

    void ListPassed(const AutomatonWalk::Path& passed, const Component* next, bool isRepeatable) {
        const Numbers numbers = NumbersOf(passed);
        if (!next) return Add(level_->position, numbers);

        const bool isChosen = next->alternative->IsExclusive() && !isRepeatable;
        if (isChosen && Holds(numbers.first, numbers.last, next->automatNumber)) return;

        const std::set<int> excluded = ExcludedBy(*next, passed);
        int first = numbers.first;
        for (const int number : excluded) {
            if (!Holds(first, numbers.last, number)) continue;
            if (first < number) Add(level_->position, {first, number - 1});
            first = number + 1;
        }
        if (first <= numbers.last) Add(level_->position, {first, numbers.last});
    }

    Numbers NumbersOf(const AutomatonWalk::Path& passed) const {
        const Component& first = *passed.front()->label;
        const Component& last = *passed.back()->label;
        Numbers numbers{first.automatNumber, last.GetLastAutomatNumber()};

        // Then the way leads from one occurrence of a segment to the next. The end of the segment is not
        // missing.
        const int firstKnown = level_->items.empty() ? numbers.first : level_->items.back().numbers.first;
        if (last.IsSegmentStructure() && last.automatNumber < firstKnown) --numbers.last;

        if (first.alternative->IsExclusive()) numbers.first = first.alternative->GetFirstAutomatNumber();
        if (last.alternative->IsExclusive()) numbers.last = last.alternative->GetLastAutomatNumber();
        return numbers;
    }

    // ---- Items

    /// Nothing can be inserted between a set and the remarks about it.
    void MoveBehindRemark() {
        std::vector<Item>& items = level_->items;
        if (items.empty() || items.back().position != level_->position) return;
        Item& last = items.back();
        if (last.children.empty()) {
            ++last.position;
            return;
        }
        // What could be inserted into a segment stays with it, and is not offered outside of it either.
        Item moved{last.position + 1, last.numbers, last.segmentEnd, {}};
        last.numbers.last = 0;
        items.push_back(std::move(moved));
    }

    void Add(int position, Numbers numbers) {
        std::vector<Item>& items = level_->items;
        if (!items.empty() && items.back().position == position) {
            Item& last = items.back();
            if (last.segmentEnd != 0) {
                if (numbers.last <= last.segmentEnd) return;
                numbers.first = std::max(numbers.first, last.segmentEnd + 1);
            } else if (numbers.first <= last.numbers.last + 1 && last.numbers.first <= numbers.last + 1) {
                last.numbers = {std::min(numbers.first, last.numbers.first),
                                std::max(numbers.last, last.numbers.last)};
                return;
            }
        }
        items.push_back({position, numbers, 0, {}});
    }

    static GHOST_ITEM_T* Export(const std::vector<Item>& items) {
        ListBuilder<GHOST_ITEM_T> list;
        for (const Item& item : items) {
            GHOST_ITEM_T& entry = list.Append();
            entry.position = item.position;
            entry.first = item.numbers.first;
            entry.last = item.numbers.last;
            entry.children = Export(item.children);
        }
        return list.Take();
    }

    const MessageIndex& index_;
    AutomatonWalk walk_;
    const Component* lastFound_ = nullptr;
    Level* level_ = nullptr;
};

}  // namespace

Owned<GHOST_ITEM_T> ListGhosts(const Definition::MessageFormat& format, const MtfNode* tree) {
    return Owned<GHOST_ITEM_T>(GhostHelper(MessageIndex::ForOperation(format)).GetGhosts(tree));
}

}  // namespace Zireru4
