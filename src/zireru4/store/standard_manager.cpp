#include "zireru4/store/standard_manager.h"

#include <boost/filesystem/operations.hpp>

#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Zireru4 {
namespace {

constexpr std::size_t kNewStoreSize = 15'000'000;

}  // namespace

std::unique_ptr<StandardManager> StandardManager::Create(const boost::filesystem::path& file) {
    std::unique_ptr<MappedStore> store = MappedStore::Create<Definition::Standard>(file, kNewStoreSize);
    auto& root = store->MakeRoot<Definition::Standard>();
    return std::unique_ptr<StandardManager>(new StandardManager(std::move(store), root));
}

std::unique_ptr<StandardManager> StandardManager::Open(const boost::filesystem::path& file) {
    std::unique_ptr<MappedStore> store =
        MappedStore::Open<Definition::Standard>(file, MappedStore::Access::Read);
    auto* root = store ? store->FindRoot<Definition::Standard>() : nullptr;
    if (root && store->DataVersion() == kDataVersion) {
        return std::unique_ptr<StandardManager>(new StandardManager(std::move(store), *root));
    }
    if (boost::filesystem::exists(file)) Log_WriteAt(Here(), "Cannot read the store %s", file.c_str());
    return nullptr;
}

}  // namespace Zireru4
