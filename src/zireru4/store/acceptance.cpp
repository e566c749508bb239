#include "zireru4/store/acceptance.h"

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/platform/folders.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/kept_schemas.h"
#include "zireru4/store/store_files.h"

namespace Zireru4 {

namespace fs = boost::filesystem;

namespace {

/// They show the definition as it was.
void RemoveHelpPages(const fs::path& standardFolder) {
    for (const std::string& name : ListFolder(standardFolder)) {
        const fs::path file = standardFolder / name;
        boost::system::error_code ignored;
        if (file.extension() != ".json" && file.extension() != ".html") continue;
        if (fs::is_regular_file(file, ignored)) fs::remove(file, ignored);
    }
}

}  // namespace

fs::path AcceptedStore(const fs::path& baselineFolder) {
    return baselineFolder / "schemadata.accepted";
}

void FinishAcceptance(const fs::path& baselineFolder, ErrorHandler::IErrorHandler& errors) {
    const fs::path store = AcceptedStore(baselineFolder);
    if (!fs::exists(store)) return;
    for (const fs::path& standard : ListFolders(baselineFolder)) {
        if (!fs::exists(standard / "standard.unc2")) continue;
        AcceptSchemas(standard);
        RemoveHelpPages(standard);
        ReplaceFile(standard / "standard.unc2",
                    standard / "standard.bin2");  // last: it says what is left to do
    }
    AcceptImportOrder(baselineFolder);
    fs::remove(DeletionMark(baselineFolder));
    ReplaceFile(store, baselineFolder / "schemadata.bin2");
    RemoveStages(baselineFolder, errors);
}

}  // namespace Zireru4
