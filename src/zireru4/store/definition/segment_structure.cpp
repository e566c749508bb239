#include "zireru4/store/definition/segment_structure.h"

namespace Zireru4::Definition {

namespace {

/// Null for a top segment.
const SegmentStructure* ParentOf(const SegmentComponent& component) {
    return component.alternative ? component.alternative->parentSegment.get() : nullptr;
}

}  // namespace

SegmentComponent::SegmentComponent(Heap* heap, bool segment)
    : name(heap), xmlName(heap), maximumRepeatability(segment ? kUnbounded : 0), required(segment),
      isSegment(segment) {}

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

SetFormatPosition::SetFormatPosition(Heap* heap)
    : SegmentComponent(heap, false), useDescription(heap), assignedValues(heap) {}

std::string_view SetFormatPosition::GetAssignedValue(std::uint32_t fieldNumber) const {
    const auto found = assignedValues.find(fieldNumber);
    return found == assignedValues.end() ? std::string_view() : found->second.View();
}

SegmentStructure::SegmentStructure(Heap* heap) : SegmentComponent(heap, true), alternatives(heap) {}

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
    return components.empty() ? -1 : components.front()->automatNumber;
}

int Alternative::GetLastAutomatNumber() const {
    return components.empty() ? -1 : components.back()->GetLastAutomatNumber();
}

}  // namespace Zireru4::Definition
