#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "legacy/message/grammar/set_grammar.h"
#include "shared/message_view/definition_index.h"

namespace Legacy {

class Catalogue;
namespace Model {
struct Class;
struct Message;
}  // namespace Model

/// Special sets stand outside the rows of a message definition. They have these numbers there.
inline constexpr int kUnrecognisedSet = 995;
inline constexpr int kSetInformation = 996;
inline constexpr int kGroupInformation = 997;
inline constexpr int kMessageInformation = 998;

/// A set that can open a line of a message.
struct KnownSet {
    std::string_view sfi;
    std::vector<int> rows;  ///< where it may stand, ascending. Special sets can have none
    int specialNumber = 0;  ///< 995 to 998 for a special set, else 0
    const Shared::IndexedSet* entry =
        nullptr;  ///< of its first row, or the special one; its class is that of the set
    const SetGrammar* grammar = nullptr;  ///< null when the catalogue lacks the set that the message names
};

/// Where the walk through a message definition stands. Equal stands go on alike.
struct Stand {
    int row = 0;  ///< of the last set; 0 before the message
    std::vector<std::vector<int>>
        used;  ///< for each open level: members of free-order groups that came already
    bool operator==(const Stand&) const = default;
};

/// The way from one set to the next: out of some segments, then into others.
struct Step {
    int leave = 0;
    std::vector<int> enter;  ///< their "(START)" rows, the outermost first
    bool operator==(const Step&) const = default;
};

/// A message definition, laid out for reading messages: catalogue.Get<MessageGrammar>(message).
///
/// It refers to the DefinitionIndex, and has beside it what may follow what.
class MessageGrammar {
public:
    MessageGrammar(const Catalogue& catalogue, const Model::Message& message);
    /// Without catalogue, as tests write it down. It refers to `index`.
    explicit MessageGrammar(const Shared::DefinitionIndex& index);

    const Shared::DefinitionIndex& Index() const { return index_; }
    /// The class of the message; null without a catalogue.
    const Model::Class* MessageClass() const { return class_; }

    /// The set with this identifier; null when neither message nor class has it. "UNRECOG" is always known.
    const KnownSet* FindSet(std::string_view sfi) const;
    /// The same for a row, or for 995 to 998; null for the bounds of segments.
    const KnownSet* SetOf(int row) const;

    /// Goes on to a row, or to the end of the message for 0; nothing when the definition does not allow it.
    std::optional<Step> GoTo(int row, Stand& stand) const;
    /// No row before this one can follow.
    int FirstRowBehind(int row) const;

private:
    const Shared::DefinitionIndex& index_;
    const Model::Class* class_ = nullptr;
};

}  // namespace Legacy
