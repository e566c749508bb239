#include <algorithm>
#include <set>

#include <boost/filesystem/operations.hpp>

#include "api/back_end/message_selection.h"
#include "runtime/gzip_file.h"
#include "runtime/mtf_namespace.h"
#include "runtime/platform/folders.h"
#include "runtime/source_location.h"
#include "zireru4/delegate/zireru4_delegate.h"
#include "zireru4/store/store_files.h"

// Hands out the schemas that imports have kept, for another installation.

namespace Dunex::Engine {

using namespace Zireru4;

namespace {

/// Whether the host wants messages of a baseline that tells no more than the name of its folder.
bool MaySelect(const Delegate::Texts& items, const std::string& baseline) {
    const auto isOfBaseline = [&](const std::string& item) {
        MtfNamespace parts;
        return ParseMtfNamespace(item, parts) &&
               baseline == parts.organization + "_" + parts.version + "_" + parts.standard;
    };
    return items.empty() || std::ranges::any_of(items, isOfBaseline);
}

bool HasAllSchemas(const Delegate::Path& backup) {
    return std::ranges::all_of(
        kSchemaFiles, [&](const std::string name) { return IsSoundGzipFile(backup / (name + ".gz")); });
}

/// False when some are missing or damaged.
bool UnpackSchemas(const SchemaManager& baseline, const Delegate::Path& backup,
                   const Delegate::Path& target) {
    const BaselineUpdate lock(baseline.Path());  // an import would replace them under our hands
    if (!HasAllSchemas(backup)) return false;
    create_directories(target);
    for (const Delegate::Path name : ListFolder(backup)) {
        if (name.extension() == ".gz") GunzipFile(backup / name, target / name.stem());
    }
    return true;
}

}  // namespace

/// Answers the messages whose schemas are missing or damaged, and the baselines that cannot be read.
/// `exportedCatalogues` is for catalogues of the other kind.
Delegate::Texts Zireru4Delegate::ExportToFolder(const Path& folder, const Texts& items, Texts&,
                                                MtfProgress* progress, bool& proceed) {
    try {
        OpenStoresIfNone();
    } catch (const std::exception& failure) {  // the host is told which baselines are missing
        errors_.Error(Here(), failure.what());
    }
    Texts missing;
    for (const Path& baseline : FindClosedBaselines(schemaFolder_, baselines_)) {
        const std::string name = baseline.filename().string();
        if (MaySelect(items, name)) missing.push_back(name);
    }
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
                if (unpacked.contains(target) || UnpackSchemas(*baseline, standard / "backup", target)) {
                    unpacked.insert(target);
                } else {
                    missing.push_back(std::string(root.standard) + " " + std::string(message->name));
                }
            }
            if (progress && !(proceed = progress->Report(5, nullptr))) return {};
        }
    }
    return missing;
}

}  // namespace Dunex::Engine
