#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory_resource>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include <dunex/mtf_node.h>

#include "runtime/work_limit.h"
#include "zireru4/sn/evaluation/definition.h"
#include "zireru4/sn/evaluation/path.h"

namespace Zireru4::SN {

struct Contents;

/// A part of the message that rules name.
struct Element {
    const Dunex::Engine::MtfNode* node;  ///< null for the whole message
    Contents* contents = nullptr;        ///< null until somebody asks for them
};

/// A message as rules see it: segments, sets and fields that are found by number and counted. What was found
/// once is kept, so that one view serves all rules of a message; they must have been prepared together.
class Message {
public:
    /// Both must outlive the view.
    Message(const DefinitionForRules& definition, const Dunex::Engine::MtfNode* tree)
        : definition_(definition), tree_(tree) {}

    /// Null when the message lacks it. A path without steps is the whole message.
    Element* Find(std::span<const PathStep> path, std::span<const Quantor> quantors);

    /// True when the message itself holds nothing that the step looks for.
    bool Lacks(const PathStep& first) { return Occurrences(root_, first).empty(); }

    /// How often the last element of the path occurs; none when the message lacks what would hold it.
    std::optional<std::size_t> Count(std::span<const PathStep> path, std::span<const Quantor> quantors);

    FieldFormatRef FormatOf(const Element& set, const Element& field) const;

    WorkLimit work;  ///< of judging this message

private:
    std::span<Element> Occurrences(Element& container, const PathStep& step);
    std::span<Element> Select(const Element& container, const Target& target);
    Contents& ListContents(const Element& container);

    const DefinitionForRules& definition_;
    const Dunex::Engine::MtfNode* tree_;
    // Of all elements. The first piece is enough for most messages.
    std::array<std::byte, 16 * 1024> firstMemory_;
    std::pmr::monotonic_buffer_resource memory_{firstMemory_.data(), firstMemory_.size()};
    std::vector<const Dunex::Engine::MtfNode*> fitting_;  ///< what a step finds, while it is looked for
    Element root_{nullptr};
};

/// What a field says, with a zero behind it; none when that is nothing or "-". The components of a composite
/// field are joined in `joined`; any other value is read in place.
std::optional<std::string_view> ValueOf(const Element& field, std::string& joined);

}  // namespace Zireru4::SN
