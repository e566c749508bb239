#pragma once

#include <memory>
#include <utility>
#include <vector>

#include <dunex/results.h>

namespace Dunex::Engine {

/// Makes a list of results.h from its beginning to its end.
template <class Entry> class EntryListBuilder {
public:
    EntryListBuilder() = default;
    EntryListBuilder(const EntryListBuilder&) = delete;
    EntryListBuilder& operator=(const EntryListBuilder&) = delete;

    /// Appends an entry with those that follow it; nothing for null.
    void Append(std::unique_ptr<Entry> entries) {
        *end_ = std::move(entries);
        while (*end_) end_ = &(*end_)->next;
    }

    std::unique_ptr<Entry> Take() {
        end_ = &first_;
        return std::move(first_);
    }

private:
    std::unique_ptr<Entry> first_;
    std::unique_ptr<Entry>* end_ = &first_;
};

inline std::unique_ptr<MessageIdList> MakeIdList(std::vector<MsgId> ids) {
    EntryListBuilder<MessageIdList> list;
    for (MsgId& id : ids) {
        auto entry = std::make_unique<MessageIdList>();
        entry->id = std::move(id);
        list.Append(std::move(entry));
    }
    return list.Take();
}

}  // namespace Dunex::Engine
