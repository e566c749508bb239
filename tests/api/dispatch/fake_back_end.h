#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "api/back_end/empty_delegate.h"
#include "api/dispatch/delegator.h"
#include "runtime/c_memory.h"
#include "runtime/text_codec.h"

namespace Dunex::Engine {

/// Answers questions about a text as a test wants, and remembers the texts. Knows one message.
class FakeBackEnd : public EmptyDelegate {
public:
    int status = 0;
    std::vector<int> errors;  // their codes
    bool identifies = true;
    bool makesTree = true;
    int classType = 1;
    unsigned revision = 0;
    std::vector<const char*> sets{"EXER", "CTC"};  // of its message, all linear

    std::vector<std::string> texts;
    std::vector<bool> keptUnrecognised;
    int definitionQueries = 0;

    int IdentifyAndValidateMsg(RAW_T text, int, MsgId*& message, MSG_ERRORCODE_LIST_T*& found, TreeHandle&,
                               bool) override {
        if (identifies) message = new MsgId{"2005010101", "ADatP-3", "ABC"};
        return Answer(text, found);
    }
    int ParseMsg(const MsgId*, int, int, int, RAW_T text, char&, TreeHandle& tree, SET_LINE_LIST_T*&,
                 MSG_ERRORCODE_LIST_T*& found, bool, const MsgId*) override {
        if (makesTree) tree = TreeHandle(CreateSegmentNode(1));
        return Answer(text, found);
    }
    int ValidateBuffer(const MsgId*, int, int, int, RAW_T text, MSG_ERRORCODE_LIST_T*& found,
                       bool keepUnrecognised, bool, RAW_T&) override {
        keptUnrecognised.push_back(keepUnrecognised);
        return Answer(text, found);
    }

    int GetClsDef(const std::string&, const std::string&, CLASS_DEFINITION_T*& definition) override {
        definition = NewZeroed<CLASS_DEFINITION_T>();
        definition->field_marker = '/';
        CopyText(definition->end_of_set_marker, "//");
        definition->class_type = classType;
        return 0;
    }
    int GetDeepMsgDef(const MsgId&, MESSAGE_DEFINITION_T*& definition,
                      SET_DEFINITION_LIST_T*& list) override {
        ++definitionQueries;
        definition = NewZeroed<MESSAGE_DEFINITION_T>();
        for (const char* id : sets) {
            SET_DEFINITION_LIST_T* const set = NewZeroed<SET_DEFINITION_LIST_T>();
            set->definition = NewZeroed<SET_DEFINITION_T>();
            CopyText(set->definition->set_id, id);
            set->definition->type = 'L';
            set->next = std::exchange(list, set);
        }
        return 0;
    }
    unsigned DefinitionsRevision() override { return revision; }

private:
    int Answer(RAW_T text, MSG_ERRORCODE_LIST_T*& found) {
        texts.emplace_back(text.buffer, text.length);
        for (const int code : errors) {
            MSG_ERRORCODE_LIST_T* const error = NewZeroed<MSG_ERRORCODE_LIST_T>();
            error->code = code;
            error->next = std::exchange(found, error);
        }
        return status;
    }
};

/// A dispatcher with two of them.
struct FakeEngine {
    std::shared_ptr<FakeBackEnd> legacy = std::make_shared<FakeBackEnd>();
    std::shared_ptr<FakeBackEnd> standards = std::make_shared<FakeBackEnd>();
    Delegator delegator{{legacy, standards}};
};

/// A text as a host passes it: without NUL behind it.
class HostText {
public:
    explicit HostText(const std::string& text) : bytes_(text.begin(), text.end()) {}
    operator RAW_T() { return {static_cast<std::uint32_t>(bytes_.size()), bytes_.data()}; }

private:
    std::vector<char> bytes_;
};

}  // namespace Dunex::Engine
