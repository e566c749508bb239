#include <dunex/release.h>

#include <cstdlib>

#include <gtest/gtest.h>

#include <dunex/results.h>

#include "api/plain/filled_record.h"
#include "api/plain/ownership.h"

namespace {

/// A block that holds a pointer, as procedural code passes lists around.
template <class T> T** Block(T* first) {
    T** block = NewZeroed<T*>();
    *block = first;
    return block;
}

TEST(Release, TakesTheBlockOfAListAndTheRecordItself) {
    F_FIELD_T(FilledRecord<FIELD_T>(2));
    F_FIELD_TYPE_P(Block(FilledRecord<FIELD_T>(2)));
    F_FIELD_T_P(Block<FIELD_T>(nullptr));

    SET_DEFINITION_T* definition = FilledRecord<SET_DEFINITION_T>(2);
    F_SET_DEFINITION_T(*definition);
    *definition = {};
    F_SET_DEFINITION_T_P(definition);

    F_FLD_SETTINGS_T_P(Block(FilledRecord<SET_LINE_LIST_T>(2)));
    F_MTFID_T_P(NewText("A"));
    F_RAW_T({1, NewText("A")});
}

TEST(Release, OfNothingDoesNothing) {
    F_TEXT_LIST_T(nullptr);
    F_FIELD_T_P(nullptr);
    F_FLD_SETTINGS_T(nullptr);
    F_FLD_SETTINGS_T_P(nullptr);
    F_SET_DEFINITION_T({});
    F_SET_DEFINITION_T_P(nullptr);
    F_CLASS_DEFINITION_T_P(nullptr);
    F_MTFID_T(nullptr);
    F_MTFID_T_P(nullptr);
    F_RAW_T({});
    F_parse_node_t_P(nullptr);
}

TEST(Release, OfAMillionEntriesNeedsNoDeepStack) {
    const int count = 1'000'000;
    ListBuilder<TEXT_LIST_T> texts;
    for (int i = 0; i < count; ++i) texts.Append().text = NewText("A");
    F_TEXT_LIST_T(texts.Take());

    auto templates = std::make_unique<Dunex::Engine::MtfTemplateList>();
    for (int i = 0; i < count; ++i) {
        auto first = std::make_unique<Dunex::Engine::MtfTemplateList>();
        first->next = std::move(templates);
        templates = std::move(first);
    }
}

}  // namespace
