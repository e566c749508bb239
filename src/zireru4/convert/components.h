#pragma once

#include "zireru4/store/definition/message_format.h"

namespace Zireru4 {

/// 'M' for what must come, else the letter of the definition.
inline char OccurrenceOf(const Definition::SegmentComponent& component) {
    return component.required ? 'M' : component.occurrence;
}

/// Calls visitSegment(segment) or visitSet(position) for what stands directly in a segment, in the order of
/// the message.
template <class VisitSegment, class VisitSet>
void ForEachComponent(const Definition::SegmentStructure& segment, const VisitSegment& visitSegment,
                      const VisitSet& visitSet) {
    for (const auto& alternative : segment.alternatives) {
        for (const auto& component : alternative->components) {
            if (const Definition::SegmentStructure* const inner = component->AsSegment())
                visitSegment(*inner);
            else
                visitSet(*component->AsSetPosition());
        }
    }
}

}  // namespace Zireru4
