#pragma once

#include <deque>
#include <optional>
#include <string>
#include <unordered_map>

#include "shared/message_view/message_view.h"
#include "shared/message_xml/names.h"
#include "zireru4/store/definition/message_format.h"

namespace Zireru4 {

/// A message of a standard for code that serves both back-ends. Row n is the component with the automaton
/// number n; a segment has its own number as "(START)" and its closing number as "(END)".
class MessageFormatView {
public:
    /// The one that this process keeps beside the format.
    static const MessageFormatView& Of(const Definition::MessageFormat& format);

    explicit MessageFormatView(const Definition::MessageFormat& format);
    MessageFormatView(const MessageFormatView&) = delete;  // others keep pointers into the index

    /// Composite values stay whole in the trees of standards, so nothing splits them.
    Shared::MessageView View() const { return {&index_, &*names_, {}}; }

private:
    Shared::IndexedSet& Row(int number);
    void AddSpecialSets(const Definition::MessageFormat& format);
    void AddComponent(const Definition::SegmentComponent& component);

    const Shared::SetDefinition* DefinitionOf(const Definition::SetFormat& format);
    void AddAlternatives(const Definition::FieldFormatPosition& position, Shared::SetDefinition& set);
    std::string_view Keep(std::string text) { return texts_.emplace_back(std::move(text)); }

    Shared::DefinitionIndex index_;
    std::unordered_map<const Definition::SetFormat*, Shared::SetDefinition> sets_;
    std::deque<std::string> texts_;  ///< that the definition does not hold as they are needed
    std::optional<Shared::XmlNames> names_;
};

}  // namespace Zireru4
