#include "runtime/regex.h"

#include <map>
#include <mutex>

#include <boost/regex/v4/mem_block_cache.hpp>

namespace boost {

namespace BOOST_REGEX_DETAIL_NS {

// The blocks in which a search keeps its states.

static mem_block_cache& Blocks() {
    static mem_block_cache& blocks = *new mem_block_cache();
    return blocks;
}

void* BOOST_REGEX_CALL get_mem_block() {
    return Blocks().get();
}

void BOOST_REGEX_CALL put_mem_block(void* block) {
    Blocks().put(block);
}

}  // namespace BOOST_REGEX_DETAIL_NS

using Locale = BOOST_REGEX_DETAIL_NS::cpp_regex_traits_base<char>;
using Traits = BOOST_REGEX_DETAIL_NS::cpp_regex_traits_implementation<char>;

template <>
shared_ptr<const Traits> object_cache<Locale, Traits>::get(const Locale& locale, size_type limit) {
    static std::mutex& mutex = *new std::mutex;
    static auto& known = *new std::map<Locale, shared_ptr<const Traits>>;
    const std::lock_guard lock(mutex);
    const auto found = known.find(locale);
    if (found != known.end()) return found->second;
    if (known.size() >= limit) known.clear();
    return known[locale] = shared_ptr<const Traits>(new Traits(locale));
}

}  // namespace boost
