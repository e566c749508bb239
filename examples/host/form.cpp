// The heart of a form editor: form <folder with the schemas of a standard>
//
// A message grows set by set, in any order. Each set goes to a place that the definition leaves for it, and
// after each the program shows what is wrong and what else could be inserted.

#include <iostream>
#include <string>
#include <utility>

#include <dunex/engine.h>

using namespace Dunex::Engine;

namespace {

/// Links the node into one level of a tree, at the last place that has room for it. A node that is a segment
/// brings its content into the segment that is there already, if that has room.
bool Insert(MtfNode* node, MtfNode*& firstOfLevel, MtfNode* parent, const GHOST_ITEM_T* room) {
    if (!room) return false;
    if (Insert(node, firstOfLevel, parent, room->next)) return true;

    MtfNode** place = &firstOfLevel;
    MtfNode* before = nullptr;
    for (int i = 0; i < room->position; ++i) {
        before = *place;
        place = &before->next;
    }
    if (room->children && before->GetProd() == node->GetProd() &&
        Insert(node->firstChild, before->firstChild, before, room->children)) {
        node->FreeNode();
        return true;
    }
    if (node->GetProd() < room->first || node->GetProd() > room->last) return false;
    node->parent = parent;
    node->next = std::exchange(*place, node);
    return true;
}

void ShowRoom(const MESSAGE_DEFINITION_T& definition, const GHOST_ITEM_T* room) {
    for (; room; room = room->next) {
        int number = 1;
        for (const MESSAGE_AUTOMAT_T* set = definition.sets; set; set = set->next, ++number) {
            const bool isSet = set->set_id[0] != '(';  // else where a segment starts or ends
            if (isSet && number >= room->first && number <= room->last) {
                std::cout << "    room for " << set->set_name << '\n';
            }
        }
        ShowRoom(definition, room->children);
    }
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) return 2;
    UpdateSchemasIfNeeded(nullptr);
    if (GetAllZoroList()->empty()) ImportMissionFile(nullptr, argv[1], true);
    const CatalogueListHandle standards = GetAllZoroList();
    const MtfMfmLmcList& standard = *standards->front();
    const MsgId message{standard.zoroId, standard.messages.front()->className, "SUPPLY ORDER"};
    const MessageDefinitionHandle definition = GetMsgDef(message);

    TreeHandle tree;
    for (std::string text :
         {"GREETING/THANK YOU.//", "MSGID/SUPPLY ORDER/RARUVUZO/1.0//", "DELIVERY/18SEP/CABLEWAY//",
          "HUT/LARCH HUT/C 12/R07//", "MATERIAL\n/ARTICLE /AMOUNT/UNIT/PRICE\n/FLOUR /25.0/KG /31.50//"}) {
        std::cout << text << '\n';
        const RAW_T set{static_cast<std::uint32_t>(text.size()), text.data()};
        TreeHandle part = ParseMsg(&message, 0, 1, definition->set_count, set, false, nullptr).get<1>();
        if (part && Insert(part.get(), tree.slot(), nullptr, MsgGhost(message, tree.get()).get())) {
            part.slot() = nullptr;  // it belongs to the tree now
        }

        const ErrorListHandle errors = ValidateMsg(&message, kCheckRequiredFields | kReportAllErrors, 0, 0, 0,
                                                   tree.get(), false, nullptr);
        for (const MSG_ERRORCODE_LIST_T* error = errors.get(); error; error = error->next) {
            std::cout << "    error " << error->code << " in " << error->element_name << ' '
                      << (error->condition ? error->condition : "") << '\n';
        }
        ShowRoom(*definition, MsgGhost(message, tree.get()).get());
    }

    const TextHandle text = FormatMsg(&message, tree.get(), 0, true, 't', nullptr).get<0>();
    std::cout << '\n' << std::string(text->buffer, text->length) << '\n';
}
