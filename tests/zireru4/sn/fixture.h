#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "api/tree/tree_text.h"
#include "zireru4/sn/evaluation/evaluate.h"

namespace Zireru4::SN {

/// A message format made of rows. Each field position has two formats: the first one, FF<set>-1, has the odd
/// number of the two, the second one, FF<set>-2, the even one.
class TableDefinition final : public DefinitionForRules {
public:
    struct Row {
        int production;
        int number;  ///< of a set; for a segment that of its first set
        std::string_view name;
        std::string_view xmlName = {};
        bool isSegment = false;
    };

    explicit TableDefinition(std::vector<Row> rows) : rows_(std::move(rows)) {}

    std::string_view GetSegmentName(int number) const override { return Named(number, true).name; }
    std::string_view GetSetName(int number) const override { return Named(number, false).name; }
    std::string_view GetSetXmlName(int number) const override { return Named(number, false).xmlName; }

    std::optional<int> GetSetNumber(int production) const override {
        for (const Row& row : rows_) {
            if (row.production == production && !row.isSegment) return row.number;
        }
        return std::nullopt;
    }
    std::optional<int> GetFirstAutomatNumber(int production) const override { return production; }
    NodeNumbers GetNodeNumbers(int, std::uint32_t fieldPosition) const override {
        constexpr std::uint32_t kMostFields = 100;
        if (fieldPosition > kMostFields) return {};
        const int last = 2 * static_cast<int>(fieldPosition);
        return {last - 1, last + 1, firstInGroup != 0 && fieldPosition >= firstInGroup};
    }
    FieldFormatRef GetFieldNumbers(int set, int field) const override {
        return {static_cast<std::uint32_t>(*GetSetNumber(set)), field % 2 ? 1u : 2u};
    }

    /// "SHIP 2 field 1": counts the nodes with the same number in the whole message.
    std::string Describe(const Dunex::Engine::MtfNode* tree, const Dunex::Engine::MtfNode* node) const {
        if (!node) return "";
        if (IsField(*node)) {
            const auto* set = node->parent->GetKind() == Dunex::Engine::MtfNodeKind::FieldGroup
                                  ? node->parent->parent
                                  : node->parent;
            return Describe(tree, set) + " field " + std::to_string((node->GetApos() + 1) / 2);
        }
        int count = 0;
        CountUpTo(tree, *node, count);
        for (const Row& row : rows_) {
            if (row.production == node->GetProd()) return std::string(row.name) + " " + std::to_string(count);
        }
        return "?";
    }

    std::uint32_t firstInGroup = 0;  ///< the first position of each set that is in its groups; 0 for none

private:
    Row Named(int number, bool isSegment) const {
        for (const Row& row : rows_) {
            if (row.number == number && row.isSegment == isSegment) return row;
        }
        return {};
    }

    static bool IsField(const Dunex::Engine::MtfNode& node) {
        return node.GetKind() >= Dunex::Engine::MtfNodeKind::CompositeField;
    }

    static bool CountUpTo(const Dunex::Engine::MtfNode* first, const Dunex::Engine::MtfNode& last,
                          int& count) {
        for (const auto* node = first; node; node = node->next) {
            if (IsField(*node)) continue;
            if (node->GetProd() == last.GetProd() && node->GetKind() == last.GetKind()) ++count;
            if (node == &last || CountUpTo(node->GetFirstChild(), last, count)) return true;
        }
        return false;
    }

    std::vector<Row> rows_;
};

/// A field of a tree for TableDefinition, without value for null.
inline Dunex::Engine::MtfNode* F(int position, const char* value, int format = 1) {
    return ::Field(0, 2 * position - 2 + format, value);
}

inline Dunex::Engine::MtfNode* SetNode(int production,
                                       std::initializer_list<Dunex::Engine::MtfNode*> fields) {
    return With(Dunex::Engine::CreateSetNode(production), fields);
}

inline Dunex::Engine::MtfNode* GroupNode(std::initializer_list<Dunex::Engine::MtfNode*> fields) {
    return With(Dunex::Engine::CreateFieldGroupNode(0, 0), fields);
}

inline Dunex::Engine::MtfNode* SegmentNode(int production,
                                           std::initializer_list<Dunex::Engine::MtfNode*> sets) {
    return With(Dunex::Engine::CreateSegmentNode(production), sets);
}

/// A whole message: its top level.
inline OwnedTree MessageOf(std::initializer_list<Dunex::Engine::MtfNode*> nodes) {
    for (auto* node : nodes) {
        if (node != *nodes.begin()) (*nodes.begin())->AddSibling(node);
    }
    return Own(*nodes.begin());
}

}  // namespace Zireru4::SN
