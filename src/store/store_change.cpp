#include "store/store_change.h"

#include <utility>

#include <boost/filesystem/operations.hpp>

namespace Store {

StoreChange::StoreChange(std::unique_ptr<MappedStore>& store)
    : store_(store), original_(std::exchange(store, store->Copy(store->File().string() + ".new"))) {}

StoreChange::~StoreChange() {
    if (!original_) return;
    boost::system::error_code ignored;
    boost::filesystem::remove(store_->File(), ignored);
    store_ = std::move(original_);
}

void StoreChange::Commit(const boost::filesystem::path& target) {
    store_->Publish(target);
    original_.reset();
}

}  // namespace Store
