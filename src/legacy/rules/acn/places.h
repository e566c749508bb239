#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include <dunex/mtf_node.h>

#include "shared/message_view/definition_index.h"

// Conditions ask for the first, the next and the number of occurrences of sets and fields. AcnMessage lists
// what stands beside each other when it is asked for, once; a place is an entry of such a list.

namespace Legacy {

/// What a reference names.
enum class AcnRefKind { Segment, Set, FieldGroup, Field, Alternative, Unknown };

/// Where an item stands in the message.
struct AcnOccurrence {
    AcnRefKind kind = AcnRefKind::Unknown;
    const Dunex::Engine::MtfNode* set = nullptr;  ///< or segment; of a field the set that it stands in
    int row = 0;                                  ///< in the definition
    int setNumber = 0;  ///< counts all sets of the message; of a segment that of its first one
    const Dunex::Engine::MtfNode* field = nullptr;  ///< or field group
    int fieldNumber = 0;  ///< counts the fields of the set; of a group that of its first one
    const Shared::FieldAlternative* definition = nullptr;  ///< of a field
};

/// The occurrences of one item beside each other.
struct AcnOccurrences {
    std::vector<AcnOccurrence> items = {};  ///< those that a subscript can name
    int count = 0;
    int valued = 0;  ///< with a value
};

/// One of them, or nowhere: then whatever is asked of it is 0 or null. Lasts as long as the AcnMessage that
/// made it.
class AcnPlace {
public:
    AcnPlace() = default;
    explicit AcnPlace(const AcnOccurrences& all) : all_(&all) {}

    bool IsPositioned() const { return all_ && index_ < all_->items.size(); }
    const AcnOccurrence& operator*() const { return IsPositioned() ? all_->items[index_] : kNowhere; }
    const AcnOccurrence* operator->() const { return &**this; }

    int Occurrences() const { return IsPositioned() ? all_->count : 0; }
    int ValuedOccurrences() const { return IsPositioned() ? all_->valued : 0; }
    /// Goes on by so many occurrences, at last to nowhere.
    void Advance(int count) { index_ += static_cast<std::size_t>(count); }

    /// A set, a field group, or a field with a value.
    bool HasContent() const;
    /// The value of a field without blanks around it.
    std::string Value() const;

private:
    static constexpr AcnOccurrence kNowhere = {};

    const AcnOccurrences* all_ = nullptr;
    std::size_t index_ = 0;
};

/// A message tree as conditions see it.
class AcnMessage {
public:
    AcnMessage(const Shared::DefinitionIndex& index, const Dunex::Engine::MtfNode* tree)
        : index_(index), tree_(tree) {}
    AcnMessage(const AcnMessage&) = delete;

    /// The first occurrence of the segment, right below the scope, that encloses the row. A scope that is
    /// nowhere is the message.
    AcnPlace FindSegmentAround(int number, const AcnPlace& scope);

    /// The first occurrence, right below the scope, of a set or segment with the row `number`, or of a field
    /// with the position `number`. Throws AcnRuleError when the scope cannot hold such an item, and
    /// AcnFailure when it has a field without definition.
    AcnPlace Find(AcnRefKind kind, int number, const AcnPlace& scope);

    const Shared::DefinitionIndex& Index() const { return index_; }

private:
    using MtfNode = Dunex::Engine::MtfNode;

    AcnPlace FirstOf(const AcnPlace& scope, int production);
    void ListSets(const AcnPlace& scope);
    AcnOccurrences ListFields(const AcnOccurrence& set, int position) const;

    static constexpr int kGroups = -1;

    const Shared::DefinitionIndex& index_;
    const MtfNode* const tree_;
    std::set<const MtfNode*> listed_;  ///< segments whose sets have been listed; null: the message
    /// By the node that holds them (null: the message), and row, position or kGroups.
    std::map<std::pair<const MtfNode*, int>, AcnOccurrences> occurrences_;
};

}  // namespace Legacy
