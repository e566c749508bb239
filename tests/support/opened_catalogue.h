#pragma once

#include <memory>

#include "legacy/catalogue/files/catalogue.h"
#include "legacy/catalogue/load/load.h"
#include "runtime/temporary_directory.h"
#include "store/mapped_store.h"

/// A mission file as an open catalogue, in a folder of its own:
///
///     const OpenedCatalogue sample(SampleCatalogue());
///     const Legacy::Catalogue& catalogue = *sample;
class OpenedCatalogue {
public:
    explicit OpenedCatalogue(const Legacy::Mission::File& file) : catalogue_(MakeStore(file)) {}

    const Legacy::Catalogue& operator*() const { return catalogue_; }
    const Legacy::Catalogue* operator->() const { return &catalogue_; }

private:
    std::unique_ptr<Store::MappedStore> MakeStore(const Legacy::Mission::File& file) const {
        using Root = Legacy::Model::Catalogue;
        auto store = Store::MappedStore::Create<Root>(folder_.GetPath() / "catalogue.store", 1 << 20);
        Legacy::Load(file, store->MakeRoot<Root>());
        store->Seal();
        return store;
    }

    TemporaryDirectory folder_;
    Legacy::Catalogue catalogue_;
};
