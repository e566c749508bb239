#pragma once

#include <memory>
#include <utility>

#include <boost/filesystem/path.hpp>

#include "zireru4/store/definition/standard.h"
#include "zireru4/store/mapped_store.h"

namespace Zireru4 {

/// One open standard store.
class StandardManager {
public:
    /// A new store of 15000000 bytes for an import, with an empty Standard and the engine's version.
    static std::unique_ptr<StandardManager> Create(const boost::filesystem::path& file);
    /// A committed store, for reading; null when there is none that this engine can read.
    static std::unique_ptr<StandardManager> Open(const boost::filesystem::path& file);
    ~StandardManager();  ///< forgets the automata of its message formats

    Definition::Standard& Root();
    const boost::filesystem::path& Path() const;
    bool IsReplaced() const;  ///< by a newer import: close it and open the new one
    void ShrinkToFit();

    template <class T, class... Args> T* Make(Args&&... args) {
        return store_->Make<T>(std::forward<Args>(args)...);
    }

private:
    std::unique_ptr<MappedStore> store_;
};

}  // namespace Zireru4
