#include <algorithm>
#include <set>

#include <boost/filesystem/operations.hpp>

#include "api/back_end/message_selection.h"
#include "runtime/files.h"
#include "runtime/gzip_file.h"
#include "runtime/mtf_namespace.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/import/identity.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/kept_schemas.h"

// Hands out the schemas that imports have kept, for another installation.

namespace Dunex::Engine {

using namespace Zireru4;

namespace {

/// Whether the host wants messages of a baseline that tells no more than the name of its folder.
bool MaySelect(const BackEnd::Texts& items, const std::string& baseline) {
    const auto isOfBaseline = [&](const std::string& item) {
        const std::optional<SchemaReference> standard = ReadMtfNamespace(item);
        return standard && baseline == MakeStandardKey(*standard);
    };
    return items.empty() || std::ranges::any_of(items, isOfBaseline);
}

/// False when some are missing or damaged.
bool CopySchemas(const BackEnd::Path& importFolder, const BackEnd::Path& target) try {
    UnpackSchemas(importFolder, target);
    return true;
} catch (const DamagedGzipFile&) {
    return false;
}

}  // namespace

/// Answers the messages whose schemas are missing or damaged, and the baselines that cannot be read.
/// `exportedCatalogues` is for catalogues of the other kind.
BackEnd::Texts Zireru4BackEnd::ExportToFolder(const Path& folder, const Texts& items, Texts&,
                                              MtfProgress* progress, bool& proceed) {
    OpenInstalled();
    Texts missing;
    for (const Path& baseline : FindClosedBaselines(schemaFolder_, baselines_)) {
        const std::string name = baseline.filename().string();
        if (MaySelect(items, name)) missing.push_back(name);
    }
    std::set<Path> unpacked;  // messages of one import share their schemas
    for (const auto& store : baselines_) {
        SchemaManager* const baseline = store->Accepted();
        if (!baseline || baseline->Root().state != RecordState::Active) continue;
        const SchemaData& root = baseline->Root();
        const Path schemas = folder / "schemas" / baseline->BaselineFolder().filename();
        const std::size_t before = unpacked.size();

        for (const auto& message : root.messages) {
            if (message->state != RecordState::Active) continue;
            if (IsSelected(items, root.zoroId, message->name, root.title)) {
                const Path standard = baseline->FindStandardFolder(message->name);
                const Path target = schemas / standard.filename();
                if (unpacked.contains(target) || CopySchemas(standard, target)) {
                    unpacked.insert(target);
                } else {
                    missing.push_back(std::string(root.standard) + " " + std::string(message->name));
                }
            }
            if (progress && !(proceed = progress->Report(5, nullptr))) return {};
        }
        if (unpacked.size() > before) WriteWholeFile(schemas / kImportOrderFile, ImportOrderText(root));
    }
    return missing;
}

}  // namespace Dunex::Engine
