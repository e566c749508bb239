/*
 * Hands import, the identity query and export to EmptyDelegate with unchanged arguments and
 * returns its answer as it comes. None of the three refreshes or reads the stores of this class
 * itself, so the list of open baselines is left alone here.
 */
#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

int Zireru4Delegate::ImportFile(MtfProgress* progress, const char* path, bool commit,
                                CatalogueList& imported) {
    return EmptyDelegate::ImportFile(progress, path, commit, imported);
}

int Zireru4Delegate::GetSchemaIdentity(const char* path, std::string& identity) {
    return EmptyDelegate::GetSchemaIdentity(path, identity);
}

Delegate::Texts Zireru4Delegate::ExportToFolder(const Path& folder, const Texts& items,
                                                Texts& exportedCatalogues, MtfProgress* progress,
                                                bool& proceed) {
    return EmptyDelegate::ExportToFolder(folder, items, exportedCatalogues, progress, proceed);
}

}  // namespace Dunex::Engine
