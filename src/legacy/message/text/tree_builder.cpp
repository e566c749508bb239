#include "legacy/message/text/tree_builder.h"

#include <string>
#include <vector>

#include "api/tree/growing_tree.h"
#include "runtime/ascii.h"

using Dunex::Engine::GrowingTree;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Dunex::Engine::OwnedTree;

namespace Legacy {

namespace {

class TreeBuilder {
public:
    TreeBuilder(const MessageGrammar& grammar, bool buildComponents)
        : message_(grammar), buildComponents_(buildComponents) {}

    OwnedTree Build(const ParsedMessage& message) {
        for (const SetLine& set : message.sets) {
            EnterSegment(set.place.segment);
            AddSet(set);
        }
        return tree_.Take();
    }

private:
    using Level = GrowingTree::Level;

    /// An open segment, or the message as the first one.
    struct OpenSegment {
        const Segment* segment = nullptr;
        Level children;
    };

    /// Opens and closes segments until this one is the innermost.
    void EnterSegment(const Segment* segment) {
        if (segment == segments_.back().segment) return;
        std::vector<const Segment*> around;  // the innermost first
        for (; segment; segment = segment->parent) around.push_back(segment);
        std::size_t depth = 1;
        while (depth < segments_.size() && depth <= around.size() &&
               segments_[depth].segment == around[around.size() - depth]) {
            ++depth;
        }
        segments_.resize(depth);
        for (; depth <= around.size(); ++depth) {
            const Segment* opened = around[around.size() - depth];
            MtfNode* node = tree_.Append(segments_.back().children, MtfNodeKind::Segment, opened->start);
            segments_.push_back({opened, {node}});
        }
    }

    void AddSet(const SetLine& set) {
        production_ = set.place.row;
        MtfNode* node = tree_.Append(segments_.back().children, MtfNodeKind::Set, production_);
        if (set.set->specialNumber == kUnrecognisedSet) node->SetText(std::string(set.identifier));
        if (!set.place.accepted) {
            node->SetValid(false);
            for (std::size_t i = 1; i < segments_.size(); ++i) segments_[i].children.parent->SetValid(false);
        }
        if (!set.set->grammar) return;
        grammar_ = set.set->grammar;
        const Shared::IndexedSet* row = message_.Index().FindSet(production_);
        if (row && row->repeatable && grammar_->Definition().firstRepeated == 0) node->extra = 1;
        AddFields(set.fields, node);
    }

    /// Goes through the positions of a set, each with its field or without. A run that repeats gets a group
    /// for each repetition.
    void AddFields(const std::vector<ParsedField>& fields, MtfNode* set) {
        next_ = fields.data();
        end_ = next_ + fields.size();
        SkipUnmatched();
        Level children{set};
        for (int entry = 1; entry <= grammar_->EntryCount();) {
            const int group = grammar_->Entry(entry).group;
            if (group == 0) {
                entry = AddField(entry, children);
                continue;
            }
            int behind = entry;
            do {
                MtfNode* node = tree_.Append(children, MtfNodeKind::FieldGroup, production_, group);
                node->SetAbsent(next_ == end_ || grammar_->Entry(next_->entry).group != group);
                Level members{node};
                for (behind = entry;
                     behind <= grammar_->EntryCount() && grammar_->Entry(behind).group == group;) {
                    behind = AddField(behind, members);
                }
            } while (next_ != end_ && next_->entry >= entry && next_->entry < behind);
            entry = behind;
        }
    }

    void SkipUnmatched() {
        while (next_ != end_ && next_->entry == 0) ++next_;
    }

    /// Adds the field of the position that begins with an entry. Answers the first entry of the next
    /// position.
    int AddField(int entry, Level& siblings) {
        const int position = grammar_->Entry(entry).position;
        if (next_ != end_ && grammar_->Entry(next_->entry).position == position) {
            AddPresentField(*next_++, siblings);
            SkipUnmatched();
        } else {
            AddValue(entry, {}, siblings)->SetAbsent(true);
        }
        return grammar_->LastAlternative(entry) + 1;
    }

    /// An empty value and none are the same.
    MtfNode* AddValue(int entry, std::string_view value, Level& siblings) {
        const bool isComposite = grammar_->Entry(entry).IsComposite();
        const auto kind = isComposite ? MtfNodeKind::CompositeValue : MtfNodeKind::ElementalField;
        return value.empty() ? tree_.Append(siblings, kind, production_, entry)
                             : tree_.AppendValue(siblings, kind, production_, entry, value);
    }

    void AddPresentField(const ParsedField& field, Level& siblings) {
        const Shared::FieldAlternative& entry = grammar_->Entry(field.entry);
        const bool hasComponents = entry.IsComposite() || (entry.HasTemplate() && !field.components.empty());
        if (buildComponents_ && hasComponents && !field.isFaulty) {
            AddComposite(field, siblings);
        } else {
            // What only looks like a descriptor is part of the value.
            std::string whole;
            const bool isForeign = field.isFaulty && !field.descriptor.empty() &&
                                   Ascii::Trim(field.descriptor) != entry.descriptor;
            if (isForeign) {
                whole = field.descriptor;
                (whole += message_.Index().classDefinition.descriptor_marker) += field.value;
            }
            const std::string_view value = WithoutPadding(isForeign ? whole : field.value, entry);
            AddValue(field.entry, value, siblings)->SetValid(!field.isFaulty);
        }
    }

    std::string_view WithoutPadding(std::string_view value, const Shared::FieldAlternative& entry) const {
        if (grammar_->Definition().IsColumnar()) {
            if (entry.justification == 'L') return Ascii::TrimRight(value);
            return entry.justification == 'R' ? Ascii::TrimLeft(value) : Ascii::Trim(value);
        }
        const bool isFreeText = entry.kind == 'F' || entry.kind == 'B';
        if (!isFreeText || !value.starts_with('\n') || production_ == kUnrecognisedSet) return value;
        // Without the line feed a marker would stand behind that of the field, and end the set.
        const bool isNeeded = value.size() > 1 && value[1] == message_.Index().classDefinition.field_marker;
        return value.substr(isNeeded ? 0 : 1);
    }

    /// A value that was not cut stands in the first component.
    void AddComposite(const ParsedField& field, Level& siblings) {
        Level children{tree_.Append(siblings, MtfNodeKind::CompositeField, production_, field.entry)};
        const Shared::FieldAlternative& entry = grammar_->Entry(field.entry);
        const bool isCut = !field.components.empty();
        const std::size_t count = isCut ? field.components.size() : entry.components.size();
        for (std::size_t i = 0; i < count; ++i) {
            const std::string_view value = isCut    ? field.components[i]
                                           : i == 0 ? WithoutPadding(field.value, entry)
                                                    : std::string_view();
            const int number = static_cast<int>(i) + 1;
            constexpr auto kind = MtfNodeKind::Component;
            MtfNode* component =
                value.empty() ? tree_.Append(children, kind, production_, field.entry, number)
                              : tree_.AppendValue(children, kind, production_, field.entry, value, number);
            component->SetAbsent(!isCut);
        }
    }

    const MessageGrammar& message_;
    bool buildComponents_;
    GrowingTree tree_;
    std::vector<OpenSegment> segments_{1};

    // Of the set that is being made.
    int production_ = 0;
    const SetGrammar* grammar_ = nullptr;
    const ParsedField *next_ = nullptr, *end_ = nullptr;
};

}  // namespace

OwnedTree BuildTree(const MessageGrammar& grammar, const ParsedMessage& message, bool buildComponents) {
    return TreeBuilder(grammar, buildComponents).Build(message);
}

}  // namespace Legacy
