#include <algorithm>

#include <boost/filesystem/operations.hpp>
#include <boost/format.hpp>

#include "api/plain/status.h"
#include "runtime/ascii.h"
#include "runtime/configuration.h"
#include "runtime/source_location.h"
#include "zireru4/delegate/zireru4_delegate.h"
#include "zireru4/import/identity.h"
#include "zireru4/import/import_schemas.h"
#include "zireru4/import/store_records.h"
#include "zireru4/store/store_files.h"

namespace Dunex::Engine {

using namespace Zireru4;

namespace {

bool IsOf(const SchemaData& baseline, const SchemaReference& standard) {
    return baseline.organization == standard.organization && baseline.version == standard.version &&
           baseline.standard == standard.standard;
}

/// The number of the standard's baseline in the list, or that after the last one.
std::size_t FindPlace(const OpenStores& stores, const SchemaReference& standard) {
    const auto found = std::find_if(stores.begin(), stores.end(),
                                    [&](const auto& store) { return IsOf(store->Root(), standard); });
    return static_cast<std::size_t>(found - stores.begin());
}

}  // namespace

Answer<CatalogueList> Zireru4Delegate::ImportFile(MtfProgress* progress, const Path& path, bool commit) {
    const Path file = boost::filesystem::absolute(path);
    if (!CanImport(file)) return {Status::kNotImportable};
    OpenStoresIfNone();

    const Path folder = AbsoluteFolder(file.parent_path());
    const std::string extension = is_directory(file) ? "" : Ascii::ToLower(file.extension().string());
    std::size_t place = baselines_.size();
    SchemaImport importer = [](auto&, auto&) { return false; };
    if (extension == ".xsd") {
        const SchemaReference standard = ReadStandardInfo(folder, errors_);
        errors_.Error(Here(), "Import schema, File: " + folder.string() + ", Organization: " +
                                  standard.organization + ", Message type: " + standard.messageType +
                                  ", Standard: " + standard.standard + ", Version: " + standard.version);
        OpenInstalled(standard);
        place = FindPlace(baselines_, standard);
        const bool isKnown =
            place < baselines_.size() && FindNamedMessage(baselines_[place]->Root(), standard.messageName);
        if (isKnown && !commit) return {Status::kCatalogueExists};
        importer = [&](auto& store, auto& files) {
            return ImportSchemas(progress, errors_, store, files, schemaFolder_, false);
        };
    } else if (extension == ".bin2") {
        importer = [&](auto& store, auto& files) {
            return ImportPreparedStores(progress, errors_, store, files, schemaFolder_);
        };
    }
    if (!Import(importer, folder, place, commit)) return {Status::kNotImportable};
    return GetAllZoroList();
}

void Zireru4Delegate::OpenInstalled(const SchemaReference& standard) {
    if (FindPlace(baselines_, standard) < baselines_.size() || !exists(schemaFolder_)) return;
    for (const Path& folder : ListFolders(schemaFolder_)) {
        const auto store =
            MappedStore::Open<SchemaData>(folder / "schemadata.bin2", MappedStore::Access::Read);
        const auto* baseline = store ? store->FindRoot<SchemaData>() : nullptr;
        const bool isIt =
            baseline ? IsOf(*baseline, standard) : folder.filename() == MakeStandardKey(standard);
        if (isIt) FolderUpdate(nullptr).Update(folder, false);
    }
}

bool Zireru4Delegate::CanImport(const Path& file) {
    if (!exists(file)) {
        errors_.Error(Here(), str(boost::format("Skipping import from non-existing path '%1%'.") % file));
    } else if (schemaFolder_.empty()) {
        errors_.Error(Here(),
                      "Cannot import: the setting " + ConfigKeys::kSchemaPath.Path() + " is missing.");
    } else {
        return true;
    }
    return false;
}

bool Zireru4Delegate::Import(const SchemaImport& importer, const Path& folder, std::size_t place,
                             bool commit) {
    std::unique_ptr<SchemaManager> added;
    try {
        const bool isNew = place == baselines_.size();
        std::unique_ptr<SchemaManager>& baseline = isNew ? added : baselines_[place];
        if (!importer(baseline, folder)) {
            errors_.Error(Here(),
                          str(boost::format("Failed to import schema '%1%'. (Import: %2%, Manager: %3%)") %
                              folder.string() % false % !isNew));
            return false;
        }
        if (commit) baseline->Commit();
        if (isNew) baselines_.push_back(std::move(added));
        ForgetMessages();
        return true;
    } catch (...) {
        added.reset();
        try {
            UpdateSchemas(nullptr);
        } catch (const std::exception& second) {  // the host needs to know the first one
            errors_.Error(Here(), std::string("Cannot update the schemas: ") + second.what());
        }
        throw;
    }
}

Answer<std::string> Zireru4Delegate::GetSchemaIdentity(const Path& file) {
    return {0, MakeStandardKey(ReadStandardInfo(file.parent_path(), errors_))};
}

}  // namespace Dunex::Engine
