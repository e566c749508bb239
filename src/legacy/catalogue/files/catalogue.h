#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string_view>

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/model/catalogue.h"
#include "store/derived.h"
#include "store/mapped_store.h"

namespace Legacy {

/// An open catalogue: its two mapped stores, and what this process has worked out from the large one.
class Catalogue {
public:
    /// Of a catalogue's folder; null when the definitions are missing, damaged or of another layout. Throws
    /// when they cannot be opened.
    static std::shared_ptr<Catalogue> Open(const boost::filesystem::path& folder);
    /// The first store has a Model::Catalogue, the second one, which may be missing, Model::Settings.
    explicit Catalogue(std::unique_ptr<Store::MappedStore> definitions,
                       std::unique_ptr<Store::MappedStore> settings = nullptr);
    Catalogue(const Catalogue&) = delete;
    Catalogue& operator=(const Catalogue&) = delete;

    const Model::Catalogue& Root() const { return root_; }
    /// What hosts have changed since the import; null when the settings can be neither opened nor written.
    /// Void when they change.
    const Model::Settings* Settings() const;
    /// Those that a host has saved since the import, else those of the mission file.
    const Model::MessageSettings& SettingsOf(const Model::Message& message) const;
    /// The message with this id, as Table::Find knows it. It may have several forms, such as one for each
    /// year: that of today counts, and while there is none, the first one.
    const Model::Message* FindMessage(std::string_view id, std::string_view className) const;
    /// All forms of it, from 0 on; null behind the last one.
    const Model::Message* FindForm(std::string_view id, std::string_view className,
                                   std::size_t number) const {
        return root_.messages.FindExactly(id, className, number);
    }

    /// A Derived(catalogue, object), made at first use; it goes with the catalogue.
    template <class Derived, class Object> const Derived& Get(const Object& object) const {
        return Store::DerivedFrom<Derived>(object, *this);
    }

    boost::filesystem::path Folder() const { return definitions_->File().parent_path(); }
    /// By an import: close this one and open the new one.
    bool IsReplaced() const { return definitions_->IsReplaced(); }
    /// No import has replaced the definitions: what goes with them may be written. Throws when that is
    /// unknown.
    bool IsLatest() const;
    /// Takes over the settings that another process has written; true when there were some. What was derived
    /// from the definitions stays.
    bool RefreshSettings();
    /// Opens settings of this import, or writes some. Takes the lock of changes. False when the settings are
    /// those of a later import: open the catalogue anew.
    bool EnsureSettings();
    /// Lets `work` change a copy of the latest settings, and puts it in place when that answers 0. The caller
    /// holds the lock of changes, and knows since then that the catalogue is the latest.
    int ChangeSettings(const std::function<int(Model::Settings&)>& work);

private:
    boost::filesystem::path SettingsFile() const { return Folder() / "settings.store"; }

    std::unique_ptr<Store::MappedStore> definitions_;
    std::unique_ptr<Store::MappedStore> settings_;
    const Model::Catalogue& root_;
};

/// Makes settings fit their catalogue, as after an import: nothing is saved.
void RenewSettings(const Catalogue& catalogue, Model::Settings& settings);

}  // namespace Legacy
