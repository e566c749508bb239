#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include <dunex/mtf_node.h>

#include "shared/message_view/definition_index.h"

// Conditions ask for the first, the next and the number of occurrences of sets and fields. AcnMessage lists
// what stands beside each other once; a place is an entry of such a list.

namespace Legacy {

/// What a reference names.
enum class AcnRefKind { Segment, Set, FieldGroup, Field, Alternative, Unknown };

/// The occurrences of one item beside each other.
struct AcnOccurrences {
    struct Occurrence {
        const Dunex::Engine::MtfNode* node;
        /// Of a set: counts all sets of the message. Of a field: counts the fields of its set. Segments and
        /// field groups have that of their first one.
        int number;
    };
    std::vector<Occurrence> items = {};  ///< those that a subscript can name
    int count = 0;
    int valued = 0;  ///< with a value
};

/// An occurrence in the message, or nowhere. Lasts as long as the AcnMessage that made it.
class AcnPlace {
public:
    AcnPlace() = default;

    bool IsPositioned() const;
    bool IsField() const { return fields_ && !isGroup_; }
    /// A set, a field group, or a field with a value.
    bool HasContent() const;

    /// Of a segment, the number of its first set.
    int SetNumber() const;
    /// The number of the field in its set; 0 for a set.
    int Position() const;
    /// The row of the set or segment; 0 for nowhere.
    int Production() const;
    AcnRefKind ElementKind() const;

    int Occurrences() const;
    int ValuedOccurrences() const;
    /// Goes on by so many occurrences, at last to nowhere.
    void Advance(int count);

    /// The set or segment; of a field the set that it stands in.
    const Dunex::Engine::MtfNode* SetNode() const;
    /// Only of a positioned field.
    const Dunex::Engine::MtfNode* FieldNode() const;
    /// The value of a field without blanks around it.
    std::string Value() const;

private:
    friend class AcnMessage;

    const AcnOccurrences* sets_ = nullptr;
    const AcnOccurrences* fields_ = nullptr;  ///< null for a set
    std::size_t set_ = 0, field_ = 0;
    bool isGroup_ = false;
};

/// A message tree as conditions see it.
class AcnMessage {
public:
    AcnMessage(const Shared::DefinitionIndex& index, const Dunex::Engine::MtfNode* tree);
    AcnMessage(const AcnMessage&) = delete;

    /// The first occurrence of the segment, right below the scope, that encloses the row. A scope that is
    /// nowhere is the message.
    AcnPlace FindSegmentAround(int number, const AcnPlace& scope) const;

    /// The first occurrence, right below the scope, of a set or segment with the row `number`, or of a field
    /// with the position `number`. Throws AcnRuleError when the scope cannot hold such an item.
    AcnPlace Find(AcnRefKind kind, int number, const AcnPlace& scope);

    /// The definition of a field. Throws AcnFailure when there is none.
    const Shared::FieldAlternative& DefinitionOf(const AcnPlace& field) const;

    const Shared::DefinitionIndex& Index() const { return index_; }

private:
    using MtfNode = Dunex::Engine::MtfNode;

    void ListSets(const MtfNode* parent, const MtfNode* first, int& number);
    AcnPlace FirstOf(const MtfNode* parent, int production) const;
    const AcnOccurrences& FieldsOf(const MtfNode* set, int position);
    AcnOccurrences ListFields(const MtfNode* set, int position) const;
    const Shared::FieldAlternative& DefinitionOf(const MtfNode* set, const MtfNode* field) const;

    const Shared::DefinitionIndex& index_;
    /// By the node that holds them (null: the message), and row or position; 0 stands for field groups.
    std::map<std::pair<const MtfNode*, int>, AcnOccurrences> occurrences_;
};

}  // namespace Legacy
