#include <dunex/mtf_node.h>

#include "api/tree/field_walk.h"
#include "runtime/c_memory.h"

using Dunex::Engine::MtfFieldIterator;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

/// The field whose value a node has: a group has that of its first field. Null when there is none.
const MtfNode* FieldOf(const MtfNode* node) {
    return node && node->GetKind() == MtfNodeKind::FieldGroup ? node->GetFirstChild() : node;
}

bool IsComposite(const MtfNode* field) {
    return field && field->GetKind() == MtfNodeKind::CompositeField;
}

std::string JoinComponents(const MtfNode* composite) {
    std::string joined;
    for (const MtfNode* component = composite->GetFirstChild(); component; component = component->next) {
        if (const char* value = component->GetValue()) joined += value;
    }
    return joined;
}

/// A component has no value of its own here: it is part of that of its field.
const char* OwnValue(const MtfNode* field) {
    return field && field->GetKind() != MtfNodeKind::Component ? field->GetValue() : nullptr;
}

}  // namespace

std::string Dunex::Engine::GetMtfNodeValue(const MtfNode* node) {
    const MtfNode* field = FieldOf(node);
    if (IsComposite(field)) return JoinComponents(field);
    const char* value = OwnValue(field);
    return value ? value : "";
}

char* Mtf_GetParseTreeFieldValue(const parse_node_t* node, int* allocated) {
    *allocated = 0;
    const MtfNode* field = FieldOf(node);
    if (!IsComposite(field)) return const_cast<char*>(OwnValue(field));

    char* joined = NewTextOrNull(JoinComponents(field));
    *allocated = joined != nullptr;
    return joined;
}

int Mtf_ParseTreeSetIsEmpty(const parse_node_t* set) {
    for (MtfFieldIterator field(set->GetFirstChild()); !field.AtEnd(); field.Next()) {
        int allocated = 0;
        char* value = Mtf_GetParseTreeFieldValue(field.current, &allocated);
        if (allocated) std::free(value);
        if (value) return 0;
    }
    return 1;
}
