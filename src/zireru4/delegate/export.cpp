#include <set>

#include <boost/filesystem/operations.hpp>

#include "api/back_end/message_selection.h"
#include "runtime/gzip_file.h"
#include "runtime/platform/folders.h"
#include "zireru4/delegate/zireru4_delegate.h"

// Hands out the schemas that imports have kept, for another installation.

namespace Dunex::Engine {

using namespace Zireru4;

namespace {

void UnpackSchemas(const Delegate::Path& backup, const Delegate::Path& target) {
    create_directories(target);
    for (const Delegate::Path name : ListFolder(backup)) {
        if (name.extension() == ".gz") GunzipFile(backup / name, target / name.stem());
    }
}

}  // namespace

/// Answers the messages whose schemas are missing. `exportedCatalogues` is for catalogues of the other kind.
Delegate::Texts Zireru4Delegate::ExportToFolder(const Path& folder, const Texts& items, Texts&,
                                                MtfProgress* progress, bool& proceed) {
    Texts missing;
    std::set<Path> unpacked;  // messages of one import share their schemas
    for (const auto& store : baselines_) {
        SchemaManager* const baseline = store->Accepted();
        if (!baseline || baseline->Root().kind != RecordState::Active) continue;
        const SchemaData& root = baseline->Root();

        for (const auto& message : root.messages) {
            if (message->state != RecordState::Active) continue;
            if (IsSelected(items, root.zoroId, message->name, root.title)) {
                const Path standard = baseline->StandardFolder(*message);
                const Path target =
                    folder / "schemas" / baseline->BaselineFolder().filename() / standard.filename();
                if (!exists(standard / "backup")) {
                    missing.push_back(std::string(root.standard) + " " + std::string(message->name));
                } else if (unpacked.insert(target).second) {
                    UnpackSchemas(standard / "backup", target);
                }
            }
            if (progress && !(proceed = progress->Report(5, nullptr))) return {};
        }
    }
    return missing;
}

}  // namespace Dunex::Engine
