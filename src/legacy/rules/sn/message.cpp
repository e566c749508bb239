#include "legacy/rules/sn/message.h"

#include <algorithm>
#include <numeric>

#include "api/tree/node_kinds.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Legacy {

namespace {

/// A segment has the number of its first set, also when another segment opens it.
int SegmentNumber(const Shared::DefinitionIndex& index, int startRow) {
    for (int row = startRow; row >= 1 && row <= index.RowCount(); ++row) {
        const Shared::IndexedSet& entry = *index.FindSet(row);
        if (!entry.segmentStart && !entry.segmentEnd) return entry.setNumber;
    }
    return 0;
}

/// Puts down the sets and fields of a tree in message order.
class TreeReader {
public:
    TreeReader(const Shared::DefinitionIndex& index, SN_MESSAGE_T& message)
        : index_(index), message_(message) {}

    void ReadLevel(const MtfNode* first) {
        for (const MtfNode* node = first; node; node = node->next) {
            if (node->GetKind() == MtfNodeKind::Segment) {
                const std::size_t begin = message_.lines.size();
                ReadLevel(node->GetFirstChild());
                // An outer segment that begins with the same set writes over the end of the inner one.
                if (message_.lines.size() > begin) message_.lines[begin].segmentEnd = message_.SetCount();
            } else if (node->GetKind() == MtfNodeKind::Set) {
                ReadSet(*node);
            }
        }
    }

private:
    void ReadSet(const MtfNode& node) {
        SN_SET_LINE_T& line = message_.lines.emplace_back();
        const Shared::IndexedSet* entry = index_.FindSet(node.GetProd());
        if (!entry) return;
        line.sfi = entry->sfi;
        line.text = entry->name;
        line.setNumber = entry->setNumber;
        if (!entry->definition) return;
        line.fields.reserve(entry->definition->alternatives.size());
        std::size_t needed = 0;  // fields up to the last one that has a value or ought to have one
        ReadFields(node.GetFirstChild(), *entry->definition, line, needed);
        line.fields.resize(needed);
    }

    void ReadFields(const MtfNode* first, const Shared::SetDefinition& set, SN_SET_LINE_T& line,
                    std::size_t& needed) {
        for (const MtfNode* node = first; node; node = node->next) {
            if (node->GetKind() == MtfNodeKind::FieldGroup) {
                ReadFields(node->GetFirstChild(), set, line, needed);
            } else if (IsField(*node)) {
                const auto number = static_cast<std::size_t>(node->GetApos());
                SN_FIELD_T& field = line.fields.emplace_back();
                if (number >= 1 && number <= set.alternatives.size())
                    field.definition = &set.alternatives[number - 1];
                field.value = ValueOf(*node);
                const char occurrence = field.definition ? field.definition->occurrence : 'O';
                if (!field.value.empty() || occurrence == 'M' || occurrence == 'R')
                    needed = line.fields.size();
            }
        }
    }

    std::string_view ValueOf(const MtfNode& node) {
        if (HoldsValue(node)) return node.GetValue() ? node.GetValue() : std::string_view();
        return message_.texts.emplace_back(Dunex::Engine::GetMtfNodeValue(&node));
    }

    const Shared::DefinitionIndex& index_;
    SN_MESSAGE_T& message_;
};

}  // namespace

std::vector<SN_SET_DEF_T> BuildDefArray(const Shared::DefinitionIndex& index) {
    std::vector<SN_SET_DEF_T> rows;
    for (int number = 1; number <= index.RowCount(); ++number) {
        const Shared::IndexedSet& entry = *index.FindSet(number);
        SN_SET_DEF_T& row = rows.emplace_back();
        row.segmentStart = entry.segmentStart;
        row.repeatable = entry.repeatable;
        if (entry.parentSegment) row.enclosingSegment = SegmentNumber(index, entry.parentSegment);
        if (entry.segmentStart || entry.segmentEnd) continue;
        row.setNumber = entry.setNumber;
        row.initial = entry.initial;
        row.repeatable |= entry.segmentLink == number;
        if (!entry.definition) continue;
        row.type = entry.definition->type;
        row.firstRepeated = entry.definition->firstRepeated;
        row.lastRepeated = entry.definition->lastRepeated;
    }
    return rows;
}

SN_MESSAGE_T::SN_MESSAGE_T(const std::vector<SN_SET_DEF_T>& definition) : definition_(&definition) {
    for (std::size_t row = 0; row < definition.size(); ++row) {
        if (definition[row].setNumber) rowOf_.push_back(row);
    }
}

void SN_MESSAGE_T::NotePlaces() {
    places_.resize(lines.size());
    std::iota(places_.begin(), places_.end(), 1);
    std::ranges::stable_sort(places_, {}, [&](int place) { return Set(place).setNumber; });
}

std::span<const int> SN_MESSAGE_T::PlacesOf(int setNumber) const {
    const auto found =
        std::ranges::equal_range(places_, setNumber, {}, [&](int place) { return Set(place).setNumber; });
    return {found.begin(), found.end()};
}

std::span<const SN_SET_DEF_T> SN_MESSAGE_T::RowsFrom(int setNumber) const {
    if (setNumber < 1 || setNumber > static_cast<int>(rowOf_.size())) return {};
    return Rows().subspan(rowOf_[static_cast<std::size_t>(setNumber - 1)]);
}

SN_MESSAGE_T SnMessageOfTree(const Shared::DefinitionIndex& index,
                             const std::vector<SN_SET_DEF_T>& definition, const MtfNode* tree) {
    SN_MESSAGE_T message(definition);
    TreeReader(index, message).ReadLevel(tree);
    message.NotePlaces();
    return message;
}

}  // namespace Legacy
