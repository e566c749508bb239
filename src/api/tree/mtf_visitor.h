#pragma once

#include <dunex/mtf_node.h>

#include "api/tree/node_kinds.h"

namespace Dunex::Engine {

/// Walks a message tree from the top down. A subclass overrides the operations of the nodes that it handles,
/// and calls the base operation where the walk shall go on below the node.
class MtfVisitor {
public:
    virtual ~MtfVisitor() = default;

    /// A field or a component.
    virtual void VisitField(const MtfNode* field) {
        ForEach(field->GetFirstChild(), [this](const MtfNode* child) {
            if (child->GetKind() == MtfNodeKind::Component) VisitField(child);
        });
    }

    virtual void VisitFieldGroup(const MtfNode* group) {
        ForEach(group->GetFirstChild(), [this](const MtfNode* child) {
            if (IsField(*child) || child->GetKind() == MtfNodeKind::Component) VisitField(child);
        });
    }

    virtual void VisitSet(const MtfNode* set) {
        ForEach(set->GetFirstChild(), [this](const MtfNode* child) {
            if (child->GetKind() == MtfNodeKind::Set) VisitSet(child);
            if (child->GetKind() == MtfNodeKind::FieldGroup) VisitFieldGroup(child);
            if (IsField(*child)) VisitField(child);
        });
    }

    virtual void VisitSegment(const MtfNode* segment) { VisitSegmentsAndSets(segment->GetFirstChild()); }

    virtual void VisitMessage(const MtfNode* tree) { VisitSegmentsAndSets(tree); }

private:
    template <class Visit> static void ForEach(const MtfNode* first, Visit visit) {
        for (const MtfNode* node = first; node; node = node->next) visit(node);
    }

    void VisitSegmentsAndSets(const MtfNode* first) {
        ForEach(first, [this](const MtfNode* node) {
            if (node->GetKind() == MtfNodeKind::Segment) VisitSegment(node);
            if (node->GetKind() == MtfNodeKind::Set) VisitSet(node);
        });
    }
};

}  // namespace Dunex::Engine
