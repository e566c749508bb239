#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <string>
#include <string_view>
#include <utility>

#include <boost/filesystem/path.hpp>

#include "runtime/platform/file_mapping.h"
#include "zireru4/store/heap.h"

namespace Zireru4 {

/// Of the engine, in every store. A baseline whose store carries another one is imported anew.
inline constexpr std::string_view kDataVersion = "ZOLT Dunex Version 5.7.1 (build 62)";

/// A store file in memory. Addresses hold until the object goes, also when the file grows.
///
/// A store that is closed after writing is sealed: a check sum in its first page covers everything else. So
/// what a killed writer has left behind, and whatever happens to a file later, is known before anybody
/// follows a link in it.
class MappedStore {
public:
    using Access = FileMapping::Access;

    /// A new file of `size` bytes; an old one of that name is removed first. Throws when the disk is full.
    static std::unique_ptr<MappedStore> Create(const boost::filesystem::path& file, std::size_t size);
    /// Null when the file is missing, damaged, unfinished, or not of this build's layout.
    static std::unique_ptr<MappedStore> Open(const boost::filesystem::path& file, Access access);
    MappedStore(const MappedStore&) = delete;
    MappedStore& operator=(const MappedStore&) = delete;
    ~MappedStore();  ///< seals a store that was open for writing

    const boost::filesystem::path& File() const { return file_; }
    HeapBuffer& Buffer() { return heap_; }  ///< named objects: find, construct
    bool IsWritable() const { return writable_; }
    std::string DataVersion();  ///< "" until there is a root
    /// The object from which all others of the store are reached; null when there is none.
    template <class Root> Root* FindRoot() { return heap_.find<Root>(Root::kStoredAs).first; }
    template <class Root> Root& MakeRoot() {
        Heap* heap = heap_.get_segment_manager();
        heap_.construct<Text>("dataversion")(heap, kDataVersion);
        return *heap_.construct<Root>(Root::kStoredAs)(heap);
    }

    void ShrinkToFit();       ///< leaves a tenth of what is used free
    bool IsReplaced() const;  ///< the path names another file by now
    std::unique_ptr<MappedStore> Copy(const boost::filesystem::path& file) const;  ///< open for writing
    void Seal();  ///< ends the writing; what is in the store keeps its place
    /// Seals the store and puts its file, complete and on the disk, in the place of `target`.
    void Publish(const boost::filesystem::path& target);

    /// Makes an object in the store: store.Make<SetFormat>(), store.Make<SegmentStructure>(alternative).
    template <class T, class... Args> T* Make(Args&&... args) {
        Heap* heap = Buffer().get_segment_manager();
        return new (Allocate(heap, sizeof(T))) T(heap, std::forward<Args>(args)...);
    }

    /// Keeps what this process has made of the objects, for as long as they are mapped.
    std::shared_ptr<const void>& Index() { return index_; }

private:
    MappedStore(const boost::filesystem::path& file, std::unique_ptr<FileMapping> mapping, HeapBuffer heap,
                Access access);

    void WriteSeal();
    void Grow(std::size_t bytes);

    boost::filesystem::path file_;
    std::unique_ptr<FileMapping> mapping_;
    HeapBuffer heap_;
    bool writable_;
    std::shared_ptr<const void> index_;
};

}  // namespace Zireru4
