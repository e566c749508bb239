#include "runtime/regex.h"

#include <new>

#include <boost/version.hpp>

#if BOOST_VERSION < 107600

// In place of those in Boost's library, which have a cache.

void* boost::BOOST_REGEX_DETAIL_NS::get_mem_block() {
    return ::operator new(BOOST_REGEX_BLOCKSIZE);
}

void boost::BOOST_REGEX_DETAIL_NS::put_mem_block(void* block) {
    ::operator delete(block);
}

#endif
