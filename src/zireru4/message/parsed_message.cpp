#include "zireru4/message/parsed_message.h"

#include "api/tree/field_walk.h"
#include "runtime/c_memory.h"

namespace Zireru4 {

std::optional<std::string_view> ParsedSet::ValueOf(std::size_t number) const {
    Dunex::Engine::MtfFieldIterator field(node->GetFirstChild());
    while (--number > 0 && !field.AtEnd()) field.Next();
    return field.AtEnd() ? std::nullopt : std::optional(TextOf(field.current->GetValue()));
}

}  // namespace Zireru4
