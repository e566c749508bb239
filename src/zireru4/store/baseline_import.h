#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include <boost/filesystem/path.hpp>

#include "store/mapped_store.h"
#include "zireru4/store/baseline_lock.h"
#include "zireru4/store/import_order.h"
#include "zireru4/store/records.h"

// What lies in the folder of a baseline:
//
//   schemadata.bin2         the store: messages, templates, and the imports that count, the last one last
//   import_order.txt        the list of imports as text (import_order.h)
//   PORT_LOG/, PORT_LOG.1/  an import each, numbers tell editions of a schema set apart: "standard.bin2",
//                           "backup/*.xsd.gz", default variables, help pages
//   templates/              what templates hold
//   schemadata.unc2         the store as it would be with all that waits to be accepted
//   importing.unc2          the store of the import that is running, or was killed or given up
//   *.tmp, *.new            half made
//
// An import holds the right to update the baseline; readers take no lock for it. Who is killed in a step
// leaves what stands behind the arrow.
//
//   1. A new folder gets definition and schemas.
//        -> A folder that no list names. The next acceptance removes it, or a start while nobody uses the
//           baseline. That knows by "importing.unc2" that there is one: a copy of the site brings its files
//           in any order, and a folder may come before the list that names it.
//   2. "importing.unc2" gets the messages and the longer list. Both steps again for each schema set.
//        -> A store that the next import replaces. What others have waiting stays.
//   3. Only offered: it becomes "schemadata.unc2". What waited and has given way goes, and so does all that
//      waits when it is given up.
//        -> An import that waits, or none, and folders as in step 1.
//   4. Accepted: what earlier acceptances have replaced goes. Then it becomes "schemadata.bin2", and all
//      counts. At last the list is written as text.
//        -> The old state or the new one. A start brings the text in step.
//
// What an acceptance replaces stays until the next one: a call that has begun before still finds its
// definition.

namespace Zireru4 {

class BaselineImport {
public:
    /// Goes on from what waits to be accepted, else from what counts. Waits for other imports as
    /// RightToUpdate does.
    explicit BaselineImport(const boost::filesystem::path& baselineFolder);
    /// Begins with a copy of another store, or with nothing.
    BaselineImport(const boost::filesystem::path& baselineFolder, const MappedStore* begin);
    BaselineImport(const BaselineImport&) = delete;
    BaselineImport& operator=(const BaselineImport&) = delete;
    ~BaselineImport();  ///< without Offer or Accept everything is as it was

    const boost::filesystem::path& BaselineFolder() const { return folder_; }
    bool IsNew() const { return isNew_; }  ///< the baseline folder was made for this import
    SchemaData& Root() { return *store_->FindRoot<SchemaData>(); }

    /// Step 1: `build` fills the folder of the new import, and answers the messages that it defines.
    void Add(const std::string& schemaSet,
             const std::function<std::vector<std::string>(const boost::filesystem::path& folder)>& build);
    /// Schemas that this engine refuses keep their place until they come again.
    void AddRefused(const ListedImport& import);

    void Offer();
    /// With what hosts have changed in the baseline meanwhile. `decide` may change it before all counts.
    void Accept(const std::function<void(SchemaData&)>& decide = {});

private:
    void Begin(const MappedStore* begin);
    void PutLast(const ListedImport& listed, bool isRefused);
    void Complete();
    void Publish(const boost::filesystem::path& target);

    const boost::filesystem::path folder_;
    const BaselineRight update_;
    bool isNew_ = false;
    bool hasLeftovers_ = false;           ///< of an import that was killed or given up
    std::unique_ptr<MappedStore> store_;  ///< until it is offered or accepted
    std::vector<boost::filesystem::path> added_;
};

/// Finished or not.
bool HoldsImports(const boost::filesystem::path& baselineFolder);

/// Of a list in a store, or of one that was read out of its text.
std::set<std::string> FoldersOf(const auto& imports) {
    std::set<std::string> folders;
    for (const auto& import : imports) folders.emplace(std::string_view(import.folder));
    return folders;
}

/// The folders of imports that wait to be accepted. None of them has counted, and nobody else needs them.
std::set<std::string> OfferedImports(const boost::filesystem::path& baselineFolder);

void RemoveImports(const std::set<std::string>& names, const boost::filesystem::path& baselineFolder);
/// Removes the imports in the folder whose names are not listed.
void RemoveImportsExcept(const std::set<std::string>& listed, const boost::filesystem::path& baselineFolder);

}  // namespace Zireru4
