#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "shared/message_view/definition_index.h"

namespace Shared {

/// A text of a definition as the name of an XML element: "DTG/TIME" is dtg_time, "1ST LINE" is _1st_line.
/// Empty when the text has nothing for it.
std::string MakeXmlName(std::string_view text);

/// The same with a "_" in front where that alone would be no name.
std::string MakeElementName(std::string_view text);

/// What fields are in that repeat together.
inline constexpr std::string_view kFieldGroupName = "group_of_fields";

/// What an element is called. One whose name could mean something else, too, says its number beside it.
struct XmlName {
    std::string text = {};
    bool isShared = false;
};

/// The names of a message's sets and fields in XML, worked out once for each message.
///
/// What the index has labels for keeps them. Other things are named after their texts; equal names of one
/// scope are numbered from _1 on. Names may still be equal: labels may, and "A", "A" and "A 1".
class XmlNames {
public:
    /// Refers to `index`.
    explicit XmlNames(const DefinitionIndex& index);

    /// Of a set, or of the segment that a "(START)" row opens.
    const XmlName& Of(const IndexedSet& set) const;

    /// The rows that are called so, in ascending order. Special sets are none of them.
    const std::vector<int>& RowsOf(std::string_view name) const;

    /// The element of a field position.
    const XmlName& OfPosition(const SetDefinition& set, int position) const;
    /// The element of an alternative inside that of its position; empty when the position has only this one.
    const XmlName& OfAlternative(const SetDefinition& set, int alternative) const;
    /// The element of a component, from 1, of a composite field; empty when it has no such component.
    std::string_view OfComponent(const SetDefinition& set, int alternative, int component) const;

private:
    /// What the elements inside a set are called.
    struct SetNames {
        std::vector<XmlName> positions, alternatives;  ///< by their numbers less one
        std::vector<std::vector<XmlName>> components;  ///< by alternative
    };

    void NameInside(const SetDefinition& set);
    const SetNames& Inside(const SetDefinition& set) const;

    const DefinitionIndex& index_;
    std::vector<XmlName> sets_;  ///< in the order of the index
    std::unordered_map<std::string_view, std::vector<int>> rows_;
    std::unordered_map<const SetDefinition*, SetNames> insideSet_;  ///< sets of one definition share them
};

}  // namespace Shared
