#include "api/plain/ownership.h"

#include <malloc.h>
#include <typeinfo>

#include <gtest/gtest.h>

#include "api/plain/filled_record.h"

namespace {

template <class Record> void CopyAndReleaseManyTimes() {
    const int rounds = 1000;
    const std::size_t before =
        mallinfo2().uordblks;  // always 0 with the address sanitizer, which looks itself
    for (int i = 0; i < rounds; ++i) {
        Record* record = FilledRecord<Record>(3);
        Record* copy = CopyAll(record);
        ReleaseAll(record);
        ReleaseAll(copy);
    }
    const std::size_t after = mallinfo2().uordblks;
    EXPECT_LT(after, before + 16 * rounds) << typeid(Record).name() << " loses memory in every round";
}

template <class... Records> void CopyAndReleaseEach() {
    (CopyAndReleaseManyTimes<Records>(), ...);
}

TEST(Ownership, EverythingInARecordIsCopiedAndReleased) {
    CopyAndReleaseEach<TEXT_LIST_T, MSG_ID_LIST_T, MESSAGE_DEFINITION_T, MESSAGE_AUTOMAT_T,
                       MESSAGE_FREETEXT_T, MESSAGE_DEFAULTS_T, MESSAGE_FUNCTION_LIST_T, FIELD_T,
                       FIELD_DEFAULT_T, FIELD_POS_NAME_T, SET_DEFINITION_T, SET_DEFINITION_LIST_T,
                       CMP_FLD_LIST_T, TEMPLATE_LIST_T>();
    CopyAndReleaseEach<MSG_ERRORCODE_LIST_T, GHOST_ITEM_T, SET_LINE_LIST_T, MTFSS_SPLITFIELD_A_T>();
    CopyAndReleaseEach<MTF_MESSAGE_LIST_T, MTF_MFM_MESSAGE_TREE_T, MTF_MFM_ZORO_LIST_T>();
    CopyAndReleaseEach<MTF_TEMPLATE_ALT_SETTINGS_T, MTF_TEMPLATE_FLD_SETTINGS_T, MTF_TEMPLATE_SETTINGS_T,
                       MTF_TEMPLATE_T, MTF_TEMPLATE_FILE, MTF_TEMPLATE_LIST_T, MTF_TEMPLATE_BOOKS_T>();
    CopyAndReleaseEach<FIELD_ENCODING_T>();
}

}  // namespace
