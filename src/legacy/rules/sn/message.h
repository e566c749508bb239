#pragma once

#include <list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include <boost/container/small_vector.hpp>
#include <dunex/mtf_node.h>

#include "shared/message_view/definition_index.h"

namespace Legacy {

struct SnField {
    const Shared::FieldAlternative* definition = nullptr;  ///< null: rules do not see the field
    std::string_view value = {};
    bool isFaulty = false;  ///< has an error already: no comparison looks at the value
    int line = 0;
};

/// The text of a field says more than that there are no data.
bool HasData(std::string_view value, const Shared::DefinitionIndex& index);

struct SnSet {
    std::string_view sfi = {};
    std::string_view name = {};  ///< another name for the set; of an unrecognised one what is written
    int number = 0;              ///< as rules count sets
    int line = 0;
    std::vector<SnField> fields = {};
};

/// Where a set or segment stands: places of its first and last set in the message, from 1.
struct SnPlace {
    int firstSet = 0, lastSet = 0;
};

/// A message as SN rules see it. Readers add its sets and segments in message order.
class SnMessage {
public:
    explicit SnMessage(const Shared::DefinitionIndex& index)
        : index_(&index), places_(static_cast<std::size_t>(index.RowCount()) + 1) {
        sets_.reserve(places_.size());
    }

    /// `row` is null for a set that no rule knows. The reference lasts until the next set is added.
    SnSet& AddSet(const Shared::IndexedSet* row);
    /// `start` is the row of its "(START)".
    void AddSegment(int start, int firstSet, int lastSet);

    const Shared::DefinitionIndex& Index() const { return *index_; }
    int SetCount() const { return static_cast<int>(sets_.size()); }
    const SnSet& Set(int place) const { return sets_[static_cast<std::size_t>(place - 1)]; }

    /// Where a row of the definition stands, in message order; a segment has the row of its "(START)".
    std::span<const SnPlace> Places(int row) const {
        const auto& places = places_[static_cast<std::size_t>(row)];
        return {places.data(), places.size()};
    }

    std::list<std::string> texts;  ///< values that had to be put together

private:
    const Shared::DefinitionIndex* index_;
    std::vector<SnSet> sets_;
    std::vector<boost::container::small_vector<SnPlace, 2>> places_;  ///< by row
};

/// The message that a tree holds. Lasts as long as the tree.
SnMessage SnMessageOfTree(const Shared::DefinitionIndex& index, const Dunex::Engine::MtfNode* tree);

}  // namespace Legacy
