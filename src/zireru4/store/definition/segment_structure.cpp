#include "zireru4/store/definition/segment_structure.h"

#include <algorithm>

namespace Zireru4::Definition {

namespace {

/// Null for a top segment.
const SegmentStructure* ParentOf(const SegmentComponent& component) {
    return component.alternative ? component.alternative->parentSegment.get() : nullptr;
}

}  // namespace

SegmentComponent::SegmentComponent(Heap* heap, Alternative* holder, bool segment)
    : alternative(holder), name(heap), xmlName(heap), maximumRepeatability(segment ? kUnbounded : 0),
      required(segment), isSegment(segment) {}

SegmentStructure* SegmentComponent::AsSegment() {
    return isSegment ? static_cast<SegmentStructure*>(this) : nullptr;
}

const SegmentStructure* SegmentComponent::AsSegment() const {
    return isSegment ? static_cast<const SegmentStructure*>(this) : nullptr;
}

SetFormatPosition* SegmentComponent::AsSetPosition() {
    return isSegment ? nullptr : static_cast<SetFormatPosition*>(this);
}

const SetFormatPosition* SegmentComponent::AsSetPosition() const {
    return isSegment ? nullptr : static_cast<const SetFormatPosition*>(this);
}

int SegmentComponent::GetLastAutomatNumber() const {
    const SegmentStructure* segment = AsSegment();
    return segment ? segment->closingNumber : automatNumber;
}

std::string_view SegmentComponent::GetSetFormatName() const {
    const SetFormatPosition* position = AsSetPosition();
    return position && position->setFormat ? position->setFormat->identifier.View() : std::string_view();
}

bool SegmentComponent::IsInNestedSegment() const {
    const SegmentStructure* parent = ParentOf(*this);
    return parent && ParentOf(*parent);
}

SetFormatPosition::SetFormatPosition(Heap* heap, Alternative* holder)
    : SegmentComponent(heap, holder, false), useDescription(heap), assignedValues(heap) {}

std::string_view SetFormatPosition::GetAssignedValue(std::uint32_t fieldNumber) const {
    const auto found = assignedValues.find(fieldNumber);
    return found == assignedValues.end() ? std::string_view() : found->second.View();
}

SegmentStructure::SegmentStructure(Heap* heap, Alternative* holder)
    : SegmentComponent(heap, holder, true), alternatives(heap) {}

void SegmentStructure::AddAlternative(Alternative* added) {
    added->parentSegment = this;
    alternatives.push_back(added);
}

const Alternative* SegmentStructure::FindAlternative(std::string_view componentName) const {
    for (const Ref<Alternative>& candidate : alternatives) {
        if (candidate->FindComponent(componentName)) return candidate.get();
    }
    return nullptr;
}

std::vector<int> SegmentStructure::CollectSetSequenceNumbers() const {
    std::vector<int> numbers;
    if (alternatives.empty()) return numbers;
    for (const Ref<SegmentComponent>& component : alternatives.front()->components) {
        if (const auto* position = component->AsSetPosition()) numbers.push_back(position->setSequenceNumber);
    }
    return numbers;
}

bool Alternative::IsRequired() const {
    return required || kind == AlternativeKind::OneRequired || kind == AlternativeKind::AtLeastOneRequired;
}

bool Alternative::IsExclusive() const {
    return kind == AlternativeKind::OneRequired || kind == AlternativeKind::NoneRequired;
}

void Alternative::AddComponent(SegmentComponent* component) {
    component->alternative = this;
    components.push_back(component);
}

const SegmentComponent* Alternative::FindComponent(std::string_view name) const {
    for (const Ref<SegmentComponent>& component : components) {
        if (component->GetSetFormatName() == name || component->xmlName == name) return component.get();
        const SegmentStructure* segment = component->AsSegment();
        if (!segment) continue;
        for (const Ref<Alternative>& inside : segment->alternatives) {
            if (const SegmentComponent* found = inside->FindComponent(name)) return found;
        }
    }
    return nullptr;
}

int Alternative::GetFirstAutomatNumber() const {
    if (components.empty()) return -1;
    int first = components.front()->automatNumber;
    for (const Ref<SegmentComponent>& component : components) {
        first = std::min(first, component->automatNumber);
    }
    return first;
}

int Alternative::GetLastAutomatNumber() const {
    int last = -1;
    for (const Ref<SegmentComponent>& component : components) {
        last = std::max(last, component->GetLastAutomatNumber());
    }
    return last;
}

}  // namespace Zireru4::Definition
