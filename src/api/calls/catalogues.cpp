#include <dunex/functions.h>

#include "api/calls/check.h"
#include "api/dispatch/delegator.h"

namespace Dunex::Engine {

TextListHandle GetZoroIDList() {
    TextListHandle ids;
    const int status = Delegator::Instance().GetZoroIDList(ids.slot());
    Check(status < 0, 40001, "GetZoroIDList", status);
    return ids;
}

MessageListHandle GetMtfList(const ZoroId& catalogue) {
    MessageListHandle messages;
    const int status = Delegator::Instance().GetMtfList(catalogue.id, messages.slot());
    Check(status < 0, 40008, "GetMtfList", status);
    return messages;
}

CatalogueListHandle GetAllZoroList() {
    CatalogueListHandle catalogues(new CatalogueList);
    const int status = Delegator::Instance().GetAllZoroList(*catalogues);
    Check(status < 0, 40007, "GetAllZoroList", status);
    return catalogues;
}

void SaveAllZoroList(const CatalogueList* catalogues) {
    const int status = Delegator::Instance().SaveAllZoroList(catalogues);
    Check(status < 0, 40038, "SaveAllZoroList", status);
}

void DeleteZoro(const ZoroId* catalogue) {
    const int status = Delegator::Instance().DeleteZoro(OrEmpty(catalogue).id);
    Check(status < 0, 40043, "DeleteZoro", status);
}

}  // namespace Dunex::Engine
