#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include <boost/filesystem/path.hpp>

#include "runtime/platform/file_mapping.h"
#include "store/heap.h"

namespace Store {

/// Of the engine, in every store.
inline constexpr std::string_view kDataVersion = "ZOLT Dunex Version 5.7.1 (build 62)";

/// A store file in memory. Addresses hold until the object goes, also when the file grows.
///
/// A store that is closed after writing is sealed: a check sum in its first page covers everything else. So
/// what a killed writer has left behind, and whatever happens to a file later, is known before anybody
/// follows a link in it.
///
/// A kind of store has one Root: kStoredAs names the kind, kLayout is the number of its layout. Raise it with
/// every change of a struct that lies in stores of this kind, also when only its members change places:
/// stores of another layout are not opened.
class MappedStore {
public:
    using Access = FileMapping::Access;

    /// A new file of `size` bytes; an old one of that name is removed first. Throws when the disk is full.
    template <class Root>
    static std::unique_ptr<MappedStore> Create(const boost::filesystem::path& file, std::size_t size) {
        return Create(file, size, Root::kLayout);
    }
    /// Null when the file is missing, damaged, unfinished, or not of the layout that this build gives the
    /// root.
    template <class Root>
    static std::unique_ptr<MappedStore> Open(const boost::filesystem::path& file, Access access) {
        return Open(file, access, Root::kLayout);
    }
    /// Whether a build that lays out these stores in another way has finished the file. Reads only its head.
    template <class Root> static bool IsOfOtherLayout(const boost::filesystem::path& file) {
        return IsOfOtherLayout(file, Root::kLayout);
    }
    MappedStore(const MappedStore&) = delete;
    MappedStore& operator=(const MappedStore&) = delete;
    ~MappedStore();  ///< seals a store that was open for writing

    const boost::filesystem::path& File() const { return file_; }
    Heap* GetHeap() { return heap_.get_segment_manager(); }
    bool IsWritable() const { return writable_; }
    std::string DataVersion() const;  ///< "" until there is a root
    void SetDataVersion(std::string_view version);
    /// The object from which all others of the store are reached; null when there is none.
    template <class Root> Root* FindRoot() { return static_cast<Root*>(FindRoot(Root::kStoredAs)); }
    template <class Root> Root& MakeRoot() {
        Root* const root = Make<Root>();
        SetRoot(Root::kStoredAs, root);
        SetDataVersion(kDataVersion);
        return *root;
    }

    void ShrinkToFit();  ///< leaves a tenth of what is used free
    /// The path names another file by now. This asks the system: FolderWatch tells when it is worth it. While
    /// the path cannot be looked at, readers go on.
    bool IsReplaced() const;
    /// The path names this file. Who is about to change something must know: throws when it cannot be opened.
    bool IsLatest() const;
    bool CanBeRead() const { return mapping_->CanBeRead(); }
    std::unique_ptr<MappedStore> Copy(const boost::filesystem::path& file) const;  ///< open for writing
    void Seal();  ///< ends the writing; what is in the store keeps its place
    /// Seals the store and puts its file, complete and on the disk, in the place of `target`.
    void Publish(const boost::filesystem::path& target);

    /// Makes an object in the store.
    template <class T, class... Args> T* Make(Args&&... args) {
        return Store::Make<T>(GetHeap(), std::forward<Args>(args)...);
    }

    /// What was derived from the objects: of no use once they have changed. Closing and Seal do it, too.
    void ForgetDerived() const;

private:
    static std::unique_ptr<MappedStore> Create(const boost::filesystem::path& file, std::size_t size,
                                               std::uint32_t layout);
    static std::unique_ptr<MappedStore> Open(const boost::filesystem::path& file, Access access,
                                             std::uint32_t layout);
    static bool IsOfOtherLayout(const boost::filesystem::path& file, std::uint32_t layout);
    MappedStore(const boost::filesystem::path& file, std::unique_ptr<FileMapping> mapping, HeapBuffer heap,
                Access access, std::uint32_t layout);

    void* FindRoot(std::string_view kind);
    void SetRoot(std::string_view kind, void* root);
    void WriteSeal();
    void Grow(std::size_t bytes);

    boost::filesystem::path file_;
    std::unique_ptr<FileMapping> mapping_;
    HeapBuffer heap_;
    bool writable_;
    std::uint32_t layout_;
};

}  // namespace Store
