#include "api/tree/field_walk.h"

#include "api/tree/node_kinds.h"

namespace Dunex::Engine {

bool IsFieldWithValue(const MtfNode* node, bool checkValue) {
    if (!node || !IsField(*node)) return false;
    if (!checkValue) return true;
    const std::string value = GetMtfNodeValue(node);
    return !value.empty() && value != "-";
}

bool IsSpareField(const MtfNode& field, int end, bool isThere) {
    if (HasText(field)) return false;
    if (isThere) return true;
    const auto isBefore = [end](const MtfNode& other) { return IsField(other) && other.GetApos() < end; };
    const MtfNode* next = field.next;
    while (next && !isBefore(*next) && !HasText(*next)) next = next->next;
    return next && isBefore(*next);
}

bool IsSpareGroup(const MtfNode& group, bool isBehindOther) {
    if (group.GetKind() != MtfNodeKind::FieldGroup || !group.GetFirstChild()) return false;
    for (const MtfNode* field = group.GetFirstChild(); field; field = field->next)
        if (!field->IsAbsent() || HasText(*field)) return false;
    return isBehindOther || (group.next && group.next->GetApos() <= group.GetApos());
}

const MtfNode* FindLastFilled(const MtfNode& first) {
    const MtfNode* filled = nullptr;
    for (const MtfNode* row = &first; AreRepetitions(first, row); row = row->next)
        if (HasText(*row)) filled = row;
    return filled;
}

const MtfNode* OnlyField(const MtfNode& set) {
    const MtfNode* field = set.GetFirstChild();
    while (field && field->next && !HasText(*field)) field = field->next;
    return field;
}

MtfFieldIterator::MtfFieldIterator(const MtfNode* firstChild, bool onlyWithValue)
    : current(firstChild), onlyWithValue_(onlyWithValue) {
    FindField();
}

void MtfFieldIterator::Next() {
    if (!current) return;
    current = current->next;
    FindField();
}

/// Moves on from `current` until it is a field that counts, or the set has no more.
void MtfFieldIterator::FindField() {
    while (current || group) {
        if (!current) {
            current = group->next;
            group = nullptr;
        } else if (!group && current->GetKind() == MtfNodeKind::FieldGroup && current->firstChild) {
            group = current;
            current = group->firstChild;
        } else if (IsFieldWithValue(current, onlyWithValue_)) {
            return;
        } else {
            current = current->next;
        }
    }
}

}  // namespace Dunex::Engine
