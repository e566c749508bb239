#pragma once

#include "legacy/catalogue/load/load.h"
#include "store/heap_fixture.h"

namespace Legacy {

/// A mission file as a catalogue.
class LoadedCatalogue {
public:
    explicit LoadedCatalogue(const Mission::File& file) : root_(*heap_.Make<Model::Catalogue>()) {
        Load(file, root_);
    }

    const Model::Catalogue* operator->() const { return &root_; }
    const Model::Catalogue& operator*() const { return root_; }

private:
    HeapFixture heap_;
    Model::Catalogue& root_;
};

}  // namespace Legacy
