#pragma once

#include <cstddef>
#include <type_traits>
#include <utility>

#include "api/tree/tree_text.h"
#include "runtime/c_memory.h"

/// A record with something in every member through which it can own anything, found without naming a member:
/// Anything turns into whatever an aggregate asks for. Lists have two nodes; `levels` ends the recursion.
template <class Record> Record* FilledRecord(int levels);

struct Anything {
    int levels = 0;

    template <class Member> operator Member() const {
        if constexpr (std::is_same_v<Member, char*>) {
            return NewText("text");
        } else if constexpr (std::is_same_v<Member, parse_node_t*>) {
            return Field(1, 1, "value");
        } else if constexpr (std::is_pointer_v<Member>) {
            return FilledRecord<std::remove_pointer_t<Member>>(levels - 1);
        } else {
            return Member{};
        }
    }
};

template <class Record, std::size_t... i> constexpr bool Takes(std::index_sequence<i...>) {
    return requires {
        Record{(static_cast<void>(i), Anything{})...};
    };
}

/// How many initialisers the record takes, the elements of its arrays counted singly.
template <class Record, std::size_t low = 1, std::size_t high = sizeof(Record) + 1>
constexpr std::size_t MemberCount() {
    constexpr std::size_t middle = (low + high) / 2;
    if constexpr (low + 1 == high) {
        return low;
    } else if constexpr (Takes<Record>(std::make_index_sequence<middle>())) {
        return MemberCount<Record, middle, high>();
    } else {
        return MemberCount<Record, low, middle>();
    }
}

template <class Record> Record* FilledRecord(int levels) {
    if (levels == 0) return nullptr;
    Record* record = NewZeroed<Record>();
    [&]<std::size_t... i>(std::index_sequence<i...>) {
        *record = Record{(static_cast<void>(i), Anything{levels})...};
    }
    (std::make_index_sequence<MemberCount<Record>()>());
    return record;
}
