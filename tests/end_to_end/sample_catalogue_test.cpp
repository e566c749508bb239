#include "examples/catalogue/sample_catalogue.h"

#include <gmock/gmock.h>

#include "api/plain/ownership.h"
#include "end_to_end/host_folder.h"
#include "end_to_end/message_trips.h"
#include "runtime/files.h"
#include "support/mission_writer.h"

// The sample catalogue, as a host sees it.

namespace {

using namespace Dunex::Engine;
namespace Mission = Legacy::Mission;
namespace fs = boost::filesystem;

/// All that is in a record or list of an answer: the bytes of each record, and what it owns.
template <class T> std::string ContentOf(const T* first) {
    std::string content;
    if constexpr (std::is_same_v<T, char>) {
        if (first) content = std::string(first) + '\n';
    } else {
        for (const T* record = first; record;) {
            T copy = *record;
            std::apply(
                [&](auto... member) {
                    ((content += ContentOf(record->*member), copy.*member = nullptr), ...);
                },
                owned<T>);
            const T* next = nullptr;
            if constexpr (ListNode<T>) next = record->next, copy.next = nullptr;
            content.append(reinterpret_cast<const char*>(&copy), sizeof copy) += '\n';
            record = next;
        }
    }
    return content;
}

/// What the engine says about each definition of an installed catalogue, by the question.
std::map<std::string, std::string> AnswersAbout(const Mission::File& catalogue) {
    std::map<std::string, std::string> answers;
    for (const Mission::Class& messageClass : catalogue.classes) {
        answers["class " + messageClass.name] =
            ContentOf(GetClsDef(ClassId{messageClass.name}, ZoroId{catalogue.id}).get());
    }
    for (const Mission::Message& message : catalogue.messages) {
        const MsgId id{catalogue.id, message.className, message.id};
        const std::string name = message.className + ' ' + message.id;
        const auto definitions = GetDeepMsgDef(id);
        answers["message " + name] = ContentOf(GetMsgDef(id).get()) + ContentOf(definitions.get<0>().get());
        answers["sets of " + name] = ContentOf(definitions.get<1>().get());
        const HelpPages pages = HelpPages(new std::map<std::string, std::string>);
        GenerateHelp("", id, pages, "en");
        for (const auto& [page, text] : *pages) answers["page " + page + " of " + name] = text;
    }
    for (const Mission::Field& field : catalogue.fields) {
        const FieldId id{{catalogue.id, field.className, ""}, field.id};
        const std::string name = field.className + ' ' + field.id;
        const auto values = GetLegalFieldValues(id), ranges = GetRangeSpec(id);
        answers["values of " + name] = ContentOf(values.get<0>().get()) + ContentOf(values.get<1>().get()) +
                                       ContentOf(values.get<2>().get());
        answers["ranges of " + name] = ContentOf(ranges.get<0>().get()) + ContentOf(ranges.get<1>().get()) +
                                       ContentOf(ranges.get<2>().get());
        if (field.kind == 'C') answers["components of " + name] = ContentOf(GetCmpFldDef(id).get());
    }
    return answers;
}

/// The catalogue without what mission files of this version cannot carry.
Mission::File ReducedTo(int version, Mission::File file) {
    if (version < 6) {
        for (Mission::FieldEncoding& encoding : file.encodings) {
            encoding.postOffset = encoding.length = 0;
            encoding.regularExpression.clear();
        }
    }
    if (version < 5) {
        for (Mission::FieldFormat& format : file.formats) {
            for (Mission::Component& component : format.components)
                component.label.clear(), component.checksum = 0;
        }
        for (Mission::Field& field : file.fields) field.mfsLabel.clear();
        for (Mission::Set& set : file.sets) {
            for (Mission::Alternative& alternative : set.alternatives) alternative.mfsLabel.clear();
            for (Mission::Position& position : set.positions) position.mfsLabel.clear();
        }
        for (Mission::Class& messageClass : file.classes) {
            messageClass.plainConditions.clear();
            messageClass.maximumLines = 0;
        }
    }
    if (version < 4) {
        for (Mission::FieldFormat& format : file.formats)
            format.remarks.clear(), format.relatedDocuments.clear();
        for (Mission::Message& message : file.messages) message.relatedDocuments.clear();
    }
    if (version < 3) {
        for (Mission::Set& set : file.sets) {
            for (Mission::Alternative& alternative : set.alternatives) alternative.functions.clear();
        }
    }
    if (version < 2) {
        for (Mission::Class& messageClass : file.classes) {
            messageClass.setContinuation.clear();
            messageClass.freeTextContinuation.clear();
        }
    }
    return file;
}

class SampleCatalogueTest : public HostFolder {
protected:
    void Import(const Mission::File& file, Mission::Form form, int version) {
        WriteMissionFile(file, folder_ / "mission", form, version);
        ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);
    }
};

TEST_F(SampleCatalogueTest, GivesTheSameAnswersFromBothFormsAndAllVersions) {
    const Mission::File sample = SampleCatalogue();
    for (int version = 1; version <= Mission::kNewestVersion; ++version) {
        SCOPED_TRACE("version " + std::to_string(version));
        Import(ReducedTo(version, sample), Mission::Form::Text, Mission::kNewestVersion);
        const auto expected = AnswersAbout(sample);
        for (const Mission::Form form : {Mission::Form::Text, Mission::Form::Binary}) {
            Import(sample, form, version);
            const auto answers = AnswersAbout(sample);
            ASSERT_EQ(answers.size(), expected.size());
            for (const auto& [question, answer] : answers)
                EXPECT_EQ(answer, expected.at(question)) << question;
        }
    }
}

TEST_F(SampleCatalogueTest, MessagesAreKnownRightAndTheSameInEachForm) {
    const fs::path folder = DUNEX_SOURCE_DIR "/examples/catalogue/messages";
    const int allChecks = kCheckStructure | kCheckValues | kCheckRules | kReportAllErrors;
    const Mission::File sample = SampleCatalogue();
    Import(sample, Mission::Form::Text, Mission::kNewestVersion);
    const struct {
        std::string file, className, message;
    } cases[] = {{"arrival", "HARBOR", "ARRIVAL"},         {"arrival-short", "HARBOR", "ARRIVAL"},
                 {"berth-order", "HARBOR", "BERTH ORDER"}, {"tide-table", "HARBOR", "TIDE TABLE"},
                 {"notice", "HARBOR", "NOTICE"},           {"weather", "COAST", "WEATHER"},
                 {"coast-notice", "COAST", "NOTICE"},      {"pilot-form", "FORMS", "PILOT FORM"},
                 {"buoy-report", "VMF-6017B", "K01.3"}};
    for (const auto& [file, className, message] : cases) {
        SCOPED_TRACE(file);
        const MsgId id{sample.id, className, message};
        const MessageTrips trips(id);
        const bool isBinary = file == "buoy-report";
        std::string text = ReadFileContents(folder / (file + (isBinary ? ".bin" : ".txt")));
        const std::string xml = ReadFileContents(folder / (file + ".xml"));

        SchemaReference standard;
        for (const std::string& form : {text, xml}) {
            std::vector<std::string> candidates;
            const MessageIdListHandle list = IdentifyMsg(AsRaw(form), &standard);
            for (const auto* each = list.get(); each; each = each->next.get()) {
                candidates.push_back(each->id.className + ' ' + each->id.mtfId);
            }
            EXPECT_THAT(candidates, testing::Contains(className + ' ' + message));
        }
        if (isBinary) {
            std::string before, content, after;
            ExtractBuffer(text.data(), &id, &before, &content, &after, static_cast<unsigned>(text.size()),
                          true);
            text = content;
        } else {
            int status = 0;
            const auto answer = IdentifyAndValidateMsg(AsRaw(text), allChecks, &standard, &status, false);
            EXPECT_EQ(status, 0);
            ASSERT_TRUE(answer.get<0>());
            EXPECT_EQ(answer.get<0>()->className, className);
            const auto* error = answer.get<1>().get();
            EXPECT_FALSE(error) << error->code << " in " << error->set_name << ' ' << error->field_number;
            text.pop_back();  // the last line feed
        }
        const char form = isBinary ? 'b' : 't';
        EXPECT_EQ(trips.Write(trips.Read(text).tree, form), text);
        EXPECT_EQ(trips.Write(trips.Read(text).tree, 'x'), xml);
        EXPECT_EQ(trips.Write(trips.Read(xml).tree, form), text);
    }
}

}  // namespace
