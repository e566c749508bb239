#pragma once

#include <vector>

#include "legacy/rules/sn/message.h"
#include "legacy/rules/sn/path.h"
#include "runtime/work_limit.h"

namespace Legacy {

/// Whether something holds. Of two, "&" takes the smaller and "/" the greater one.
enum class SnState { Violated, Undecided, Holds };

constexpr SnState StateOf(bool holds) {
    return holds ? SnState::Holds : SnState::Violated;
}

constexpr SnState Not(SnState state) {
    return state == SnState::Undecided ? state : StateOf(state == SnState::Violated);
}

/// An occurrence of an item in the message, and what a rule says of it.
struct SnElement {
    SnItem item = {};
    int occurrence = 0;                 ///< from 1, in what is named around it
    int firstSet = 0, lastSet = 0;      ///< places in the message, from 1
    int firstField = 0, lastField = 0;  ///< places in the set; 0 and 0 for a repetition that stands for none
    SnState state = SnState::Undecided;
    std::vector<SnElement> inside = {};
};
/// In message order. Every list may be empty.
using SnElements = std::vector<SnElement>;

/// A field that holds nothing but the no-data marker is neither present nor absent in some classes of
/// messages.
enum class SnPresence { Absent, Present, OnlyMarker };

/// Finds the elements of a message for a rule. Each costs work.
class SnSearch {
public:
    SnSearch(const SnMessage& ofMessage, WorkLimit& limit)
        : message(ofMessage), index(ofMessage.Index()), work(limit) {}

    /// All elements of an item.
    SnElements All(const SnItem& item) const;
    /// What stands at the first of the steps inside an element, in each what stands at the next, and so on.
    /// ",L" and ",3" choose among those that stand in the same element.
    SnElements Inside(const SnElement& around, SnSteps steps) const;

    /// Null for anything but a field.
    const SnField* FieldOf(const SnElement& element) const;
    /// Whether an element is an occurrence of an item, and more than an empty field.
    SnPresence Presence(const SnElement& element, const SnItem& item) const;

    const SnMessage& message;
    const Shared::DefinitionIndex& index;
    WorkLimit& work;

private:
    SnElements Inside(const SnElement& around, SnSteps steps, int& before) const;
    SnElements In(const SnElement& around, const SnItem& item) const;
    SnElements FieldsIn(const SnElement& around, const SnItem& item) const;
    SnElements GroupsIn(const SnElement& set, const SnItem& item) const;
    void Choose(SnElements& list, const SnStep& step) const;
};

/// The elements of an item in a tree.
std::vector<SnElement*> ElementsOf(const SnItem& item, SnElements& tree);

}  // namespace Legacy
