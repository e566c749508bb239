#pragma once

#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include <dunex/mtf_node.h>

#include "shared/message_view/definition_index.h"

/// What SN rules see of a message and of its definition.
///
/// Rules count sets from 1, without the bounds of segments, and call a segment by its first set. A *place* is
/// the number of a set in the message, or of a field in its set, from 1.
namespace Legacy {

/// A row of the message definition.
struct SN_SET_DEF_T {
    int setNumber = 0;         ///< 0 for the bounds of a segment
    int enclosingSegment = 0;  ///< the innermost one, by its first set; 0 at the top
    bool segmentStart = false;
    bool initial = false;  ///< opens a segment, or a choice in it
    bool repeatable = false;
    char type = 0;                            ///< 'C' columnar
    int firstRepeated = 0, lastRepeated = 0;  ///< positions of the fields that repeat; 0 for none
};

/// The rows of a message definition, in order.
std::vector<SN_SET_DEF_T> BuildDefArray(const Shared::DefinitionIndex& index);

struct SN_FIELD_T {
    const Shared::FieldAlternative* definition = nullptr;  ///< null: rules do not see the field
    std::string_view descriptor = {}, value = {};
    bool faulty = false;  ///< has an error already: no comparison looks at the value
    int line = 0;
};

struct SN_SET_LINE_T {
    std::string_view sfi = {};
    std::string_view text = {};  ///< another name for the set; of an unrecognised one what is written
    int setNumber = 0;
    int segmentEnd = 0;  ///< on a set that opens segments: place of the last set of the outermost one
    int line = 0;
    std::vector<SN_FIELD_T> fields = {};
};

/// The sets of a message. Fill in `lines`, then call NotePlaces; do so again after set numbers have changed.
class SN_MESSAGE_T {
public:
    explicit SN_MESSAGE_T(const std::vector<SN_SET_DEF_T>& definition);

    // Lines point into `texts`.
    SN_MESSAGE_T(SN_MESSAGE_T&&) = default;
    SN_MESSAGE_T& operator=(SN_MESSAGE_T&&) = default;

    void NotePlaces();

    int SetCount() const { return static_cast<int>(lines.size()); }
    const SN_SET_LINE_T& Set(int place) const { return lines[static_cast<std::size_t>(place - 1)]; }
    const SN_FIELD_T& Field(int place, int field) const {
        return Set(place).fields[static_cast<std::size_t>(field - 1)];
    }

    /// The places of all sets with a number, in order.
    std::span<const int> PlacesOf(int setNumber) const;
    /// The row with a set number, and those behind it; empty when there is none, as for special sets.
    std::span<const SN_SET_DEF_T> RowsFrom(int setNumber) const;
    /// All rows, in order.
    std::span<const SN_SET_DEF_T> Rows() const { return *definition_; }

    std::vector<SN_SET_LINE_T> lines;
    std::deque<std::string> texts;  ///< values that had to be put together

private:
    const std::vector<SN_SET_DEF_T>* definition_;
    std::vector<std::size_t> rowOf_;  ///< row of each set number
    std::vector<int> places_;         ///< ordered by set number
};

/// The message that a tree holds.
SN_MESSAGE_T SnMessageOfTree(const Shared::DefinitionIndex& index,
                             const std::vector<SN_SET_DEF_T>& definition, const Dunex::Engine::MtfNode* tree);

}  // namespace Legacy
