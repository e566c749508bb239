#pragma once

// Boost.Regex with statics that live until the process ends. Its own are destroyed by exit, while threads and
// destructors of the host may still call the engine. For that matching is compiled here and not taken out of
// Boost's library, so include this header and never Boost's.

#define BOOST_REGEX_NO_EXTERNAL_TEMPLATES
#include <boost/regex.hpp>
#include <boost/regex/icu.hpp>

namespace boost {

/// What Boost knows about a locale.
template <>
shared_ptr<const BOOST_REGEX_DETAIL_NS::cpp_regex_traits_implementation<char>>
object_cache<BOOST_REGEX_DETAIL_NS::cpp_regex_traits_base<char>,
             BOOST_REGEX_DETAIL_NS::cpp_regex_traits_implementation<char>>::
    get(const BOOST_REGEX_DETAIL_NS::cpp_regex_traits_base<char>& locale, size_type limit);

}  // namespace boost
