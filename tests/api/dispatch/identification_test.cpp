#include <string>
#include <vector>

#include <dunex/internal_exception.h>
#include <gtest/gtest.h>

#include "api/dispatch/fake_back_end.h"
#include "api/plain/entry_list.h"

namespace Dunex::Engine {

BackEnds CreateBackEnds() {
    return {std::make_shared<FakeBackEnd>(), std::make_shared<FakeBackEnd>()};
}

namespace {

std::string Xml(const std::string& content) {
    return "<?xml version=\"1.0\"?>" + content;
}

TEST(Identification, FindsTheStandardThatATextNames) {
    const struct {
        std::string text, message, standard, version;
    } cases[] = {
        {"EXER/A//\nCTC/B//\nMSGID/ACK/APP-11(C)/B.1.01.12/X//", "ACK", "APP-11(C)", "B.1.01.12"},
        {"MSGID/ACK/ APP-11(C) /B.1.01.12/", "ACK", "APP-11(C)", "B.1.01.12"},
        {"MSGID/AC\r\nK/APP-11\n(C)/B.1.01.12/", "ACK", "APP-11(C)", "B.1.01.12"},
        {"EXER\n \u00A0MSGID /AIR \n  TASK/APP-11(C)/1/", "AIR TASK", "APP-11(C)", "1"},
        {"MSGID/A/MIL-STD-6040(SERIES)/1/", "A", "MIL-STD-6040(SERIES)", "1"},
        {"MSGID/A/APP-11(CC)/1/", "", "", ""},
        {"MSGID/ORDER/ADATP-3/REV1/", "", "", ""},
        {"X MSGID/ACK/APP-11(C)/1/", "", "", ""},
        {"MSGID/ORDER//\nMSGID/ACK/APP-11(C)/1/", "", "", ""},
        {"MSGID/ORDER/ANN//\nMSGID/ACK/APP-11(C)/1/", "", "", ""},
        {"MSGID/ACK/APP-11(C)//\nEXER/A//", "", "", ""},
        {"MSGID//\nMSGID/ACK/APP-11(C)/1/", "ACK", "APP-11(C)", "1"},
        {"", "", "", ""},
        {Xml("<ack xmlns='urn:xml:mil:app-11:B.1.01.12:air_task'/>"), "air task", "app-11", "B.1.01.12"},
        {Xml("<!DOCTYPE ack><?style?><!-- --><m:ack xmlns:m='urn:xml:mil:app-11:B.1.01.12:ack'>"), "ack",
         "app-11", "B.1.01.12"},
        {Xml("<order xmlns='urn:mtf:xqv:anything'/>"), "", "", ""},
        {Xml("<?zolt zoro=2005010101?><order/>"), "", "", ""},
        // XML only at the very start
        {" " + Xml("<order/>"), "", "", ""},
    };
    FakeEngine engine;
    for (const auto& c : cases) {
        SchemaReference standard;
        standard.targetNamespace = "old";
        EXPECT_EQ(engine.dispatcher.IdentifyText(c.text, standard), !c.message.empty()) << c.text;
        EXPECT_EQ(standard.targetNamespace, c.message) << c.text;
        EXPECT_EQ(standard.baseNamespace, c.standard) << c.text;
        EXPECT_EQ(standard.organization, c.version) << c.text;
    }

    SchemaReference standard;
    EXPECT_THROW(engine.dispatcher.IdentifyText(Xml("<order/>"), standard), ZOLT::Exception);
    EXPECT_THROW(engine.dispatcher.IdentifyText(Xml("<order xmlns='a:b'/>"), standard), ZOLT::Exception);
}

/// Answers a list of messages.
class ListBackEnd final : public BackEnd {
public:
    ListBackEnd(int status, std::vector<std::string> names) : status_(status), names_(std::move(names)) {}

    Answer<std::unique_ptr<MessageIdList>> IdentifyMsg(std::string_view) override {
        std::vector<MsgId> candidates;
        for (const std::string& name : names_) candidates.push_back({"", "", name});
        return {status_, MakeIdList(std::move(candidates))};
    }

private:
    const int status_;
    const std::vector<std::string> names_;
};

TEST(Identification, JoinsTheCandidatesOfBothBackEnds) {
    const struct {
        std::string text;
        std::shared_ptr<BackEnd> legacy, standards;
        int status;
        std::string names;
    } cases[] = {
        {"EXER/A//", std::make_shared<ListBackEnd>(20006, std::vector<std::string>{"A", "B"}),
         std::make_shared<ListBackEnd>(0, std::vector<std::string>{"C"}), 20006, "ABC"},
        {"EXER/A//", std::make_shared<ListBackEnd>(20005, std::vector<std::string>{"A", "B"}),
         std::make_shared<ListBackEnd>(-1, std::vector<std::string>{"C"}), 0, "C"},
        {"EXER/A//", std::make_shared<ListBackEnd>(-1, std::vector<std::string>{}),
         std::make_shared<ListBackEnd>(20005, std::vector<std::string>{}), 20005, ""},
        {"MSGID/ACK/APP-11(C)/1/", std::make_shared<ListBackEnd>(0, std::vector<std::string>{"A"}),
         std::make_shared<ListBackEnd>(0, std::vector<std::string>{"C"}), 0, "C"},
    };
    for (const auto& c : cases) {
        SchemaReference standard;
        Dispatcher dispatcher({c.legacy, c.standards});
        const auto [status, candidates] = dispatcher.IdentifyMsg(c.text, standard);
        EXPECT_EQ(status, c.status);
        std::string names;
        for (const MessageIdList* entry = candidates.get(); entry; entry = entry->next.get())
            names += entry->id.mtfId;
        EXPECT_EQ(names, c.names);
    }
}

TEST(Identification, KeepsTheBestAnswer) {
    struct Answer {
        int status;
        std::size_t errors;
        bool identifies = true;
    };
    const struct {
        Answer legacy, standards;
        char best;  // of the back-end that gave it, or 0
    } cases[] = {
        {{0, 0}, {0, 0}, 'A'},
        {{0, 3}, {0, 1}, 'B'},
        {{0, 2}, {0, 2}, 'B'},
        {{0, 1}, {0, 3}, 'A'},
        {{0, 1}, {20004, 0}, 'A'},
        {{20003, 1}, {20004, 0}, 'A'},
        {{20003, 1}, {20003, 1}, 'B'},
        {{20003, 1}, {0, 5}, 'B'},
        {{20002, 1}, {20004, 4}, 'B'},
        {{20004, 4}, {20002, 1}, 'A'},
        {{-1, 0}, {20002, 1}, 'B'},
        {{-1, 0}, {-2, 0}, 'A'},
        {{0, 0, false}, {20002, 1}, 'B'},
        {{0, 0, false}, {20001, 2}, 'B'},
        {{0, 0, false}, {-1, 0}, 0},
        {{0, 0, false}, {0, 0, false}, 0},
    };
    for (const auto& c : cases) {
        FakeEngine engine;
        const auto prepare = [](FakeBackEnd& backEnd, const Answer& answer) {
            backEnd.status = answer.status;
            backEnd.errors.assign(answer.errors, 1);
            backEnd.identifies = answer.identifies;
        };
        prepare(*engine.legacy, c.legacy);
        prepare(*engine.standards, c.standards);

        SchemaReference standard;
        const MessageAnswer answer = engine.dispatcher.IdentifyAndValidateMsg("EXER/A//", 0, standard, false);
        const std::string name = testing::PrintToString(
            std::tuple(c.legacy.status, c.legacy.errors, c.standards.status, c.standards.errors));
        EXPECT_EQ(answer.status, c.best == 0     ? 20001
                                 : c.best == 'A' ? c.legacy.status
                                                 : c.standards.status)
            << name;
        EXPECT_EQ(static_cast<bool>(answer.id), c.best != 0) << name;
        EXPECT_EQ(engine.standards->texts.empty(),
                  c.legacy.status == 0 && c.legacy.errors == 0 && c.best == 'A')
            << name;
    }
}

TEST(Identification, FindsWhoKnowsATextWithoutAMessage) {
    FakeEngine engine;
    const auto backEndOf = [&](const char* text) { return &engine.dispatcher.BackEndOf(nullptr, text); };
    EXPECT_EQ(backEndOf("MSGID/ABC//"), engine.legacy.get());
    EXPECT_EQ(backEndOf("MSGID/ACK/APP-11(C)/1/"), engine.standards.get());
    engine.legacy->identifies = false;
    EXPECT_EQ(backEndOf("MSGID/ABC//"), engine.standards.get());
}

}  // namespace
}  // namespace Dunex::Engine
