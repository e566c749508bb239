#pragma once

#include <cstdlib>
#include <memory>
#include <tuple>
#include <type_traits>
#include <utility>

#include <dunex/plain_types.h>

#include "api/tree/tree_copy.h"
#include "runtime/c_memory.h"

// What each record owns, and the release and copy that follow from it. New records:
//
//     ListBuilder<TEXT_LIST_T> texts;
//     texts.Append().text = NewText("A");
//     return texts.Take();

/// The members of a record through which it owns texts, records, lists and trees; `next` is not among them.
/// Records that own nothing need no row.
template <class T> inline constexpr auto owned = std::tuple<>{};

template <> inline constexpr auto owned<TEXT_LIST_T> = std::tuple{&TEXT_LIST_T::text};

template <>
inline constexpr auto owned<MESSAGE_AUTOMAT_T> =
    std::tuple{&MESSAGE_AUTOMAT_T::set_name, &MESSAGE_AUTOMAT_T::label, &MESSAGE_AUTOMAT_T::reserved,
               &MESSAGE_AUTOMAT_T::use_description};
template <>
inline constexpr auto owned<MESSAGE_FREETEXT_T> =
    std::tuple{&MESSAGE_FREETEXT_T::set_id, &MESSAGE_FREETEXT_T::set_name};
template <> inline constexpr auto owned<MESSAGE_DEFAULTS_T> = std::tuple{&MESSAGE_DEFAULTS_T::value};
template <> inline constexpr auto owned<MESSAGE_FUNCTION_LIST_T> = std::tuple{&MESSAGE_FUNCTION_LIST_T::name};
template <>
inline constexpr auto owned<MESSAGE_DEFINITION_T> =
    std::tuple{&MESSAGE_DEFINITION_T::sets, &MESSAGE_DEFINITION_T::special_sets,
               &MESSAGE_DEFINITION_T::defaults, &MESSAGE_DEFINITION_T::functions};

template <>
inline constexpr auto owned<FIELD_T> = std::tuple{
    &FIELD_T::name,      &FIELD_T::reserved1, &FIELD_T::functions,         &FIELD_T::no_data_marker,
    &FIELD_T::label,     &FIELD_T::mfs_label, &FIELD_T::help_extract,      &FIELD_T::reserved2,
    &FIELD_T::reserved3, &FIELD_T::reserved4, &FIELD_T::number_definition, &FIELD_T::use_explanation};
template <> inline constexpr auto owned<FIELD_DEFAULT_T> = std::tuple{&FIELD_DEFAULT_T::value};
template <>
inline constexpr auto owned<FIELD_POS_NAME_T> =
    std::tuple{&FIELD_POS_NAME_T::name, &FIELD_POS_NAME_T::label, &FIELD_POS_NAME_T::mfs_label,
               &FIELD_POS_NAME_T::description};
template <>
inline constexpr auto owned<SET_DEFINITION_T> =
    std::tuple{&SET_DEFINITION_T::fields, &SET_DEFINITION_T::defaults, &SET_DEFINITION_T::column_headings,
               &SET_DEFINITION_T::position_names};
template <>
inline constexpr auto owned<SET_DEFINITION_LIST_T> = std::tuple{&SET_DEFINITION_LIST_T::definition};
template <>
inline constexpr auto owned<CMP_FLD_LIST_T> =
    std::tuple{&CMP_FLD_LIST_T::name, &CMP_FLD_LIST_T::label, &CMP_FLD_LIST_T::help_extract,
               &CMP_FLD_LIST_T::reserved1, &CMP_FLD_LIST_T::reserved2};

template <>
inline constexpr auto owned<MSG_ERRORCODE_LIST_T> =
    std::tuple{&MSG_ERRORCODE_LIST_T::condition, &MSG_ERRORCODE_LIST_T::detail,
               &MSG_ERRORCODE_LIST_T::lower_bound, &MSG_ERRORCODE_LIST_T::upper_bound,
               &MSG_ERRORCODE_LIST_T::invalid_characters};
template <> inline constexpr auto owned<GHOST_ITEM_T> = std::tuple{&GHOST_ITEM_T::children};
template <>
inline constexpr auto owned<MTFSS_SPLITFIELD_A_T> = std::tuple{
    &MTFSS_SPLITFIELD_A_T::parts, &MTFSS_SPLITFIELD_A_T::messages, &MTFSS_SPLITFIELD_A_T::problems};

template <> inline constexpr auto owned<MTF_MESSAGE_LIST_T> = std::tuple{&MTF_MESSAGE_LIST_T::name};
template <>
inline constexpr auto owned<MTF_MFM_ZORO_LIST_T> =
    std::tuple{&MTF_MFM_ZORO_LIST_T::messages, &MTF_MFM_ZORO_LIST_T::name, &MTF_MFM_ZORO_LIST_T::version,
               &MTF_MFM_ZORO_LIST_T::description};

template <> inline constexpr auto owned<NUMBERED_TEXT_T> = std::tuple{&NUMBERED_TEXT_T::text};
template <>
inline constexpr auto owned<MTF_TEMPLATE_ALT_SETTINGS_T> =
    std::tuple{&MTF_TEMPLATE_ALT_SETTINGS_T::hidden, &MTF_TEMPLATE_ALT_SETTINGS_T::custom_alt_names,
               &MTF_TEMPLATE_ALT_SETTINGS_T::custom_name, &MTF_TEMPLATE_ALT_SETTINGS_T::custom_help_text};
template <>
inline constexpr auto owned<MTF_TEMPLATE_FLD_SETTINGS_T> =
    std::tuple{&MTF_TEMPLATE_FLD_SETTINGS_T::favorite, &MTF_TEMPLATE_FLD_SETTINGS_T::hidden,
               &MTF_TEMPLATE_FLD_SETTINGS_T::descriptions, &MTF_TEMPLATE_FLD_SETTINGS_T::default_value,
               &MTF_TEMPLATE_FLD_SETTINGS_T::name};
template <>
inline constexpr auto owned<MTF_TEMPLATE_SETTINGS_T> =
    std::tuple{&MTF_TEMPLATE_SETTINGS_T::name, &MTF_TEMPLATE_SETTINGS_T::custom_name,
               &MTF_TEMPLATE_SETTINGS_T::alternatives, &MTF_TEMPLATE_SETTINGS_T::fields};
template <>
inline constexpr auto owned<MTF_TEMPLATE_T> =
    std::tuple{&MTF_TEMPLATE_T::tree, &MTF_TEMPLATE_T::settings, &MTF_TEMPLATE_T::custom_file};
template <>
inline constexpr auto owned<MTF_TEMPLATE_FILE> =
    std::tuple{&MTF_TEMPLATE_FILE::name, &MTF_TEMPLATE_FILE::description, &MTF_TEMPLATE_FILE::content};
template <>
inline constexpr auto owned<MTF_TEMPLATE_LIST_T> = std::tuple{
    &MTF_TEMPLATE_LIST_T::name, &MTF_TEMPLATE_LIST_T::description, &MTF_TEMPLATE_LIST_T::catalogue_name};
template <> inline constexpr auto owned<MTF_TEMPLATE_BOOKS_T> = std::tuple{&MTF_TEMPLATE_BOOKS_T::owner};

template <>
inline constexpr auto owned<COMPONENT_ENCODING_T> = std::tuple{&COMPONENT_ENCODING_T::regular_expression};
template <>
inline constexpr auto owned<FIELD_ENCODING_T> =
    std::tuple{&FIELD_ENCODING_T::regular_expression, &FIELD_ENCODING_T::components};

template <class T>
concept ListNode = requires(T node) {
    node.next;
};

// ---- Release

template <class T> void ReleaseAll(T* first);

/// Frees what a record owns, not the record.
template <class T> void ReleaseContent(const T& record) {
    std::apply([&](auto... member) { (ReleaseAll(record.*member), ...); }, owned<T>);
}

/// Frees a text, a tree, a record or a whole list. Lists may be of any length.
template <class T> void ReleaseAll(T* first) {
    if constexpr (std::is_same_v<T, char>) {
        std::free(first);
    } else if constexpr (std::is_same_v<T, parse_node_t>) {
        F_parse_node_t(first);
    } else {
        while (first) {
            T* next = nullptr;
            if constexpr (ListNode<T>) next = first->next;
            ReleaseContent(*first);
            std::free(first);
            first = next;
        }
    }
}

struct Release {
    template <class T> void operator()(T* first) const { ReleaseAll(first); }
};

/// Owns a record or a list while it is built.
template <class T> using Owned = std::unique_ptr<T, Release>;

// ---- Building and copying

/// Appends nodes to a list, which it owns until Take.
template <ListNode Node> class ListBuilder {
public:
    ListBuilder() = default;
    ListBuilder(const ListBuilder&) = delete;
    ListBuilder& operator=(const ListBuilder&) = delete;
    ~ListBuilder() { ReleaseAll(first_); }

    /// A new node with all members zero. What is stored in it belongs to the list.
    Node& Append() {
        Node* node = *end_ = NewZeroed<Node>();
        end_ = &node->next;
        return *node;
    }

    Node* Take() {
        end_ = &first_;
        return std::exchange(first_, nullptr);
    }

private:
    Node* first_ = nullptr;
    Node** end_ = &first_;
};

template <class T> T* CopyAll(const T* source);

/// Fills a new record. It holds no pointer of the source at any time, so its owner can release it whenever an
/// allocation fails.
template <class T> void CopyContent(const T& source, T& copy) {
    copy = source;
    if constexpr (ListNode<T>) copy.next = nullptr;
    std::apply([&](auto... member) { ((copy.*member = nullptr), ...); }, owned<T>);
    std::apply([&](auto... member) { ((copy.*member = CopyAll(source.*member)), ...); }, owned<T>);
}

/// Copies a text, a tree, a record or a whole list with all that it owns. Null for null.
template <class T> T* CopyAll(const T* source) {
    if constexpr (std::is_same_v<T, char>) {
        return source ? NewText(source) : nullptr;
    } else if constexpr (std::is_same_v<T, parse_node_t>) {
        return CopyTree(source);
    } else if constexpr (ListNode<T>) {
        ListBuilder<T> copy;
        for (; source; source = source->next) CopyContent(*source, copy.Append());
        return copy.Take();
    } else {
        if (!source) return nullptr;
        Owned<T> copy(NewZeroed<T>());
        CopyContent(*source, *copy);
        return copy.release();
    }
}
