#include "store/derived.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

namespace Store {
namespace {

struct Derived {
    std::type_index type;
    std::uint64_t number;  ///< in the order of making
    std::shared_ptr<const void> index;
};

/// Never destroyed: stores that other static objects keep open are closed after it would be.
std::map<const void*, std::vector<Derived>>& DerivedByObject() {
    static auto* const derived = new std::map<const void*, std::vector<Derived>>;
    return *derived;
}

}  // namespace

const void* FindDerived(const void* object, std::type_index type) {
    const auto known = DerivedByObject().find(object);
    if (known == DerivedByObject().end()) return nullptr;
    for (const Derived& derived : known->second) {
        if (derived.type == type) return derived.index.get();
    }
    return nullptr;
}

const void* KeepDerived(const void* object, std::type_index type, std::shared_ptr<const void> index) {
    static std::uint64_t made = 0;
    return DerivedByObject()[object].emplace_back(Derived{type, ++made, std::move(index)}).index.get();
}

void ForgetDerived(const void* memory, std::size_t size) {
    auto& known = DerivedByObject();
    const auto begin = known.lower_bound(memory);
    const auto end = known.lower_bound(static_cast<const char*>(memory) + size);
    std::vector<Derived> forgotten;
    for (auto object = begin; object != end; ++object) {
        std::move(object->second.begin(), object->second.end(), std::back_inserter(forgotten));
    }
    known.erase(begin, end);
    // An index may refer to what was derived before it.
    std::sort(forgotten.begin(), forgotten.end(),
              [](const Derived& left, const Derived& right) { return left.number < right.number; });
    while (!forgotten.empty()) forgotten.pop_back();
}

}  // namespace Store
