#pragma once

#include <string_view>
#include <vector>

#include "shared/message_view/definition_index.h"

namespace Legacy {

class Catalogue;
namespace Model {
struct Field;
struct Set;
}  // namespace Model

/// The heads of a table with the blanks that make its columns as wide; none for other sets.
std::vector<std::string_view> ColumnHeadsOf(const Shared::SetDefinition& set);

/// What may follow what in a set. Its entries are the field alternatives of the definition, from 1 on; 0 is
/// the beginning of the set and, behind an entry, its end.
///
/// One serves all messages of a catalogue: catalogue.Get<SetGrammar>(set).
class SetGrammar {
public:
    SetGrammar(const Catalogue& catalogue, const Model::Set& set);
    /// Of a set that no catalogue has, such as "UNRECOG", or that a test writes down. It refers to
    /// `definition`.
    explicit SetGrammar(const Shared::SetDefinition& definition);

    const Shared::SetDefinition& Definition() const { return definition_; }
    int EntryCount() const { return static_cast<int>(definition_.alternatives.size()); }
    const Shared::FieldAlternative& Entry(int entry) const {
        return definition_.alternatives[static_cast<std::size_t>(entry) - 1];
    }
    /// The last of the entries that are alternatives of this one.
    int LastAlternative(int entry) const {
        while (entry < EntryCount() && Entry(entry + 1).position == Entry(entry).position) ++entry;
        return entry;
    }
    /// What the catalogue says of the field of an entry; null without a catalogue, or when that lacks the
    /// field.
    const Model::Field* FieldOf(int entry) const;
    /// The letter of the entry, or that of the one before it when it has none that counts.
    char Occurrence(int entry) const { return occurrences_[static_cast<std::size_t>(entry)]; }

    /// The entry `next` may come directly behind `entry`. For 0 and 0 the set may be empty.
    bool MayFollow(int entry, int next) const;
    bool MayEndBehind(int entry) const { return MayFollow(entry, 0); }

    /// The last position, where that takes all that is left of a text, markers and line ends included; else
    /// 0.
    int FreeTextPosition() const;

    const std::vector<std::string_view>& ColumnHeads() const { return columnHeads_; }

    /// Where a text may have more than one way through the set: there are positions that may be passed over,
    /// or fields that repeat before the end.
    bool HasChoices() const { return hasChoices_; }

private:
    /// What may follow the fields of a position. Alternatives of one position have the same followers: the
    /// next position, those behind it that lie behind positions which may be passed over, and the first one
    /// of the repeated fields that end here.
    struct Position {
        int passable = 0;  ///< how many positions from this one on may be passed over
        int repeatFrom = 0;
    };

    void FindFollowers();
    int PositionOf(int entry) const { return entry == 0 ? 0 : Entry(entry).position; }

    const Shared::SetDefinition& definition_;
    const Model::Set* set_ = nullptr;
    const std::vector<std::string_view> columnHeads_ = ColumnHeadsOf(definition_);
    std::vector<char> occurrences_;    ///< of the entries, from 1
    std::vector<Position> positions_;  ///< from 0 on
    int lastRequired_ = 0;             ///< the set may end there or behind it
    bool hasChoices_ = false;
};

}  // namespace Legacy
