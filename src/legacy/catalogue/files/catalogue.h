#pragma once

#include <memory>

#include "legacy/catalogue/model/catalogue.h"
#include "store/derived.h"
#include "store/mapped_store.h"

namespace Legacy {

/// An open catalogue: its two mapped stores, and what this process has worked out from the large one.
class Catalogue {
public:
    /// The first store has a Model::Catalogue, the second one, which may be missing, Model::Settings.
    explicit Catalogue(std::unique_ptr<Store::MappedStore> definitions,
                       std::unique_ptr<Store::MappedStore> settings = nullptr);
    Catalogue(const Catalogue&) = delete;
    Catalogue& operator=(const Catalogue&) = delete;

    const Model::Catalogue& Root() const { return root_; }
    /// What hosts have changed since the import; null when there is nothing of that kind, and none can be
    /// written.
    const Model::Settings* Settings() const;
    /// Those that a host has saved since the import, else those of the mission file.
    const Model::MessageSettings& SettingsOf(const Model::Message& message) const;

    /// A Derived(catalogue, object), made at first use; it goes with the catalogue.
    template <class Derived, class Object> const Derived& Get(const Object& object) const {
        return Store::DerivedFrom<Derived>(object, *this);
    }

private:
    friend class OpenCatalogues;

    std::unique_ptr<Store::MappedStore> definitions_;
    std::unique_ptr<Store::MappedStore> settings_;
    const Model::Catalogue& root_;
};

}  // namespace Legacy
