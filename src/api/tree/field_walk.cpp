#include "api/tree/field_walk.h"

#include "api/tree/node_kinds.h"

namespace Dunex::Engine {

bool IsFieldWithValue(const MtfNode* node, bool checkValue) {
    if (!node || !IsField(*node)) return false;
    if (!checkValue) return true;
    const std::string value = GetMtfNodeValue(node);
    return !value.empty() && value != "-";
}

MtfFieldIterator::MtfFieldIterator(const MtfNode* firstChild, bool onlyWithValue)
    : current(firstChild), onlyWithValue_(onlyWithValue) {
    FindField();
}

void MtfFieldIterator::Next() {
    if (!current) return;
    current = current->next;
    ++position;
    FindField();
}

/// Moves on from `current` until it is a field that counts, or the set has no more.
void MtfFieldIterator::FindField() {
    while (current || group_) {
        if (!current) {
            current = group_->next;
            group_ = nullptr;
        } else if (!group_ && current->GetKind() == MtfNodeKind::FieldGroup && current->firstChild) {
            if (groupStart_ < 0) groupStart_ = position;
            position = groupStart_;
            group_ = current;
            current = group_->firstChild;
        } else if (IsFieldWithValue(current, onlyWithValue_)) {
            return;
        } else {
            if (IsField(*current)) ++position;
            current = current->next;
        }
    }
}

}  // namespace Dunex::Engine
