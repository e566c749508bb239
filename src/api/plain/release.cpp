#include <dunex/release.h>

#include <cstddef>

#include "api/plain/ownership.h"

// Hosts keep these records, and code built against older headers reads them by their offsets.
static_assert(sizeof(CLASS_DEFINITION_T) == 1976);
static_assert(offsetof(CLASS_DEFINITION_T, max_line_length) == 56);
static_assert(offsetof(CLASS_DEFINITION_T, characters) == 528);
static_assert(offsetof(CLASS_DEFINITION_T, class_type) == 1972);

namespace {

/// Frees a list and the block that holds the pointer to its first node.
template <class Node> void ReleaseBlock(Node** block) {
    if (block) ReleaseAll(*block);
    std::free(block);
}

/// A node of a list whose nodes own nothing, whatever else they hold.
struct AnyNode {
    AnyNode* next;
};

}  // namespace

#define LIST(TYPE)                                                                                           \
    void F_##TYPE(TYPE* first) {                                                                             \
        ReleaseAll(first);                                                                                   \
    }                                                                                                        \
    void F_##TYPE##_P(TYPE** block) {                                                                        \
        ReleaseBlock(block);                                                                                 \
    }

#define RECORD(TYPE)                                                                                         \
    void F_##TYPE(TYPE record) {                                                                             \
        ReleaseContent(record);                                                                              \
    }                                                                                                        \
    void F_##TYPE##_P(TYPE* record) {                                                                        \
        ReleaseAll(record);                                                                                  \
    }

#define ANY_LIST(TYPE)                                                                                       \
    void F_##TYPE(void* first) {                                                                             \
        ReleaseAll(static_cast<AnyNode*>(first));                                                            \
    }                                                                                                        \
    void F_##TYPE##_P(void* block) {                                                                         \
        ReleaseBlock(static_cast<AnyNode**>(block));                                                         \
    }

#define VALUE_TYPE(TYPE)                                                                                     \
    void F_##TYPE(const void*) {}                                                                            \
    void F_##TYPE##_P(void* block) {                                                                         \
        std::free(block);                                                                                    \
    }

void F_RAW_T(RAW_T text) {
    std::free(text.buffer);
}

void F_TEXT_LIST_T(TEXT_LIST_T* first) {
    ReleaseAll(first);
}

LIST(STRING_LIST_T)
LIST(FUNCTION_LIST_T)
LIST(MESSAGE_FUNCTION_LIST_T)
LIST(MTF_TEMPLATE_BOOKS_T)
LIST(MSG_ID_LIST_T)
LIST(MESSAGE_AUTOMAT_T)
LIST(MESSAGE_FREETEXT_T)
LIST(MESSAGE_DEFAULTS_T)
LIST(FIELD_T)
LIST(FIELD_TYPE)
LIST(FIELD_DEFAULT_T)
LIST(FIELD_DEFAULT_TYPE)
LIST(FIELD_POS_NAME_T)
LIST(SET_DEFINITION_LIST_T)
LIST(CMP_FLD_LIST_T)
LIST(TEMPLATE_LIST_T)
LIST(MSG_ERRORCODE_LIST_T)
LIST(GHOST_ITEM_T)
LIST(SET_LINE_LIST_T)
LIST(MTF_MESSAGE_LIST_T)
LIST(MTF_MFM_ZORO_LIST_T)
LIST(MTF_MFM_MESSAGE_TREE_T)
LIST(MTF_TEMPLATE_SETTINGS_T)
LIST(MTF_TEMPLATE_ALT_SETTINGS_T)
LIST(MTF_TEMPLATE_FLD_SETTINGS_T)
LIST(MTF_TEMPLATE_FILE)
LIST(MTF_TEMPLATE_LIST_T)

RECORD(MESSAGE_DEFINITION_T)
RECORD(SET_DEFINITION_T)
RECORD(SET_DEFINITION_TYPE)
RECORD(MTFSS_SPLITFIELD_A_T)
RECORD(MTF_TEMPLATE_T)
RECORD(FIELD_ENCODING_T)

ANY_LIST(SIMPLE_ENCODING_LIST_T)
ANY_LIST(SET_ERRORCODE_LIST_T)
ANY_LIST(COMPONENT_ERRORCODE_LIST_T)
ANY_LIST(FLD_SETTINGS_T)

void F_CLASS_DEFINITION_T(const CLASS_DEFINITION_T*) {}

void F_CLASS_DEFINITION_T_P(CLASS_DEFINITION_T* record) {
    std::free(record);
}

#include <dunex/value_types.def>
