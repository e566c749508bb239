/*
 * Lists, saves and deletes catalogues for the host. A call goes to the back-end that the catalogue
 * id selects, or to the dispatcher as a whole, and a negative status becomes an exception with the
 * call's own code.
 */
#include <dunex/functions.h>

#include "api/calls/check.h"
#include "api/dispatch/dispatcher.h"
#include "runtime/own_exceptions.h"

namespace Dunex::Engine {

TextListHandle GetZoroIDList() {
    // Only the legacy back-end is asked, while GetAllZoroList asks the dispatcher itself.
    return Accept<TextListHandle>(Dispatcher::Call()->Legacy().GetZoroIDList(), 40001);
}

MessageListHandle GetMtfList(const ZoroId& catalogue) {
    return Accept<MessageListHandle>(Dispatcher::Call()->BackEndOf(catalogue.id).GetMtfList(catalogue.id),
                                     40008);
}

CatalogueListHandle GetAllZoroList() {
    return Accept<CatalogueListHandle>(Dispatcher::Call()->GetAllZoroList(), 40007);
}

void SaveAllZoroList(const CatalogueList* catalogues) {
    const int status =
        WithOwnExceptions([&] { return Dispatcher::Call()->SaveAllZoroList(OrEmpty(catalogues)); });
    Check(status < 0, 40038, status);
}

void DeleteZoro(const ZoroId* catalogue) {
    // Null becomes an empty id, which still goes through the choice of a back-end.
    const std::string& id = OrEmpty(catalogue).id;
    const int status = WithOwnExceptions([&] { return Dispatcher::Call()->BackEndOf(id).DeleteZoro(id); });
    Check(status < 0, 40043, status);
}

}  // namespace Dunex::Engine
