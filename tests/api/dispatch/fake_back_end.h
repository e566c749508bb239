#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "api/dispatch/dispatcher.h"
#include "runtime/text_codec.h"

namespace Dunex::Engine {

/// Answers questions about a text as a test wants, and remembers the texts.
class FakeBackEnd : public BackEnd {
public:
    int status = 0;
    std::vector<int> errors;  // their codes
    bool identifies = true;

    std::vector<std::string> texts;

    Answer<std::unique_ptr<MessageIdList>> IdentifyMsg(std::string_view) override {
        return {identifies ? 0 : Status::kNotIdentified};
    }
    MessageAnswer IdentifyAndValidateMsg(std::string_view text, int, bool) override {
        texts.emplace_back(text);
        ListBuilder<MSG_ERRORCODE_LIST_T> found;
        for (const int code : errors) found.Append().code = code;
        MessageAnswer answer{status, {}, Errors(found.Take())};
        if (identifies) answer.id.reset(new MsgId{"2005010101", "ADatP-3", "ABC"});
        return answer;
    }
};

/// A dispatcher with two of them.
struct FakeEngine {
    std::shared_ptr<FakeBackEnd> legacy = std::make_shared<FakeBackEnd>();
    std::shared_ptr<FakeBackEnd> standards = std::make_shared<FakeBackEnd>();
    Dispatcher dispatcher{{legacy, standards}};
};

}  // namespace Dunex::Engine
