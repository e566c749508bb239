#pragma once

#include <memory>
#include <utility>

#include <boost/filesystem/path.hpp>

#include "store/mapped_store.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {

/// One open standard store.
class StandardManager {
public:
    /// A new store of 15000000 bytes for an import, with an empty Standard and the engine's version.
    static std::unique_ptr<StandardManager> Create(const boost::filesystem::path& file);
    /// A committed store, for reading; null when there is none that this engine can read.
    static std::unique_ptr<StandardManager> Open(const boost::filesystem::path& file);

    Definition::Standard& Root() { return root_; }
    const boost::filesystem::path& Path() const { return store_->File(); }
    /// By a newer import: close this one and open the new one.
    bool IsReplaced() const { return store_->IsReplaced(); }
    void ShrinkToFit() { store_->ShrinkToFit(); }

    template <class T, class... Args> T* Make(Args&&... args) {
        return store_->Make<T>(std::forward<Args>(args)...);
    }

private:
    StandardManager(std::unique_ptr<MappedStore> store, Definition::Standard& root)
        : store_(std::move(store)), root_(root) {}

    std::unique_ptr<MappedStore> store_;
    Definition::Standard& root_;
};

}  // namespace Zireru4
