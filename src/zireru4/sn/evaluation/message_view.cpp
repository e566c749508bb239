#include "zireru4/sn/evaluation/message_view.h"

#include <algorithm>
#include <memory>
#include <tuple>
#include <vector>

#include "api/tree/field_walk.h"

using Dunex::Engine::MtfFieldIterator;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Zireru4::SN::Message {
namespace {

/// Something that a rule can name, with the number by which it does.
struct Child {
    ElementKind kind;
    std::uint32_t number;
    std::uint32_t order;  ///< in the message
    const MtfNode* node;
};

using Children = std::pmr::vector<Child>;

bool ComesFirst(const Child& left, const Child& right) {
    return std::tie(left.kind, left.number, left.order) < std::tie(right.kind, right.number, right.order);
}

}  // namespace

/// What stands directly in an element. Lies in the memory of the view, where nothing needs to be destroyed.
struct Contents {
    explicit Contents(std::pmr::memory_resource* memory) : children(memory), found(memory) {}

    Children children;                                          ///< by kind and number
    std::pmr::vector<std::optional<std::span<Element>>> found;  ///< by the places of the steps that asked
};

namespace {

/// Lists what stands in a segment, or in the whole message.
class SegmentReader {
public:
    explicit SegmentReader(const IMtfDefinitionInterpreter& definition) : definition_(definition) {}

    void Read(const MtfNode* firstChild, Children& children) const {
        for (const MtfNode* node = firstChild; node; node = node->next) {
            const bool isSegment = node->GetKind() == MtfNodeKind::Segment;
            if (!isSegment && node->GetKind() != MtfNodeKind::Set) continue;
            const std::optional<int> number =
                isSegment ? SegmentNumber(*node) : definition_.GetSetNumber(node->GetProd());
            if (!number) continue;
            children.push_back({isSegment ? ElementKind::Segment : ElementKind::Set,
                                static_cast<std::uint32_t>(*number),
                                static_cast<std::uint32_t>(children.size()), node});
        }
    }

private:
    /// That of the set which opens it. A segment that begins with a segment goes by its own number in the
    /// message definition, a number of another kind: rules of existing standards rely on it.
    std::optional<int> SegmentNumber(const MtfNode& segment) const {
        const MtfNode* first = segment.GetFirstChild();
        if (!first) return std::nullopt;
        if (first->GetKind() == MtfNodeKind::Segment)
            return definition_.GetFirstAutomatNumber(segment.GetProd());
        return definition_.GetSetNumber(first->GetProd());
    }

    const IMtfDefinitionInterpreter& definition_;
};

/// An empty text counts, and so does a composite field with components: only a group of fields that were
/// left out is no group.
bool HoldsContent(const MtfNode& group) {
    for (const MtfNode* field = group.GetFirstChild(); field; field = field->next) {
        const char* value = field->GetValue();
        if (value ? std::string_view(value) != "-" : field->GetFirstChild() != nullptr) return true;
    }
    return false;
}

void ReadSet(const IMtfDefinitionInterpreter& definition, const MtfNode& set, Children& children) {
    const auto add = [&](ElementKind kind, int number, const MtfNode* node) {
        children.push_back(
            {kind, static_cast<std::uint32_t>(number), static_cast<std::uint32_t>(children.size()), node});
    };
    for (const MtfNode* node = set.GetFirstChild(); node; node = node->next) {
        if (node->GetKind() == MtfNodeKind::FieldGroup && HoldsContent(*node))
            add(ElementKind::FieldGroup, 0, node);
    }
    for (MtfFieldIterator field(set.GetFirstChild()); !field.AtEnd(); field.Next()) {
        const int number = definition.GetFieldPositionNumber(set.GetProd(), field.current->GetApos());
        add(ElementKind::Field, number, field.current);
    }
}

bool Fits(const Target& target, const Child& child) {
    const auto& numbers = target.numbers;
    if (!numbers.empty() && std::find(numbers.begin(), numbers.end(), child.number) == numbers.end())
        return false;
    return !target.onlyWithValue || IsFieldWithValue(child.node, true);
}

/// In the order of the message.
std::span<Element> Select(const Children& children, const Target& target, std::pmr::memory_resource& memory) {
    const Child lowest{target.kind, target.first, 0, nullptr};
    const Child highest{target.kind, target.last, UINT32_MAX, nullptr};
    const auto first = std::lower_bound(children.begin(), children.end(), lowest, ComesFirst);
    const auto last = std::upper_bound(first, children.end(), highest, ComesFirst);

    Children fitting(&memory);
    fitting.reserve(static_cast<std::size_t>(last - first));
    std::copy_if(first, last, std::back_inserter(fitting),
                 [&](const Child& child) { return Fits(target, child); });
    if (target.first != target.last) {
        std::sort(fitting.begin(), fitting.end(),
                  [](const Child& left, const Child& right) { return left.order < right.order; });
    }
    auto* const elements = std::pmr::polymorphic_allocator<Element>(&memory).allocate(fitting.size());
    std::transform(fitting.begin(), fitting.end(), elements,
                   [](const Child& child) { return Element{child.node}; });
    return {elements, fitting.size()};
}

}  // namespace

Element* Message::Find(std::span<const PathStep> path, std::span<const Quantor> quantors) {
    Element* element = &root_;
    for (const PathStep& step : path) {
        const auto occurrences = Occurrences(*element, step);
        const int index = quantors[step.quantor].index - (step.previous ? 1 : 0);
        if (index < 0 || static_cast<std::size_t>(index) >= occurrences.size()) return nullptr;
        element = &occurrences[static_cast<std::size_t>(index)];
    }
    return element;
}

std::optional<std::size_t> Message::Count(std::span<const PathStep> path, std::span<const Quantor> quantors) {
    Element* container = Find(path.first(path.size() - 1), quantors);
    if (!container) return std::nullopt;
    const std::size_t count = Occurrences(*container, path.back()).size();
    const Quantor& quantor = quantors[path.back().quantor];
    if (quantor.kind != QuantorKind::Fixed) return count;
    return static_cast<std::size_t>(quantor.index) < count ? 1 : 0;
}

std::span<Element> Message::Occurrences(Element& container, const PathStep& step) {
    Contents& contents = ContentsOf(container);
    if (step.place >= contents.found.size()) contents.found.resize(step.place + 1);
    auto& found = contents.found[step.place];
    if (!found) found = Select(contents.children, step.target, memory_);
    return *found;
}

Contents& Message::ContentsOf(Element& container) {
    if (container.contents) return *container.contents;
    auto* const contents = std::pmr::polymorphic_allocator<>(&memory_).new_object<Contents>(&memory_);
    Children& children = contents->children;
    const MtfNode* node = container.node;
    if (node && node->GetKind() == MtfNodeKind::Set) {
        ReadSet(definition_, *node, children);
    } else {
        SegmentReader(definition_).Read(node ? node->GetFirstChild() : tree_, children);
    }
    if (!std::is_sorted(children.begin(), children.end(), ComesFirst))
        std::sort(children.begin(), children.end(), ComesFirst);
    container.contents = contents;  // not sooner: the definition may throw
    return *contents;
}

FieldFormatRef Message::FormatOf(const Element& field) const {
    const MtfNode* holder = field.node->parent;
    if (holder->GetKind() == MtfNodeKind::FieldGroup) holder = holder->parent;
    return definition_.GetFieldNumbers(holder->GetProd(), field.node->GetApos());
}

std::optional<std::string_view> ValueOf(const Element& field, std::string& joined) {
    std::string_view value;
    if (field.node->GetKind() == MtfNodeKind::CompositeField) {
        value = joined = GetMtfNodeValue(field.node);
    } else if (const char* text = field.node->GetValue()) {
        value = text;
    }
    if (value.empty() || value == "-") return std::nullopt;
    return value;
}

}  // namespace Zireru4::SN::Message
