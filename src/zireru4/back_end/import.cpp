#include <algorithm>
#include <map>
#include <memory>

#include <boost/filesystem/operations.hpp>
#include <boost/format.hpp>

#include "api/plain/status.h"
#include "runtime/ascii.h"
#include "runtime/configuration.h"
#include "runtime/platform/folders.h"
#include "runtime/report.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/import/identity.h"
#include "zireru4/import/import_schemas.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/store_files.h"

namespace Dunex::Engine {

using namespace Zireru4;

namespace {

/// Null when the standard is new.
SchemaManager* FindBaselineOf(const SchemaReference& standard, const OpenStores& stores) {
    for (const auto& store : stores) {
        if (!store->IsGivenUp() && store->Root().IsOf(standard)) return store.get();
    }
    return nullptr;
}

/// Whether the baseline has the message that a namespace ends with. There "_" may stand for a blank.
bool HasMessage(const SchemaData& baseline, std::string name) {
    if (baseline.FindMessage(name)) return true;
    std::ranges::replace(name, '_', ' ');
    return baseline.FindMessage(name) != nullptr;
}

}  // namespace

/// All schema sets of a baseline are built before any of them counts.
class Zireru4BackEnd::SchemaSets final : public Import {
public:
    SchemaSets(Zireru4BackEnd& backEnd, MtfProgress* progress, bool accept)
        : backEnd_(backEnd), progress_(progress), accept_(accept) {}

    int Add(const Path& path) override {
        const Path file = AbsolutePath(path);
        if (!exists(file)) {
            ReportError(Here(), str(boost::format("Skipping import from non-existing path '%1%'.") % file));
            return Status::kNotImportable;
        }
        if (backEnd_.schemaFolder_.empty()) {
            ReportError(Here(), std::string("Cannot import: the setting ") + ConfigKeys::kSchemaPath +
                                    " is missing.");
            return Status::kNotImportable;
        }
        const Path folder = AbsoluteFolder(file.parent_path());
        const std::string extension = is_directory(file) ? "" : Ascii::ToLower(file.extension().string());
        if (extension == ".xsd") return AddSchemas(folder);
        if (extension == ".bin2" && progress_) {
            auto import = ImportPreparedStores(folder, backEnd_.schemaFolder_, [this](const auto& standard) {
                return MakeRoomFor(standard);
            });
            const Path baseline = import->BaselineFolder();
            imports_[baseline] = std::move(import);
            return 0;
        }
        return Refuse(folder, false);
    }

    CatalogueList Finish() override {
        if (imports_.empty()) return {};  // all of it counts already
        for (auto& [folder, import] : imports_) {
            backEnd_.RestoreTemplates(*import, false);
            accept_ ? import->Accept() : import->Offer();
            auto store =
                std::make_unique<SchemaManager>(accept_ ? AcceptedStore(folder) : WaitingStore(folder));
            // Then nothing else waits, whatever this host has offered before.
            if (import->IsNew()) backEnd_.offers_.erase(std::string(store->Root().zoroId));
            if (accept_)
                backEnd_.ForgetOffer(store->Root());
            else
                backEnd_.RememberOffer(store->Root());
            backEnd_.List(std::move(store));
            import.reset();  // now others may accept it
        }
        return backEnd_.GetAllZoroList().result;
    }

private:
    /// False when the standard counts already, or this import has added it.
    bool MakeRoomFor(const std::string& catalogueId) {
        for (const auto& [folder, import] : imports_) {
            if (import->Root().zoroId == catalogueId) return false;
        }
        SchemaManager* const baseline = backEnd_.FindBaseline(catalogueId);
        if (!baseline) return true;
        if (SchemaManager* const accepted = baseline->Accepted()) return !accepted->IsThere();
        backEnd_.DropBaseline(*baseline);
        return true;
    }

    int Refuse(const Path& folder, bool isKnown) {
        ReportError(Here(), str(boost::format("Failed to import schema '%1%'. (Import: %2%, Manager: %3%)") %
                                folder.string() % false % isKnown));
        return Status::kNotImportable;
    }

    int AddSchemas(const Path& schemaFiles) {
        const SchemaReference standard = ReadStandardInfo(schemaFiles);
        ReportError(Here(), "Import schema, File: " + schemaFiles.string() + ", Organization: " +
                                standard.organization + ", Message type: " + standard.messageType +
                                ", Standard: " + standard.standard + ", Version: " + standard.version);
        Path folder = BaselineFolderFor(standard, backEnd_.schemaFolder_);
        SchemaManager* const known = FindBaselineOf(standard, backEnd_.baselines_);
        if (known) folder = known->BaselineFolder();
        // What was only offered gives way, as with catalogues.
        SchemaManager* const accepted = known ? known->Accepted() : nullptr;
        if (!accept_ && accepted && HasMessage(accepted->Root(), standard.messageName))
            return Status::kCatalogueExists;
        const auto isMissing = [&](const char* name) {
            return FindFileIgnoringCase(schemaFiles, name).empty();
        };
        if (std::ranges::any_of(kSchemaFiles, isMissing)) {
            ReportError(
                Here(),
                "Error importing folder " + schemaFiles.string() +
                    ". All of the files messages.xsd, sets.xsd, fields.xsd and composites.xsd must be "
                    "available.");
            return Refuse(schemaFiles, known != nullptr);
        }
        std::unique_ptr<BaselineImport>& import = imports_[folder];
        if (!import) {
            import = std::make_unique<BaselineImport>(folder);
            // A site that was not restored whole may lack the store. The log asks for an import then, which
            // takes along what is there.
            if (import->Root().imports.empty() && exists(folder / kImportOrderFile))
                backEnd_.ImportKept(progress_, *import, ReadImportOrder(folder));
        }
        ImportSchemas(progress_, *import, standard, schemaFiles);
        Path& source = sources_[folder / standard.messageName];
        if (!source.empty()) {
            ReportError(Here(), "The schemas in " + schemaFiles.string() + " replace those in " +
                                    source.string() + ".");
        }
        source = schemaFiles;
        return 0;
    }

    Zireru4BackEnd& backEnd_;
    MtfProgress* const progress_;
    const bool accept_;
    std::map<Path, std::unique_ptr<BaselineImport>> imports_;  ///< by their baseline folders
    std::map<Path, Path> sources_;  ///< where each schema set of a baseline came from
};

std::unique_ptr<Import> Zireru4BackEnd::BeginImport(MtfProgress* progress, bool accept) {
    OpenInstalled();
    return std::make_unique<SchemaSets>(*this, progress, accept);
}

Answer<std::string> Zireru4BackEnd::GetSchemaIdentity(const Path& file) {
    return {0, MakeStandardKey(ReadStandardInfo(file.parent_path()))};
}

}  // namespace Dunex::Engine
