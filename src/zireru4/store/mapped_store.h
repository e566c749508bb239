#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <utility>

#include <boost/filesystem/path.hpp>

#include "zireru4/store/heap.h"

namespace Zireru4 {

/// A store file in memory. Addresses hold until the object goes, also when the file grows.
class MappedStore {
public:
    enum class Access { Read, Write };

    /// A new file of `size` bytes; an old one of that name is removed first. Throws when the disk is full.
    static std::unique_ptr<MappedStore> Create(const boost::filesystem::path& file, std::size_t size);
    /// Null when the file is missing, damaged, unfinished, or not of this build's layout.
    static std::unique_ptr<MappedStore> Open(const boost::filesystem::path& file, Access access);
    ~MappedStore();  ///< seals a store that was open for writing

    HeapBuffer& Buffer();  ///< named objects: find, construct
    std::size_t FreeMemory() const;
    void ShrinkToFit();       ///< leaves a tenth of what is used free
    bool IsReplaced() const;  ///< the path names another file by now

    /// Makes an object in the store: store.Make<SetFormat>(), store.Make<SegmentStructure>(alternative).
    template <class T, class... Args> T* Make(Args&&... args) {
        Heap* heap = Buffer().get_segment_manager();
        return new (Allocate(heap, sizeof(T))) T(heap, std::forward<Args>(args)...);
    }
};

}  // namespace Zireru4
