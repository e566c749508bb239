#include <algorithm>
#include <functional>
#include <future>
#include <iterator>
#include <map>
#include <memory>
#include <string>
#include <thread>
#include <type_traits>

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

#include <dunex/engine.h>

#include "api/back_end/back_ends.h"
#include "api/fixed_import.h"
#include "own_settings.h"
#include "runtime/c_memory.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/temporary_directory.h"

// Every exported function against back-ends that answer what the test wants and remember who was asked.

namespace Dunex::Engine {
namespace {

/// What the back-ends answer, and what they were asked.
struct Script {
    int status = 0;
    bool withResult = true;
    std::string asked;      // 'A' the back-end of legacy catalogues, 'B' that of standards, each once
    std::string operation;  // the last one that was asked for
} script;

class FakeBackEnd final : public BackEnd {
public:
    explicit FakeBackEnd(char key) : key_(key) {}

    int GenerateHelp(const std::string&, const MsgId&, const HelpPages&, const std::string&) override {
        return Status();
    }
    Answer<std::string> GetHelpPath(const MsgId*, const SetId*, const FieldId*) override { return Reply(); }
    Answer<Path> GetTemplatePath(const TemplateId&) override { return Reply(); }
    Answer<Owned<CLASS_DEFINITION_T>> GetClsDef(const std::string&, const std::string&) override {
        return Reply();
    }
    Answer<Owned<TEXT_LIST_T>> GetZoroIDList() override { return Reply(); }
    Answer<Owned<CMP_FLD_LIST_T>> GetCmpFldDef(const FieldId&) override { return Reply(); }
    Answer<Owned<SET_DEFINITION_T>> GetSetDef(const SetId&) override { return Reply(); }
    MessageAnswer ParseMsg(const MsgId*, std::string_view, int, int, int, bool) override {
        Answer<Errors> errors = Reply();
        return {errors.status, {}, std::move(errors.result), OwnedTree(CreateSegmentNode(1)), 't'};
    }
    Answer<Owned<GHOST_ITEM_T>> MsgGhost(const MsgId&, const MtfNode*) override { return Reply(); }
    Answer<OptionalText> ReformatMsg(const MsgId*, std::string_view, char) override { return Reply(); }
    Answer<WrittenMessage> FormatMsg(const MsgId*, const MtfNode*, int, bool, char, bool) override {
        return {Status(), {"text", true}};
    }
    Answer<Errors> ValidateMsg(const MsgId*, const MtfNode*, int, int, int, int, bool, bool) override {
        return Reply();
    }
    Answer<Errors> ValidateBuffer(const MsgId*, std::string_view, int, int, int, bool) override {
        return Reply();
    }
    Answer<Errors> ValidateField(const MsgId*, const MtfNode*, bool) override { return Reply(); }
    Answer<Errors> ValidateElmField(const MsgId*, const FieldId*, int, int, const char*, char) override {
        return Reply();
    }
    Answer<Owned<MTFSS_SPLITFIELD_A_T>> SplitField(const FieldId*, const char*) override { return Reply(); }
    Answer<LegalValues> GetLegalFieldValues(const FieldId&) override { return Reply(); }
    Answer<LegalValues> GetRangeSpec(const FieldId&) override { return Reply(); }
    int DeleteZoro(const std::string&) override { return Status(); }
    Answer<DeepDefinition> GetDeepMsgDef(const MsgId&) override { return Reply(); }
    Answer<Owned<MESSAGE_DEFINITION_T>> GetMsgDef(const MsgId&) override { return Reply(); }
    Answer<int> CreateBookEntry(const MsgId&, const char*, const char*) override {
        return {Status(), script.withResult ? 7 : -1};
    }
    int SaveBookEntry(const TemplateId&, const char*, const char*) override { return Status(); }
    Answer<std::unique_ptr<MtfTemplate>> GetMtfTemplate(const TemplateId&) override {
        Answer<std::unique_ptr<MtfTemplate>> answer = Reply();
        if (answer.result) answer.result->SetMessage({"other", "other", "ABC"});
        return answer;
    }
    int SaveMtfTemplate(const TemplateId&, const MtfTemplate*, const char*) override { return Status(); }
    int DeleteMtfTemplate(const TemplateId&) override { return Status(); }
    Answer<std::unique_ptr<MtfTemplateList>> GetMtfTemplateList(char, const MessageIdList*, int) override {
        return {Status()};
    }
    Answer<CatalogueList> GetAllZoroList() override { return {Status()}; }
    int SaveAllZoroList(const CatalogueList&) override { return Status(); }
    Answer<Owned<MTF_MESSAGE_LIST_T>> GetMtfList(const std::string&) override { return Reply(); }
    Answer<std::unique_ptr<MessageIdList>> IdentifyMsg(std::string_view) override { return {Status()}; }
    MessageAnswer IdentifyAndValidateMsg(std::string_view, int, bool) override {
        Answer<Errors> errors = Reply();
        return {errors.status, std::make_unique<MsgId>(MsgId{"2005010101", "", ""}),
                std::move(errors.result)};
    }
    Answer<MessageParts> ExtractBuffer(std::string_view, const MsgId*, bool) override {
        return {Status(), {{}, "text", {}}};
    }
    std::unique_ptr<Import> BeginImport(MtfProgress*, bool) override {
        return std::make_unique<FixedImport>(Status());
    }
    int UpdateMtfTemplateUsage(const TemplateId&) override { return Status(); }
    void SetErrorString(unsigned, const char*) override { Status(); }
    Answer<bool> UpdateSchemas(MtfProgress*) override { return {Status()}; }
    Answer<OptionalText> LegalChars(const ClsDef*, const FieldId*, unsigned) override { return Reply(); }
    Answer<std::string> GetLegalChars(const ClsDef*, const FieldId*, unsigned, bool) override {
        return Reply();
    }
    Answer<bool> DataUpdateNeeded() override { return {Status()}; }

private:
    int Status(const char* operation = __builtin_FUNCTION()) {
        script.operation = operation;
        if (script.asked.find(key_) == std::string::npos) script.asked += key_;
        return script.status;
    }

    /// What an operation returns, whatever that is.
    struct AnyAnswer {
        int status;

        template <class Result> operator Answer<Result>() const {
            Answer<Result> answer{status};
            if (script.withResult) Fill(answer.result);
            return answer;
        }
    };
    AnyAnswer Reply(const char* operation = __builtin_FUNCTION()) { return {Status(operation)}; }

    template <class Record> static void Fill(Owned<Record>& record) { record.reset(NewZeroed<Record>()); }
    template <class Object> static void Fill(std::unique_ptr<Object>& object) { object.reset(new Object); }
    static void Fill(OptionalText& text) { text = "text"; }
    static void Fill(std::string& text) { text = "text"; }
    static void Fill(Path& path) { path = "text"; }
    static void Fill(LegalValues& values) { Fill(values.codes); }
    static void Fill(DeepDefinition& definition) {
        Fill(definition.message);
        Fill(definition.sets);
    }

    const char key_;
};

}  // namespace

BackEnds CreateBackEnds() {
    LoadOwnSettings();
    return {std::make_shared<FakeBackEnd>('A'), std::make_shared<FakeBackEnd>('B')};
}

namespace {

std::string hostText = "text";
const RAW_T text{4, hostText.data()};

/// The back-ends import whatever exists.
const char* MissionFile() {
    static const TemporaryDirectory folder;
    static const std::string file = (folder.GetPath() / "a.mf").string();
    WriteWholeFile(file, "");
    return file.c_str();
}

/// Arguments that name a catalogue.
struct Ids {
    explicit Ids(const std::string& id) : catalogue{id}, message{id, "ADatP-3", "ABC"} {
        set.zoroId = field.zoroId = entry.zoroId = id;
        entry.className = "ADatP-3";
        content.SetMessage(message);
        catalogues.push_back(boost::make_shared<MtfMfmLmcList>());
        catalogues.back()->zoroId = id;
    }

    ZoroId catalogue;
    MsgId message;
    SetId set;
    FieldId field;
    TemplateId entry;
    MtfTemplate content;
    CatalogueList catalogues;
};

enum FailsWith { NegativeStatus, AlsoNoResult, AlsoPositiveStatus, Nothing };

struct Export {
    std::string name;
    int code;
    void (*call)(Ids& on);
    FailsWith fails = NegativeStatus;
    std::string backEnds = "";  // empty: as the id says
};

const Export kExports[] = {
    {"GetClsDef", 40000, [](Ids& on) { GetClsDef({"ADatP-3"}, on.catalogue); }, AlsoNoResult},
    {"GetZoroIDList", 40001, [](Ids&) { GetZoroIDList(); }, NegativeStatus, "A"},
    {"GetCmpFldDef", 40003, [](Ids& on) { GetCmpFldDef(on.field); }, AlsoNoResult},
    {"GetSetDef", 40004, [](Ids& on) { GetSetDef(on.set); }, AlsoNoResult},
    {"GetDeepMsgDef", 40005, [](Ids& on) { GetDeepMsgDef(on.message); }, AlsoNoResult},
    {"GetMsgDef", 40006, [](Ids& on) { GetMsgDef(on.message); }, AlsoNoResult},
    {"GetAllZoroList", 40007, [](Ids&) { GetAllZoroList(); }, NegativeStatus, "AB"},
    {"GetMtfList", 40008, [](Ids& on) { GetMtfList(on.catalogue); }},
    {"GetHelpPath", 40009, [](Ids& on) { GetHelpPath(nullptr, &on.set, nullptr); }},
    {"GetLegalFieldValues", 40010, [](Ids& on) { GetLegalFieldValues(on.field); }},
    {"GetRangeSpec", 40011, [](Ids& on) { GetRangeSpec(on.field); }},
    {"MsgGhost", 40013, [](Ids& on) { MsgGhost(on.message, nullptr); }},
    {"FormatMsg", 40015, [](Ids& on) { FormatMsg(&on.message, nullptr, 0, false, 't', nullptr); }},
    {"SplitField", 40017, [](Ids& on) { SplitField(&on.field, "value"); }},
    {"LegalChars", 40022, [](Ids& on) { LegalChars(nullptr, &on.field, 1, 0); }, AlsoNoResult},
    {"GetMtfTemplate", 40023, [](Ids& on) { GetMtfTemplate(on.entry); }, AlsoNoResult},
    {"GetMtfTemplateList", 40024, [](Ids&) { GetMtfTemplateList('S', nullptr, 0); }, NegativeStatus, "AB"},
    {"SaveMtfTemplate", 40027, [](Ids& on) { SaveMtfTemplate(on.entry, &on.content, "name"); }},
    {"DeleteMtfTemplate", 40028, [](Ids& on) { DeleteMtfTemplate(on.entry); }},
    {"CreateBookEntry", 40029, [](Ids& on) { CreateBookEntry(on.message, "", ""); }, AlsoPositiveStatus},
    {"SaveBookEntry", 40030, [](Ids& on) { SaveBookEntry(on.entry, "", ""); }, AlsoPositiveStatus},
    {"ValidateMsg", 40031, [](Ids& on) { ValidateMsg(&on.message, 0, 0, 0, 0, nullptr, false, nullptr); }},
    {"ValidateBuffer", 40032,
     [](Ids& on) {
         RAW_T unused{};
         ValidateBuffer(&on.message, 0, 0, 0, text, false, unused);
     }},
    {"ValidateElmField", 40033,
     [](Ids& on) { ValidateElmField(&on.message, &on.field, 1, 1, "value", 'M'); }},
    {"ValidateField", 40034, [](Ids& on) { ValidateField(&on.message, nullptr, false); }},
    {"ParseMsg", 40035, [](Ids& on) { ParseMsg(&on.message, 0, 0, 0, text, false, nullptr); }},
    {"IdentifyAndValidateMsg", 40036,
     [](Ids&) {
         SchemaReference standard;
         int status = 0;
         IdentifyAndValidateMsg(text, 0, &standard, &status, false);
     },
     NegativeStatus, "AB"},
    {"UpdateMtfTemplateUsage", 40037, [](Ids& on) { UpdateMtfTemplateUsage(&on.entry); }},
    {"SaveAllZoroList", 40038, [](Ids& on) { SaveAllZoroList(&on.catalogues); }},
    {"DataUpdateNeeded", 40039, [](Ids&) { DataUpdateNeeded(); }, NegativeStatus, "B"},
    {"UpdateSchemas", 40040, [](Ids&) { UpdateSchemas(nullptr); }, NegativeStatus, "AB"},
    {"ImportMissionFile", 40041, [](Ids&) { ImportMissionFile(nullptr, MissionFile(), false); },
     NegativeStatus, "A"},
    {"DeleteZoro", 40043, [](Ids& on) { DeleteZoro(&on.catalogue); }},
    {"ExtractBuffer", 40044,
     [](Ids& on) {
         std::string parts[3];
         ExtractBuffer("text", &on.message, &parts[0], &parts[1], &parts[2], 4, false);
     }},
    {"GetLegalChars", 40046,
     [](Ids& on) {
         std::string legal;
         GetLegalChars(nullptr, &on.field, 1, false, &legal);
     }},
    {"GetTemplatePath", 40051, [](Ids& on) { GetTemplatePath(&on.entry); }},
    {"GenerateHelp", 0, [](Ids& on) { GenerateHelp("", on.message, {}, ""); }, Nothing},
    {"ReformatMsg", 0, [](Ids& on) { ReformatMsg(&on.message, text, 't'); }, Nothing},
    {"SetErrorString", 0, [](Ids&) { SetErrorString(1, "text"); }, Nothing, "AB"},
    {"IdentifyMsg", 0,
     [](Ids&) {
         SchemaReference standard;
         IdentifyMsg(text, &standard);
     },
     Nothing, "AB"},
};

class Exports : public testing::Test {
protected:
    void SetUp() override { Log_Suspend(); }

    /// The failure of a call as "code function status", empty when there is none.
    static std::string Call(void (*call)(Ids& on), int status, bool withResult = true,
                            const std::string& catalogue = "2005010101") {
        script = {status, withResult, "", ""};
        Ids ids(catalogue);
        try {
            call(ids);
            return "";
        } catch (const Exception& e) {
            EXPECT_STREQ(e.what(), "");
            return Failure(e.code, e.function, e.status);
        }
    }

    static std::string Failure(int code, const std::string& function, int status) {
        return std::to_string(code) + " " + function + " " + std::to_string(status);
    }

    static const Export& Find(const std::string& name) {
        return *std::find_if(std::begin(kExports), std::end(kExports),
                             [&](const Export& tested) { return tested.name == name; });
    }
};

TEST_F(Exports, ThrowTheirCodeWhenTheBackEndFails) {
    for (const Export& tested : kExports) {
        const auto failure = [&](bool fails, int status) {
            return fails ? Failure(tested.code, tested.name, status) : "";
        };
        EXPECT_EQ(Call(tested.call, 0), "") << tested.name;
        EXPECT_EQ(Call(tested.call, -1), failure(tested.fails != Nothing, -1)) << tested.name;
        EXPECT_EQ(Call(tested.call, 1), failure(tested.fails == AlsoPositiveStatus, 1)) << tested.name;
    }
}

TEST_F(Exports, ThrowForAMissingResultWhereOneMustExist) {
    for (const Export& tested : kExports) {
        if (tested.name == "CreateBookEntry") continue;
        EXPECT_EQ(Call(tested.call, 0, false),
                  tested.fails == AlsoNoResult ? Failure(tested.code, tested.name, 0) : "")
            << tested.name;
    }
    EXPECT_EQ(Call(Find("CreateBookEntry").call, 0, false), "40029 CreateBookEntry 0");
}

TEST_F(Exports, HaveCodesOfTheirOwnForBinaryMessagesAndForeignNodes) {
    const struct {
        std::string name;
        int status;
        std::string failure;
    } cases[] = {
        {"FormatMsg", -20022, "40056 FormatMsg -20022"},
        {"ReformatMsg", -20022, "40055 ReformatMsg -20022"},
        {"ParseMsg", -20022, "40055 ParseMsg -20022"},
        {"ValidateMsg", 32, "40054 ValidateMsg 32"},
        {"ValidateBuffer", 20005, "40032 ValidateBuffer 20005"},  // nothing was checked
        {"ValidateField", 32, "40053 ValidateField 32"},
        {"ValidateElmField", 32, "40053 ValidateElmField 32"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(Find(c.name).call, c.status), c.failure);
}

TEST_F(Exports, ThrowTheirCodeForWhatIsAnsweredOnceForBothBackEnds) {
    const struct {
        std::string failure;
        int status;
        void (*call)(Ids& on);
    } cases[] = {
        {"40055 BuildLogVers -20022", -20022, [](Ids& on) { BuildLongVers(&on.message, text); }},
        {"40016 BuildLongVers -4", -1, [](Ids& on) { BuildLongVers(&on.message, text); }},
        {"40025 FormatTemplate -1", 0,
         [](Ids& on) {
             const MtfTemplateFile file("", "", on.content);
             FormatTemplate(&file);
         }},
        {"40026 ParseTemplate 1", 0, [](Ids&) { ParseTemplate(text); }},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.call, c.status), c.failure);
}

TEST_F(Exports, ReachTheBackEndOfTheCatalogue) {
    for (const Export& tested : kExports) {
        for (const auto& [catalogue, backEnd] : std::map<std::string, std::string>{
                 {"0123456789", "A"}, {"urn:xml:mil:app-11:C", "B"}, {"", "B"}}) {
            Call(tested.call, 0, true, catalogue);
            EXPECT_EQ(script.asked, tested.backEnds.empty() ? backEnd : tested.backEnds)
                << tested.name << " of " << catalogue;
            EXPECT_EQ(script.operation, tested.name == "ImportMissionFile" ? "BeginImport" : tested.name);
        }
    }
}

TEST_F(Exports, RefuseTreesOfAHostThatAreTooDeepToWalk) {
    const OwnedTree tree(CreateSegmentNode(1));
    MtfNode* last = tree.get();
    for (int level = 1; level < 1000; ++level) last = last->AddChild(CreateSegmentNode(1));
    const MsgId message{"2005010101", "ADatP-3", "ABC"};
    script = {0, true, "", ""};
    EXPECT_NO_THROW(MsgGhost(message, tree.get()));
    for (int level = 0; level < 200'000; ++level) last = last->AddChild(CreateSegmentNode(1));
    script.asked.clear();
    EXPECT_THROW(MsgGhost(message, tree.get()), Exception);
    EXPECT_THROW(ValidateMsg(&message, 0, 0, 0, 0, tree.get(), false, nullptr), Exception);
    EXPECT_THROW(ValidateField(&message, tree.get(), false), Exception);
    EXPECT_THROW(FormatMsg(&message, tree.get(), 0, false, 'x', nullptr), Exception);
    EXPECT_EQ(script.asked, "");

    MtfTemplate content;
    content.SetTree(tree.get());
    const MtfTemplateFile file("", "", content);
    const std::function<void()> withTemplates[] = {[&] {
                                                       SaveMtfTemplate({message, 1}, &content, "");
                                                   },
                                                   [&] { FormatTemplate(&file); }};
    for (const auto& ask : withTemplates) {
        try {
            ask();
            ADD_FAILURE();
        } catch (const Exception& failure) {
            EXPECT_EQ(failure.status, Status::kTreeTooDeep);
        }
    }
}

TEST_F(Exports, AnswerWhatTheStatusMeans) {
    const MsgId message{"2005010101", "ADatP-3", "ABC"};
    script = {20004, true, "", ""};
    EXPECT_TRUE(ReformatMsg(&message, text, 't').get<1>());
    const auto formatted = FormatMsg(&message, nullptr, 0, false, 't', nullptr);
    EXPECT_TRUE(formatted.get<1>());
    EXPECT_TRUE(formatted.get<2>());

    script = {20001, true, "", ""};
    EXPECT_FALSE(ReformatMsg(&message, text, 't').get<1>());
    const auto parsed = ParseMsg(&message, 0, 0, 0, text, false, nullptr);
    EXPECT_TRUE(parsed.get<1>());
    EXPECT_EQ(parsed.get<2>(), 't');
    EXPECT_EQ(parsed.get<3>(), 20001);

    script = {24, true, "", ""};
    EXPECT_TRUE(ImportMissionFile(nullptr, MissionFile(), false).get<1>());
}

TEST_F(Exports, LeaveTheHostsVariablesAloneWhenTheyFail) {
    script = {-1, true, "", ""};
    SchemaReference standard;
    int status = 77;
    EXPECT_THROW(IdentifyAndValidateMsg(text, 0, &standard, &status, false), Exception);
    EXPECT_EQ(status, 77);

    std::string before = "before", content = "content", after = "after";
    const MsgId message{"2005010101", "", ""};
    EXPECT_THROW(ExtractBuffer("text", &message, &before, &content, &after, 4, false), Exception);
    EXPECT_EQ(content, "content");
    script.status = 0;
    ExtractBuffer("text", &message, &before, &content, &after, 4, false);
    EXPECT_EQ(before + " " + content + " " + after, "before text after");

    const FieldId field{message, "1/1"};
    std::string legal = "ABC";
    script.status = -1;
    EXPECT_THROW(GetLegalChars(nullptr, &field, 1, false, &legal), Exception);
    EXPECT_EQ(legal, "");
}

TEST_F(Exports, TakeNullForWhatTheHostDoesNotHaveOrWant) {
    script = {0, true, "", ""};
    EXPECT_FALSE(ExtractZireru4SchemaInfo("text", nullptr));
    IdentifyMsg(text, nullptr);
    EXPECT_TRUE(IdentifyAndValidateMsg(text, 0, nullptr, nullptr, false).get<0>());
    ExtractBuffer("text", nullptr, nullptr, nullptr, nullptr, 4, false);
    GetLegalChars(nullptr, nullptr, 1, false, nullptr);
    EXPECT_TRUE(ImportMissionFile(nullptr, nullptr, false).get<0>()->empty());
    DeleteZoro(nullptr);
    UpdateMtfTemplateUsage(nullptr);
    GetTemplatePath(nullptr);
    const CatalogueList nothing(1);
    SaveAllZoroList(&nothing);
}

TEST_F(Exports, FinishTheAnswersOfTheBackEnds) {
    script = {0, true, "", ""};
    const TemplateHandle found = GetMtfTemplate({{"2005010101", "ADatP-3", "asked"}, 7});
    EXPECT_EQ(found->GetMessage().zoroId, "2005010101");
    EXPECT_EQ(found->GetMessage().className, "ADatP-3");
    EXPECT_EQ(found->GetMessage().mtfId, "ABC");
}

TEST_F(Exports, PutErrorsIntoWordsThatBeginWithACapital) {
    MSG_ERRORCODE_LIST_T error{};
    const auto describe = [&](MSG_ERRORCODE_LIST_T* record) {
        return GenerateErrorDesc({"1"}, record, nullptr, 0, 0, 0, 0, nullptr);
    };
    error.code = 2;
    EXPECT_EQ(describe(&error), "Line is too long");
    SetErrorString(1, "too long: %2$s");
    EXPECT_EQ(describe(&error), "Line is too long");
    SetErrorString(1, "too long|shorten this");
    EXPECT_EQ(describe(&error), "Shorten this");
    error.code = 0;
    for (MSG_ERRORCODE_LIST_T* const unknown : {&error, static_cast<MSG_ERRORCODE_LIST_T*>(nullptr)}) {
        try {
            describe(unknown);
            ADD_FAILURE();
        } catch (const Exception& e) {
            EXPECT_EQ(Failure(e.code, e.function, e.status), "40021 GenerateErrorDesc 0");
        }
    }
}

/// What hosts do with results: classes that others derive from keep them, and threads take them along.
struct Editor {
    virtual ~Editor() = default;
    TreeHandle tree{CreateSegmentNode(1)};
};
struct FormEditor : Editor {
    ErrorListHandle errors;
};

TEST_F(Exports, GiveResultsThatFitIntoClassesAndThreads) {
    const std::unique_ptr<Editor> editor = std::make_unique<FormEditor>();
    std::thread([tree = editor->tree] { EXPECT_TRUE(tree); }).join();
    EXPECT_TRUE(std::async(std::launch::async, [tree = editor->tree] { return tree; }).get());
    static_assert(std::is_nothrow_destructible_v<TreeHandle>);
}

TEST_F(Exports, UpdateTheSchemasOnceEvenWhenThatFails) {
    LoadOwnSettings();  // they say where packages wait
    script = {-1, true, "", ""};
    EXPECT_THROW(UpdateSchemasIfNeeded(nullptr), Exception);
    script = {-1, true, "", ""};
    UpdateSchemasIfNeeded(nullptr);
    EXPECT_EQ(script.asked, "");
}

}  // namespace
}  // namespace Dunex::Engine
