#pragma once

#include <span>
#include <string>
#include <vector>

#include "legacy/rules/sn/rule.h"
#include "shared/message_view/definition_index.h"

namespace Legacy {

/// From the outside in; a repetition of fields lies between a set and its fields.
enum class SnLevel { Message, Segment, Set, FieldGroup, Field };

/// Something that a definition has once and a message may have many times. Each stands in one other item.
struct SnItem {
    SnLevel level = SnLevel::Message;
    int row = 0;       ///< of the set, or of the "(START)" of the segment; 0: a segment that never occurs
    int position = 0;  ///< of a field in its set

    bool IsNowhere() const { return level == SnLevel::Segment && row == 0; }
    friend bool operator==(const SnItem&, const SnItem&) = default;
};

/// A step from the message to an item that a rule means.
struct SnStep {
    SnItem item = {};
    SnSubscript subscript = {};
    bool isNamed = false;  ///< false: the rule leaves it out
    /// Of a segment that is called by another set than its first one: its occurrences begin with this set or
    /// one behind it, with "I" with this very set.
    int firstSet = 0;
    bool isAlternative = false;
};

/// All steps from the message to an item: each stands in the one before it.
using SnPath = std::vector<SnStep>;
/// The end of a path.
using SnSteps = std::span<const SnStep>;

/// The rule cannot be judged.
struct SnFailure {};
/// Logs what is wrong with the rule, and throws SnFailure.
[[noreturn]] void Refuse(const std::string& why);

/// The path of an operand. A field without a set belongs to the set `ownSet`.
SnPath PathTo(const SnOperand& operand, int ownSet, const Shared::DefinitionIndex& index);
/// What is left of a path inside an item.
SnSteps StepsInside(SnSteps path, const SnItem& item);

/// What an item stands in; the message stands in itself.
SnItem Around(const SnItem& item, const Shared::DefinitionIndex& index);
/// The closest item in which two others stand, or one of them if the other stands in it. It is no field.
SnItem AroundBoth(const SnItem& one, const SnItem& other, const Shared::DefinitionIndex& index);
/// Whether an item is another one or stands around it.
bool Encloses(const SnItem& outer, const SnItem& inner, const Shared::DefinitionIndex& index);

/// Each occurrence of which item does a statement judge? What the last step stands in. The first subscript
/// changes that: ",T" and ",P" mean their own item, all others what that stands in.
SnItem StatementItem(const SnPath& path, SnComparison comparison, const Shared::DefinitionIndex& index);
/// Where a condition is answered: in what its first segment stands in. When it names none, in what the first
/// step with a subscript stands in, or without one the last step.
SnItem ConditionItem(const SnPath& path, SnComparison comparison, const Shared::DefinitionIndex& index);

const SnStep* FindStep(SnSteps steps, SnSubscriptKind kind);
/// The first step with a letter; null for none.
const SnStep* FindLetter(SnSteps steps);

}  // namespace Legacy
