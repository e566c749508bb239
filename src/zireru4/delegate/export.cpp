#include "zireru4/delegate/zireru4_delegate.h"

namespace Dunex::Engine {

Delegate::Texts Zireru4Delegate::ExportToFolder(const Path& folder, const Texts& items,
                                                Texts& exportedCatalogues, MtfProgress* progress,
                                                bool& proceed) {
    return EmptyDelegate::ExportToFolder(folder, items, exportedCatalogues, progress, proceed);
}

}  // namespace Dunex::Engine
