#include "store/mapped_store.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>
#include <fstream>
#include <type_traits>

#include <boost/version.hpp>
#include <xxhash.h>

#include <dunex/internal_exception.h>

#include "runtime/files.h"
#include "runtime/platform/folder_watch.h"
#include "store/derived.h"

namespace Store {
namespace {

constexpr std::size_t kPageSize = 4096;

/// How Boost lays out containers and heaps. All versions from 1.74 to 1.92 do it alike, so a site outlives an
/// upgrade of its system. A later one opens none of their stores until somebody has tried it, and the test
/// OutlivesAnUpgradeOfTheSystem fails: raise the bound. Should it fail even so, that version needs a number
/// of its own.
constexpr std::uint32_t kBoostLayout = BOOST_VERSION < 109300 ? 1 : BOOST_VERSION;

/// Begins a finished store.
struct StoreSeal {
    std::array<char, 8> magic{'D', 'u', 'n', 'e', 'x', ' ', '5', '\n'};
    std::uint32_t layout;
    std::uint32_t boostLayout = kBoostLayout;
    std::uint64_t pointerSize = sizeof(void*);
    std::uint64_t fileSize;
    std::uint64_t checkSum;  ///< of all that follows

    /// What this build writes for the content.
    StoreSeal(std::uint32_t number, std::uint64_t size, std::uint64_t sum)
        : layout(number), fileSize(size), checkSum(sum) {}
};
static_assert(std::has_unique_object_representations_v<StoreSeal>, "seals are written and compared as bytes");

/// Follows the seal, and leads into the heap, which begins with the second page. The heap could have a name
/// for the root, but versions of Boost keep names in different ways.
struct Entry {
    explicit Entry(Heap* heap) : kind(heap), dataVersion(heap) {}

    Text kind;  ///< kStoredAs
    Text dataVersion;
    Ref<void> root;
};
static_assert(sizeof(StoreSeal) % alignof(Entry) == 0 && sizeof(StoreSeal) + sizeof(Entry) <= kPageSize);

Entry& EntryOf(const FileMapping& file) {
    return *reinterpret_cast<Entry*>(file.Data() + sizeof(StoreSeal));
}

std::uint64_t ReadCheckSum(const FileMapping& file) {
    const std::unique_ptr<XXH3_state_t, decltype(&XXH3_freeState)> sum(XXH3_createState(), &XXH3_freeState);
    XXH3_64bits_reset(sum.get());
    file.ReadFrom(sizeof(StoreSeal),
                  [&](std::string_view piece) { XXH3_64bits_update(sum.get(), piece.data(), piece.size()); });
    return XXH3_64bits_digest(sum.get());
}

bool IsSealed(const FileMapping& file, std::uint32_t layout) {
    if (file.Size() <= kPageSize) return false;
    const StoreSeal seal(layout, file.Size(), ReadCheckSum(file));
    return std::memcmp(file.Data(), &seal, sizeof seal) == 0;
}

HeapBuffer OpenHeap(const FileMapping& file) {
    return HeapBuffer(bip::open_only, file.Data() + kPageSize, file.Size() - kPageSize);
}

std::size_t WholePages(std::size_t bytes) {
    return (bytes + kPageSize - 1) / kPageSize * kPageSize;
}

}  // namespace

std::unique_ptr<MappedStore> MappedStore::Create(const boost::filesystem::path& file, std::size_t size,
                                                 std::uint32_t layout) {
    auto mapping = std::make_unique<FileMapping>(file, size);
    HeapBuffer heap(bip::create_only, mapping->Data() + kPageSize, size - kPageSize);
    new (&EntryOf(*mapping)) Entry(heap.get_segment_manager());
    return std::unique_ptr<MappedStore>(
        new MappedStore(file, std::move(mapping), std::move(heap), Access::Write, layout));
}

std::unique_ptr<MappedStore> MappedStore::Open(const boost::filesystem::path& file, Access access,
                                               std::uint32_t layout) try {
    FolderWatch::Instance().Add(file.parent_path());
    auto mapping = std::make_unique<FileMapping>(file, access);
    if (!IsSealed(*mapping, layout)) return nullptr;
    if (access == Access::Read) mapping->CloseFile();
    HeapBuffer heap = OpenHeap(*mapping);
    return std::unique_ptr<MappedStore>(
        new MappedStore(file, std::move(mapping), std::move(heap), access, layout));
} catch (const ZOLT::NotFoundException&) {
    return nullptr;
}

/// A file that is not finished begins with zeros.
bool MappedStore::IsOfOtherLayout(const boost::filesystem::path& file, std::uint32_t layout) {
    constexpr std::size_t kProduct = 6, kHead = offsetof(StoreSeal, fileSize);
    const StoreSeal ours(layout, 0, 0);
    std::array<char, kHead> head{};
    std::ifstream(file.string(), std::ios::binary).read(head.data(), head.size());
    return std::memcmp(head.data(), &ours, kProduct) == 0 && std::memcmp(head.data(), &ours, kHead) != 0;
}

MappedStore::MappedStore(const boost::filesystem::path& file, std::unique_ptr<FileMapping> mapping,
                         HeapBuffer heap, Access access, std::uint32_t layout)
    : file_(file), mapping_(std::move(mapping)), heap_(std::move(heap)), writable_(access == Access::Write),
      layout_(layout) {
    if (!writable_) return;
    std::memset(mapping_->Data(), 0, sizeof(StoreSeal));
    SetGrowth(heap_.get_segment_manager(), [this](std::size_t bytes) { Grow(bytes); });
}

MappedStore::~MappedStore() {
    if (writable_) {
        WriteSeal();
    } else {
        ForgetDerived();
    }
}

std::string MappedStore::DataVersion() const {
    return std::string(EntryOf(*mapping_).dataVersion);
}

void MappedStore::SetDataVersion(std::string_view version) {
    EntryOf(*mapping_).dataVersion = version;
}

void* MappedStore::FindRoot(std::string_view kind) {
    const Entry& entry = EntryOf(*mapping_);
    return entry.kind == kind ? entry.root.get() : nullptr;
}

void MappedStore::SetRoot(std::string_view kind, void* root) {
    Entry& entry = EntryOf(*mapping_);
    entry.kind = kind;
    entry.root = root;
}

void MappedStore::Grow(std::size_t bytes) {
    const std::size_t extra = WholePages(std::max(bytes, mapping_->Size() / 2) + kPageSize);
    mapping_->Resize(mapping_->Size() + extra);
    heap_.grow(extra);
}

void MappedStore::ShrinkToFit() {
    if (!writable_) return;
    Heap* heap = heap_.get_segment_manager();
    heap->shrink_to_fit();
    const std::size_t used = heap->get_size();
    const std::size_t size = std::min(kPageSize + WholePages(used + used / 10), mapping_->Size());
    mapping_->Resize(size);
    heap_.grow(size - kPageSize - used);
}

bool MappedStore::IsReplaced() const {
    FolderWatch::Instance().Add(file_.parent_path());  // it may have been away
    return !mapping_->IsNamed(file_);
}

bool MappedStore::IsLatest() const {
    return mapping_->IsSurelyNamed(file_);
}

std::unique_ptr<MappedStore> MappedStore::Copy(const boost::filesystem::path& file) const {
    FolderWatch::Instance().Add(file.parent_path());
    auto mapping = std::make_unique<FileMapping>(file, mapping_->Size());
    std::memcpy(mapping->Data(), mapping_->Data(), mapping_->Size());
    HeapBuffer heap = OpenHeap(*mapping);
    return std::unique_ptr<MappedStore>(
        new MappedStore(file, std::move(mapping), std::move(heap), Access::Write, layout_));
}

void MappedStore::Seal() {
    if (writable_) WriteSeal();
    mapping_->EndWriting();
}

void MappedStore::ForgetDerived() const {
    Store::ForgetDerived(mapping_->Data(), mapping_->Size());
}

void MappedStore::Publish(const boost::filesystem::path& target) {
    if (writable_) WriteSeal();
    FolderWatch::Instance().Add(target.parent_path());
    ReplaceFile(file_, target);
    mapping_->EndWriting();  // only now, since a new name counts as a change of the file
    file_ = target;
}

void MappedStore::WriteSeal() {
    ForgetDerived();
    const std::size_t size = mapping_->Size();
    const StoreSeal seal(layout_, size,
                         XXH3_64bits(mapping_->Data() + sizeof(StoreSeal), size - sizeof(StoreSeal)));
    std::memcpy(mapping_->Data(), &seal, sizeof seal);
    SetGrowth(heap_.get_segment_manager(), nullptr);
    writable_ = false;
}

}  // namespace Store
