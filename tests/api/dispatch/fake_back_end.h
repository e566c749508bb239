#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "api/dispatch/delegator.h"
#include "runtime/text_codec.h"

namespace Dunex::Engine {

/// Answers questions about a text as a test wants, and remembers the texts. Knows one message.
class FakeBackEnd : public Delegate {
public:
    int status = 0;
    std::vector<int> errors;  // their codes
    bool identifies = true, identifiesRepaired = true;
    bool makesTree = true;
    int classType = 1;
    unsigned revision = 0;
    std::vector<std::string> sets{"EXER", "CTC"};  // of its message, all linear
    std::string fields;                            // of each set: their kinds

    std::vector<std::string> texts;
    std::vector<bool> keptUnrecognised;
    int definitionQueries = 0;

    Answer<std::unique_ptr<MessageIdList>> IdentifyMsg(std::string_view) override {
        return {identifies ? 0 : Status::kNotIdentified};
    }
    MessageAnswer IdentifyAndValidateMsg(std::string_view text, int, bool) override {
        MessageAnswer answer = Judge(text);
        const bool isRepaired = text.find('\x7F') != text.npos;
        if (isRepaired ? identifiesRepaired : identifies)
            answer.id.reset(new MsgId{"2005010101", "ADatP-3", "ABC"});
        return answer;
    }
    MessageAnswer ParseMsg(const MsgId*, std::string_view text, int, int, int, bool) override {
        MessageAnswer answer = Judge(text);
        if (makesTree) answer.tree.reset(CreateSegmentNode(1));
        return answer;
    }
    Answer<Errors> ValidateBuffer(const MsgId*, std::string_view text, int, int, int, bool keepUnrecognised,
                                  bool) override {
        keptUnrecognised.push_back(keepUnrecognised);
        return {status, Judge(text).errors};
    }

    Answer<Owned<CLASS_DEFINITION_T>> GetClsDef(const std::string&, const std::string&) override {
        Owned<CLASS_DEFINITION_T> definition(NewZeroed<CLASS_DEFINITION_T>());
        definition->field_marker = '/';
        CopyText(definition->end_of_set_marker, "//");
        definition->class_type = classType;
        return {0, std::move(definition)};
    }
    Answer<DeepDefinition> GetDeepMsgDef(const MsgId&) override {
        ++definitionQueries;
        ListBuilder<SET_DEFINITION_LIST_T> list;
        for (const std::string& id : sets) {
            SET_DEFINITION_T* const set = list.Append().definition = NewZeroed<SET_DEFINITION_T>();
            CopyText(set->set_id, id);
            set->type = 'L';
            ListBuilder<FIELD_T> all;
            for (std::size_t i = 0; i < fields.size(); ++i) {
                FIELD_T& field = all.Append();
                field.position = static_cast<int>(i) + 1;
                field.kind = fields[i];
            }
            set->fields = all.Take();
        }
        return {0,
                {Owned<MESSAGE_DEFINITION_T>(NewZeroed<MESSAGE_DEFINITION_T>()),
                 Owned<SET_DEFINITION_LIST_T>(list.Take())}};
    }
    unsigned DefinitionsRevision() override { return revision; }

private:
    MessageAnswer Judge(std::string_view text) {
        texts.emplace_back(text);
        ListBuilder<MSG_ERRORCODE_LIST_T> found;
        for (const int code : errors) found.Append().code = code;
        return {status, {}, Errors(found.Take())};
    }
};

/// A dispatcher with two of them.
struct FakeEngine {
    std::shared_ptr<FakeBackEnd> legacy = std::make_shared<FakeBackEnd>();
    std::shared_ptr<FakeBackEnd> standards = std::make_shared<FakeBackEnd>();
    Delegator delegator{{legacy, standards}};
};

}  // namespace Dunex::Engine
