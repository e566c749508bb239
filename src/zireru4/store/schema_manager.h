#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <boost/filesystem/path.hpp>

#include "runtime/error_handler.h"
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
    /// Waits up to 5 seconds for the right to update the baseline; then Dunex::Engine::Exception 40057.
    /// A missing file is created with 10000000 bytes.
    SchemaManager(ErrorHandler::IErrorHandler& errorHandler, const boost::filesystem::path& storeFile);
    ~SchemaManager();

    /// A new store gets its root, and the engine's version, here. Throws when the file cannot be read. What
    /// was derived from a store that is open for writing is void after this call.
    SchemaData& Root();
    /// The store by which messages are judged, and in which templates lie. Null while the baseline has none.
    SchemaManager* Accepted();
    std::string DataVersion() const;  ///< "" when there is none that this engine can read
    const boost::filesystem::path& Path() const { return path_; }
    boost::filesystem::path BaselineFolder() const { return path_.parent_path(); }
    /// Holds "standard.bin2". Throws when the record names no folder that can lie in a baseline folder.
    boost::filesystem::path StandardFolder(const MessageData& message) const;
    static boost::filesystem::path StandardFolder(const boost::filesystem::path& baselineFolder,
                                                  const MessageData& message);
    /// That of the message with exactly this name; empty when there is none.
    boost::filesystem::path FindStandardFolder(std::string_view messageName) const;
    /// The saved template of the record, below the baseline folder whatever the record names; empty when
    /// there is none.
    boost::filesystem::path FindTemplateFile(const TemplateData& record) const;

    MessageData& CreateMessageData();                        ///< appended to the root's messages
    TemplateData& CreateTemplateData(MessageData& message);  ///< appended to it, with the next number

    void Unlock();   ///< lets others update; the baseline stays in use
    bool Refresh();  ///< maps the store that the path names now; true when it is another one
    void ShrinkToFit();

    bool IsUncommitted() const;  ///< the store is an ".unc2" file
    /// Accepts the import that made the store, with what hosts have changed in the baseline while it waited.
    /// `decide` may change the baseline before.
    void Commit(const std::function<void(SchemaData&)>& decide = {});
    void MarkDeleted();         ///< the baseline, for good; an import that waits in it is given up
    bool ReturnToCommitted();   ///< gives the waiting import up; false without a committed store
    void CleanupUncommitted();  ///< removes imports that were not accepted from the committed baseline

    class WriteScope;

private:
    boost::filesystem::path CommittedFile() const { return BaselineFolder() / "schemadata.bin2"; }
    bool HasAllStandards(const SchemaData& baseline) const;
    void OpenAccepted();
    void TakeOverChanges();
    /// Without those of imports that were killed before they were complete.
    void KeepOnlyAcceptedStages();
    bool IsStandardFolder(const boost::filesystem::path& folder);  ///< one of its messages lies there

    ErrorHandler::IErrorHandler& errorHandler_;
    boost::filesystem::path path_;
    std::shared_ptr<BaselineLock> lock_;
    std::optional<BaselineUpdate> update_;     ///< until Unlock
    std::unique_ptr<MappedStore> store_;       ///< null when the file cannot be read
    std::unique_ptr<SchemaManager> accepted_;  ///< while an import waits
};

/// A change of a store that is in use. What is written through the manager between construction and Commit
/// reaches the file at once; without Commit nothing does. Look records up after the scope has begun.
class SchemaManager::WriteScope {
public:
    explicit WriteScope(SchemaManager& manager);  ///< waits like the constructor of SchemaManager
    WriteScope(const WriteScope&) = delete;
    WriteScope& operator=(const WriteScope&) = delete;
    void Commit();  ///< ends the writing; records keep their addresses

private:
    friend class SchemaManager;

    BaselineUpdate update_;
    SchemaManager& manager_;
    boost::filesystem::path target_;
    std::optional<StoreChange> change_;
};

using OpenStores = std::vector<std::unique_ptr<SchemaManager>>;

}  // namespace Zireru4
