#include "legacy/message/text/tree_builder.h"

#include <string>
#include <vector>

#include "runtime/ascii.h"

using Dunex::Engine::MtfNode;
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
        return std::move(tree_);
    }

private:
    /// A node and its last child, or the top level of the tree.
    struct Level {
        MtfNode* parent = nullptr;
        MtfNode* last = nullptr;
        const Segment* segment = nullptr;
    };

    MtfNode* Add(MtfNode* node, Level& level) {
        node->SetParent(level.parent);
        if (level.last) {
            level.last->next = node;
        } else if (level.parent) {
            level.parent->firstChild = node;
        } else {
            tree_.reset(node);
        }
        return level.last = node;
    }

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
            MtfNode* node = Add(Dunex::Engine::CreateSegmentNode(opened->start), segments_.back());
            segments_.push_back({node, nullptr, opened});
        }
    }

    void AddSet(const SetLine& set) {
        const bool isUnrecognised = set.set->specialNumber == kUnrecognisedSet;
        production_ = set.place.row;
        MtfNode* node = isUnrecognised
                            ? Dunex::Engine::CreateSetNodeWithText(production_, set.place.accepted,
                                                                   std::string(set.identifier))
                            : Dunex::Engine::CreateSetNodeWithValidity(production_, set.place.accepted);
        Add(node, segments_.back());
        if (!set.place.accepted) {
            for (std::size_t i = 1; i < segments_.size(); ++i) segments_[i].parent->SetValid(false);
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
        Level children{set};
        for (int entry = 1; entry <= grammar_->EntryCount();) {
            const int group = grammar_->Entry(entry).group;
            if (group == 0) {
                entry = AddField(entry, children);
                continue;
            }
            int behind = entry;
            do {
                SkipUnmatched();
                MtfNode* node = Dunex::Engine::CreateFieldGroupNode(production_, group);
                node->SetAbsent(next_ == end_ || grammar_->Entry(next_->entry).group != group);
                Level members{Add(node, children)};
                for (behind = entry;
                     behind <= grammar_->EntryCount() && grammar_->Entry(behind).group == group;) {
                    behind = AddField(behind, members);
                }
                SkipUnmatched();
            } while (next_ != end_ && next_->entry >= entry && next_->entry < behind);
            entry = behind;
        }
    }

    void SkipUnmatched() {
        while (next_ != end_ && next_->entry == 0) ++next_;
    }

    /// The next field of the text stands at the position of an entry.
    bool IsNext(int entry) const {
        return next_ != end_ && next_->entry > 0 &&
               grammar_->Entry(next_->entry).position == grammar_->Entry(entry).position;
    }

    /// Adds the field of the position that begins with an entry. Answers the first entry of the next
    /// position.
    int AddField(int entry, Level& siblings) {
        SkipUnmatched();
        const int position = grammar_->Entry(entry).position;
        if (IsNext(entry)) {
            Add(PresentField(*next_++), siblings);
        } else {
            Add(NodeOf(entry), siblings)->SetAbsent(true);
        }
        while (entry <= grammar_->EntryCount() && grammar_->Entry(entry).position == position) ++entry;
        return entry;
    }

    MtfNode* NodeOf(int entry) const {
        return grammar_->Entry(entry).kind == 'C'
                   ? Dunex::Engine::CreateCompositeValueNode(production_, entry)
                   : Dunex::Engine::CreateElementalFieldNode(production_, entry);
    }

    MtfNode* PresentField(const ParsedField& field) {
        const Shared::FieldAlternative& entry = grammar_->Entry(field.entry);
        const bool hasComponents = entry.kind == 'C' || (entry.kind == 'T' && !field.components.empty());
        if (buildComponents_ && hasComponents && !field.isFaulty) return CompositeField(field);

        MtfNode* node = NodeOf(field.entry);
        SetValue(node, ValueOf(field, entry));
        node->SetValid(!field.isFaulty);
        return node;
    }

    std::string_view ValueOf(const ParsedField& field, const Shared::FieldAlternative& entry) const {
        std::string_view value = field.value;
        if (grammar_->Definition().type == 'C') {
            return entry.justification == 'R' ? Ascii::TrimLeft(value) : Ascii::TrimRight(value);
        }
        if (entry.kind == 'F' && value.starts_with('\n')) value.remove_prefix(1);
        return value;
    }

    MtfNode* CompositeField(const ParsedField& field) {
        MtfNode* node = Dunex::Engine::CreateCompositeFieldNode(production_, field.entry);
        Level children{node};
        // A value that was not cut stands in the first component.
        const bool isCut = !field.components.empty();
        const std::size_t count =
            isCut ? field.components.size() : grammar_->Entry(field.entry).components.size();
        for (std::size_t i = 0; i < count; ++i) {
            MtfNode* component =
                Dunex::Engine::CreateComponentNode(production_, field.entry, static_cast<int>(i) + 1);
            Add(component, children);
            if (isCut || i == 0) SetValue(component, isCut ? field.components[i] : field.value);
            component->SetAbsent(!isCut);
        }
        return node;
    }

    void SetValue(MtfNode* node, std::string_view value) {
        if (value.empty()) return;
        value_ = value;
        node->SetValue(value_.c_str());
    }

    const MessageGrammar& message_;
    bool buildComponents_;
    OwnedTree tree_;
    std::vector<Level> segments_{1};  ///< the message and the open segments
    std::string value_;               ///< gives each value its zero byte at the end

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
