/*
 * Turns the tree of a message into a flat list of sets in message order and notes, by row of the
 * definition, where known sets and segments stand. A set is noted when the walk meets it, a
 * segment only after its content has been read, as its last set is not known earlier. Field values
 * are views into the tree or into texts that the message keeps, so both must live as long as the
 * values are used.
 */
#include "legacy/rules/sn/message.h"

#include "api/tree/node_kinds.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Legacy {

namespace {

/// Puts down the sets and fields of a tree in message order.
class TreeReader {
public:
    explicit TreeReader(SnMessage& message) : message_(message) {}

    void ReadLevel(const MtfNode* first) {
        for (const MtfNode* node = first; node; node = node->next) {
            if (node->GetKind() == MtfNodeKind::Segment) {
                const int before = message_.SetCount();
                ReadLevel(node->GetFirstChild());
                // With 4 sets before and 3 read inside, the segment stands at 5 to 7. One without
                // sets gets no place.
                if (message_.SetCount() > before)
                    message_.AddSegment(node->GetProd(), before + 1, message_.SetCount());
            } else if (node->GetKind() == MtfNodeKind::Set) {
                ReadSet(*node);
            }
        }
    }

private:
    void ReadSet(const MtfNode& node) {
        const Shared::IndexedSet* row = message_.Index().FindSet(node.GetProd());
        SnSet& set = message_.AddSet(row);
        // An unknown set stays in the list without fields, so that later sets keep their right
        // places.
        if (!row || !row->definition) return;
        set.fields.reserve(row->definition->alternatives.size());
        std::size_t needed = 0;  // fields up to the last one that has a value or ought to have one
        ReadFields(node.GetFirstChild(), *row->definition, set, needed);
        // Cuts empty optional fields at the end: "A", "", "" leaves one field, but all three if
        // the last is required.
        set.fields.resize(needed);
    }

    void ReadFields(const MtfNode* first, const Shared::SetDefinition& definition, SnSet& set,
                    std::size_t& needed) {
        for (const MtfNode* node = first; node; node = node->next) {
            if (node->GetKind() == MtfNodeKind::FieldGroup) {
                ReadFields(node->GetFirstChild(), definition, set, needed);
            } else if (IsField(*node)) {
                SnField& field = set.fields.emplace_back();
                field.definition = definition.FindField(node->GetApos());
                field.value = ValueOf(*node);
                const char occurrence = field.definition ? field.definition->occurrence : 'O';
                if (!field.value.empty() || Shared::IsRequired(occurrence)) needed = set.fields.size();
            }
        }
    }

    std::string_view ValueOf(const MtfNode& node) {
        if (HoldsValue(node)) return node.GetValue() ? node.GetValue() : std::string_view();
        // Elements of a std::list do not move when more are added, so the view stays valid.
        return message_.texts.emplace_back(Dunex::Engine::GetMtfNodeValue(&node));
    }

    SnMessage& message_;
};

}  // namespace

bool HasData(std::string_view value, const Shared::DefinitionIndex& index) {
    value = Ascii::Trim(value);
    return !value.empty() && !IsOnly(index.classDefinition.no_data_marker, value);
}

SnSet& SnMessage::AddSet(const Shared::IndexedSet* row) {
    SnSet& set = sets_.emplace_back();
    if (row) {
        set.sfi = row->sfi;
        set.name = row->name;
        set.number = row->setNumber;
        // The new set is already counted, so SetCount() is its own place, 1 for the first. A row
        // with position 0 gets none.
        if (row->position)
            places_[static_cast<std::size_t>(row->position)].push_back({SetCount(), SetCount()});
    }
    return set;
}

void SnMessage::AddSegment(int start, int firstSet, int lastSet) {
    const Shared::IndexedSet* row = index_->FindSet(start);
    // A segment without a known row or position is left out silently.
    if (row && row->position) places_[static_cast<std::size_t>(row->position)].push_back({firstSet, lastSet});
}

SnMessage SnMessageOfTree(const Shared::DefinitionIndex& index, const MtfNode* tree) {
    SnMessage message(index);
    TreeReader(message).ReadLevel(tree);
    return message;
}

}  // namespace Legacy
