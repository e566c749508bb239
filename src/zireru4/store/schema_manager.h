#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include <boost/filesystem/path.hpp>

#include "store/mapped_store.h"
#include "store/store_change.h"
#include "zireru4/store/baseline_lock.h"
#include "zireru4/store/records.h"

namespace Zireru4 {

/// One open schema data store. Its baseline counts as in use until the manager goes.
///
/// While an import waits to be accepted, the store is that of the import: it shows what the baseline would
/// become. Accepted() is what counts until then.
class SchemaManager {
public:
    /// Opens a store for reading. Waits up to 5 seconds for who removes or rebuilds the baseline; then
    /// Dunex::Engine::Exception 40057.
    explicit SchemaManager(const boost::filesystem::path& storeFile);

    /// Throws when the file cannot be read. What was derived from a store that is open for writing is void
    /// after this call.
    SchemaData& Root();
    /// The store by which messages are judged, and in which templates lie. Null while the baseline has none.
    SchemaManager* Accepted();
    const boost::filesystem::path& Path() const { return path_; }
    boost::filesystem::path BaselineFolder() const { return path_.parent_path(); }
    /// That of the import by which the message is judged. It holds "standard.bin2"; empty when there is none.
    boost::filesystem::path FindStandardFolder(std::string_view messageName);
    /// The saved template of the record, below the baseline folder whatever the record names; empty when
    /// there is none.
    boost::filesystem::path FindTemplateFile(const TemplateData& record) const {
        return FindTemplateFile(BaselineFolder(), record);
    }
    static boost::filesystem::path FindTemplateFile(const boost::filesystem::path& baselineFolder,
                                                    const TemplateData& record);

    bool Refresh();  ///< maps the store that the path names now; true when it is another one
    /// The same for who is about to change the baseline: throws when that store cannot be opened.
    void RefreshToChange();

    bool IsWaiting() const;  ///< the store is that of an import which nobody has accepted
    bool IsGivenUp() const;  ///< by another process, and nothing was accepted before
    bool IsThere();          ///< and nobody has deleted it
    bool IsOfSameStandard(const SchemaData& baseline);
    /// Accepts the import that made the store, with what hosts have changed in the baseline while it waited.
    /// `decide` may change the baseline before.
    void Accept(const std::function<void(SchemaData&)>& decide = {});
    void MarkDeleted();    ///< the baseline, for good; an import that waits in it is given up
    bool GiveUpWaiting();  ///< false when nothing was accepted before the import that waits

    class WriteScope;

private:
    bool Reopen();
    void OpenAccepted();  ///< beside an import that waits

    boost::filesystem::path path_;
    BaselineRight use_;
    std::unique_ptr<MappedStore> store_;       ///< null when the file cannot be read
    std::unique_ptr<SchemaManager> accepted_;  ///< while an import waits
};

/// A change of a store that is in use. What is written through the manager between construction and Commit
/// reaches the file at once; without Commit nothing does. Look records up after the scope has begun.
class SchemaManager::WriteScope {
public:
    explicit WriteScope(SchemaManager& manager);  ///< waits as RightToUpdate does
    WriteScope(const WriteScope&) = delete;
    WriteScope& operator=(const WriteScope&) = delete;
    void Commit();  ///< ends the writing; records keep their addresses

private:
    BaselineRight update_;
    SchemaManager& manager_;
    std::optional<StoreChange> change_;
};

using OpenStores = std::vector<std::unique_ptr<SchemaManager>>;

/// Of each standard only one folder is open: this one from now on, and a copy of it no more.
void PutInPlace(std::unique_ptr<SchemaManager> store, OpenStores& open);

}  // namespace Zireru4
