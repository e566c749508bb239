#pragma once

#include <memory>

#include <boost/filesystem/path.hpp>

#include "store/mapped_store.h"

namespace Store {

/// A change of an open store: all of it reaches the file, or nothing. While the change lives, `store` is a
/// copy that can be written. First take the lock that keeps other writers out, then map the file that they
/// have left, then begin the change. Pointers into the store from before are void.
class StoreChange {
public:
    explicit StoreChange(std::unique_ptr<MappedStore>& store);
    StoreChange(const StoreChange&) = delete;
    StoreChange& operator=(const StoreChange&) = delete;
    ~StoreChange();  ///< without Commit the store is again what it was

    /// Puts the copy in the place of `target`; what lies in it keeps its address.
    void Commit(const boost::filesystem::path& target);

private:
    std::unique_ptr<MappedStore>& store_;
    std::unique_ptr<MappedStore> original_;  ///< until Commit
};

}  // namespace Store
