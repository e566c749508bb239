#pragma once

#include <cstddef>
#include <memory>
#include <typeindex>

namespace Store {

/// What DerivedFrom has kept for the object under this type; null when there is none.
const void* FindDerived(const void* object, std::type_index type);
const void* KeepDerived(const void* object, std::type_index type, std::shared_ptr<const void> derived);

/// What this process has worked out from a stored object: an Index(object), made at first use. It goes with
/// the object's store, and when the writing of that store ends. An Index that needs more than the object gets
/// it passed along: DerivedFrom<Index>(message, catalogue) makes an Index(catalogue, message).
template <class Index, class Object, class... Context>
const Index& DerivedFrom(const Object& object, const Context&... context) {
    const std::type_index type(typeid(Index));
    const void* derived = FindDerived(&object, type);
    if (!derived) derived = KeepDerived(&object, type, std::make_shared<const Index>(context..., object));
    return *static_cast<const Index*>(derived);
}

/// Ends what was derived from objects in this memory, the latest first. Whoever gives back the memory of a
/// heap calls it before: the next heap may lie at the same address.
void ForgetDerived(const void* memory, std::size_t size);

}  // namespace Store
