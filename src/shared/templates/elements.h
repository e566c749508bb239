#pragma once

#include <string_view>
#include <tuple>

#include <dunex/plain_types.h>

/// What stands in a template file about sets and fields. Writer and reader walk the same rows.
namespace Shared {

enum class When { Always, HasValue };

/// An element and the member that it holds. Members are numbers, texts, and lists, whose elements hold one
/// element for each entry.
template <class Record, class T> struct Element {
    std::string_view name;
    T Record::*member;
    When written = When::Always;
    std::string_view entry = "element";  ///< of a list: what its entries are called
    std::string_view text = "name";      ///< of numbered texts: the element inside an entry
    bool hasReferences = false;          ///< of a text: hosts write "&#10;" for a line feed there
};

/// In the order in which they are written.
template <class Record> inline constexpr auto elements = std::tuple<>{};

template <>
inline constexpr auto elements<NUMBER_RANGE_T> =
    std::tuple{Element{"start", &NUMBER_RANGE_T::start}, Element{"end", &NUMBER_RANGE_T::end}};

template <>
inline constexpr auto elements<MTF_TEMPLATE_ALT_SETTINGS_T> = std::tuple{
    Element{"fld_pos", &MTF_TEMPLATE_ALT_SETTINGS_T::fld_pos},
    Element{"flags", &MTF_TEMPLATE_ALT_SETTINGS_T::flags, When::HasValue},
    Element{"hidden", &MTF_TEMPLATE_ALT_SETTINGS_T::hidden, When::Always, "field"},
    Element{"customAltNames", &MTF_TEMPLATE_ALT_SETTINGS_T::custom_alt_names, When::Always, "customName"},
    Element{.name = "customName", .member = &MTF_TEMPLATE_ALT_SETTINGS_T::custom_name, .hasReferences = true},
    Element{.name = "customHelpText",
            .member = &MTF_TEMPLATE_ALT_SETTINGS_T::custom_help_text,
            .hasReferences = true},
    Element{"default", &MTF_TEMPLATE_ALT_SETTINGS_T::default_alternative}};

template <>
inline constexpr auto elements<MTF_TEMPLATE_FLD_SETTINGS_T> =
    std::tuple{Element{"fld_no", &MTF_TEMPLATE_FLD_SETTINGS_T::fld_no},
               Element{"comp_no", &MTF_TEMPLATE_FLD_SETTINGS_T::comp_no},
               Element{"flags", &MTF_TEMPLATE_FLD_SETTINGS_T::flags, When::HasValue},
               Element{"favorite", &MTF_TEMPLATE_FLD_SETTINGS_T::favorite, When::Always, "field"},
               Element{"hidden", &MTF_TEMPLATE_FLD_SETTINGS_T::hidden, When::Always, "field"},
               Element{"descriptions", &MTF_TEMPLATE_FLD_SETTINGS_T::descriptions, When::Always,
                       "description", "description"},
               Element{"default", &MTF_TEMPLATE_FLD_SETTINGS_T::default_value},
               Element{"name", &MTF_TEMPLATE_FLD_SETTINGS_T::name}};

template <>
inline constexpr auto elements<MTF_TEMPLATE_SETTINGS_T> =
    std::tuple{Element{"set_prod_no", &MTF_TEMPLATE_SETTINGS_T::set_prod_no},
               Element{"flags", &MTF_TEMPLATE_SETTINGS_T::flags, When::HasValue},
               Element{"name", &MTF_TEMPLATE_SETTINGS_T::name, When::HasValue},
               Element{"customName", &MTF_TEMPLATE_SETTINGS_T::custom_name, When::HasValue},
               Element{"alt_settings", &MTF_TEMPLATE_SETTINGS_T::alternatives, When::HasValue},
               Element{"fld_settings", &MTF_TEMPLATE_SETTINGS_T::fields, When::HasValue}};

}  // namespace Shared
