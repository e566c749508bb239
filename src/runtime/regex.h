#pragma once

// Boost.Regex without statics that exit destroys, since threads and destructors of the host may still call
// the engine then. Boost keeps there what it knows of C++ locales, and the memory of its searches. So
// patterns have traits of their own, and each search takes its memory anew. Include this header and never
// Boost's.

#define BOOST_REGEX_MAX_CACHE_BLOCKS 0
#define BOOST_REGEX_NO_EXTERNAL_TEMPLATES  // up to 1.75 Boost's library has searches of its own
#include <boost/regex.hpp>
#include <boost/regex/icu.hpp>

#include "runtime/ascii.h"

/// Characters of patterns are those of Ascii, too, whatever the locale of the host.
struct RegexTraits : boost::c_regex_traits<char> {
    static char translate_nocase(char c) { return Ascii::ToLower(c); }
    static string_type transform_primary(const char* begin, const char* end) {
        return Ascii::ToLower({begin, end});
    }
    static char_class_type lookup_classname(const char* begin, const char* end) {
        const std::string name = Ascii::ToLower({begin, end});
        return c_regex_traits::lookup_classname(name.data(), name.data() + name.size());
    }
    static bool isctype(char c, char_class_type classes) {
        return static_cast<unsigned char>(c) < 128 && c_regex_traits::isctype(c, classes);
    }
};

using Regex = boost::basic_regex<char, RegexTraits>;
/// All that matches in a text, one after the other.
using RegexMatches = boost::regex_iterator<std::string::const_iterator, char, RegexTraits>;
