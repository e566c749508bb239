#include "zireru4/sn/evaluation/message.h"

#include <algorithm>
#include <memory>
#include <tuple>
#include <vector>

#include "api/tree/field_walk.h"
#include "api/tree/node_kinds.h"

using Dunex::Engine::IsFieldWithValue;
using Dunex::Engine::IsSpareGroup;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Zireru4::SN {
namespace {

/// Something that a rule can name, with the number by which it does.
struct Child {
    ElementKind kind;
    std::uint32_t number;
    std::uint32_t order;  ///< in the message
    const MtfNode* node;
};

using Children = std::pmr::vector<Child>;
using Nodes = std::vector<const MtfNode*>;

bool IsSet(const Element& element) {
    return element.node && element.node->GetKind() == MtfNodeKind::Set;
}

bool ComesFirst(const Child& left, const Child& right) {
    return std::tie(left.kind, left.number, left.order) < std::tie(right.kind, right.number, right.order);
}

}  // namespace

/// What rules have found in an element. Lies in the memory of the view, where nothing needs to be destroyed.
struct Contents {
    explicit Contents(std::pmr::memory_resource* memory) : children(memory), found(memory) {}

    Children children;  ///< of a segment or the message, by kind and number; fields are looked for directly
    std::pmr::vector<std::optional<std::span<Element>>> found;  ///< by the places of the steps that asked
};

namespace {

/// Lists what stands in a segment, or in the whole message.
class SegmentReader {
public:
    explicit SegmentReader(const DefinitionForRules& definition) : definition_(definition) {}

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

    const DefinitionForRules& definition_;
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

/// Stands for a field for which a host has made no node.
const MtfNode* FieldWithoutNode() {
    static MtfNode* const field = Dunex::Engine::CreateElementalFieldNode(0, 0);
    field->SetAbsent(true);
    return field;
}

/// The field groups of a set, or its fields of one position, in the order of the message.
void SelectInSet(const DefinitionForRules& definition, const MtfNode& set, const Target& target,
                 Nodes& fitting) {
    if (target.kind == ElementKind::FieldGroup) {
        for (const MtfNode* node = set.GetFirstChild(); node; node = node->next) {
            if (node->GetKind() == MtfNodeKind::FieldGroup && HoldsContent(*node)) fitting.push_back(node);
        }
        return;
    }
    const NodeNumbers numbers = definition.GetNodeNumbers(set.GetProd(), target.first);
    std::size_t before = 0;  // what was found in front of the present group
    const auto select = [&](const MtfNode* field) {
        if (!numbers.Contains(field->GetApos()) || !IsFieldWithValue(field, target.onlyWithValue)) return;
        // Of several nodes for the position the one with a value counts.
        const bool isThere = fitting.size() > before;
        if (!isThere || (HasText(*field) && HasText(*fitting.back())))
            fitting.push_back(field);
        else if (!HasText(*fitting.back()))
            fitting.back() = field;
    };
    for (const MtfNode* node = set.GetFirstChild(); node; node = node->next) {
        if (node->GetKind() != MtfNodeKind::FieldGroup) {
            select(node);
            continue;
        }
        const bool isBehindOther = !fitting.empty();  // each group has the position
        if (IsSpareGroup(*node, isBehindOther)) continue;
        before = fitting.size();
        for (const MtfNode* field = node->GetFirstChild(); field; field = field->next) select(field);
        // Rules tell groups apart by counting.
        const bool lacksNode = numbers.isInGroup && fitting.size() == before && node->GetFirstChild();
        if (lacksNode && !target.onlyWithValue) fitting.push_back(FieldWithoutNode());
    }
    // A set that was read has one group at least.
    if (numbers.isInGroup && fitting.empty() && !target.onlyWithValue) fitting.push_back(FieldWithoutNode());
}

/// The segments or sets of some numbers, in the order of the message.
void SelectInSegment(const Children& children, const Target& target, Nodes& fitting) {
    const Child lowest{target.kind, target.first, 0, nullptr};
    const auto first = std::lower_bound(children.begin(), children.end(), lowest, ComesFirst);
    if (target.first == target.last) {
        for (auto child = first;
             child != children.end() && child->kind == target.kind && child->number == target.first;
             ++child) {
            fitting.push_back(child->node);
        }
        return;
    }

    const Child highest{target.kind, target.last, UINT32_MAX, nullptr};
    std::vector<Child> inOrder;
    const auto& numbers = target.numbers;
    std::copy_if(first, std::upper_bound(first, children.end(), highest, ComesFirst),
                 std::back_inserter(inOrder), [&](const Child& child) {
                     return numbers.empty() ||
                            std::find(numbers.begin(), numbers.end(), child.number) != numbers.end();
                 });
    std::sort(inOrder.begin(), inOrder.end(),
              [](const Child& left, const Child& right) { return left.order < right.order; });
    for (const Child& child : inOrder) fitting.push_back(child.node);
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
    if (!container.contents) container.contents = &ListContents(container);
    auto& found = container.contents->found;
    if (step.place >= found.size()) found.resize(step.place + 1);
    if (!found[step.place]) found[step.place] = Select(container, *step.target);
    return *found[step.place];
}

std::span<Element> Message::Select(const Element& container, const Target& target) {
    fitting_.clear();
    if (IsSet(container)) {
        SelectInSet(definition_, *container.node, target, fitting_);
    } else {
        SelectInSegment(container.contents->children, target, fitting_);
    }
    auto* const elements = std::pmr::polymorphic_allocator<Element>(&memory_).allocate(fitting_.size());
    std::transform(fitting_.begin(), fitting_.end(), elements,
                   [](const MtfNode* node) { return Element{node}; });
    return {elements, fitting_.size()};
}

Contents& Message::ListContents(const Element& container) {
    auto* const contents = std::pmr::polymorphic_allocator<>(&memory_).new_object<Contents>(&memory_);
    if (IsSet(container)) return *contents;
    Children& children = contents->children;
    SegmentReader(definition_).Read(container.node ? container.node->GetFirstChild() : tree_, children);
    if (!std::is_sorted(children.begin(), children.end(), ComesFirst))
        std::sort(children.begin(), children.end(), ComesFirst);
    return *contents;
}

FieldFormatRef Message::FormatOf(const Element& set, const Element& field) const {
    return definition_.GetFieldNumbers(set.node->GetProd(), field.node->GetApos());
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

}  // namespace Zireru4::SN
