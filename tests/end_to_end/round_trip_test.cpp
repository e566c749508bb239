#include <cstdlib>
#include <string>

#include <dunex/engine.h>

#include "end_to_end/host_folder.h"
#include "end_to_end/large_standard.h"
#include "end_to_end/libxml_standard.h"
#include "end_to_end/message_generator.h"
#include "end_to_end/message_trips.h"
#include "runtime/files.h"

// Messages by chance, as the engine must bring them through all its forms.

namespace {

using namespace Dunex::Engine;

constexpr int kBrokenRule = 35;

class RoundTrip : public HostFolder {
protected:
    RoundTrip() { ImportSampleStandard(); }

    /// The one message that the text is.
    static MsgId Identify(std::string text) {
        SchemaReference standard;
        const MessageIdListHandle candidates = IdentifyMsg(AsRaw(text), &standard);
        EXPECT_FALSE(candidates->next) << "has several candidates";
        EXPECT_EQ(candidates->id.mtfId, text.substr(6, text.find('/', 6) - 6));
        return candidates->id;
    }

    static void ExpectNoErrorBut(int allowed, std::string text) {
        SchemaReference standard;
        int status = 0;
        const auto answer = IdentifyAndValidateMsg(AsRaw(text), kReportAllErrors, &standard, &status, false);
        for (const auto* error = answer.get<1>().get(); error; error = error->next) {
            EXPECT_EQ(error->code, allowed) << "in line " << error->line << ", set " << error->set_name
                                            << ", field " << error->element_name;
        }
    }

    static void ExpectToComeBack(const std::string& text, const LibXml::Schema& schema, int allowedError) {
        const MessageTrips trips(Identify(text));
        ExpectNoErrorBut(allowedError, text);

        const MessageReading read = trips.Read(text);
        EXPECT_FALSE(read.errors);
        EXPECT_EQ(trips.Write(read.tree, 't'), text);

        const std::string xml = trips.Write(read.tree, 'x');
        EXPECT_TRUE(LibXml::IsValid(LibXml::Read(xml), schema)) << xml;
        const MessageReading readXml = trips.Read(xml);
        EXPECT_EQ(readXml.form, 'x');
        EXPECT_EQ(trips.Write(readXml.tree, 't'), text) << xml;
        ExpectNoErrorBut(allowedError, xml);

        const MessageReading wrapped = trips.Read(trips.Write(read.tree, 't', true));
        EXPECT_EQ(MessageTrips::PlacesOf(wrapped.tree.get()), MessageTrips::PlacesOf(read.tree.get()));
    }
};

TEST_F(RoundTrip, ARightMessageComesBackFromTreeAndXmlByteForByte) {
    const LibXml::Schema schema = LibXml::Compile(DUNEX_SOURCE_DIR "/examples/standard/schema/messages.xsd");
    for (unsigned seed = 1; seed <= 300 && !HasFailure(); ++seed) {
        const std::string text = MessageGenerator(seed).Message();
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + text);
        ExpectToComeBack(text, schema, kBrokenRule);
    }
}

TEST_F(RoundTrip, SoDoMessagesOfOtherStandards) {
    constexpr int kNone = 0;
    for (unsigned seed = 1; seed <= 4 && !HasFailure(); ++seed) {
        const auto letters = seed % 2 == 0 ? LargeStandard::Letters::Others : LargeStandard::Letters::English;
        LargeStandard standard(seed, {.fields = 200, .sets = 80, .messages = 15, .longestMessage = 60},
                               letters);
        ImportMissionFile(nullptr, standard.File().c_str(), true);
        const LibXml::Schema schema = LibXml::Compile(standard.File());
        for (std::size_t length = 300; length <= 2000 && !HasFailure(); length += 50) {
            const std::string text = standard.Message(length);
            SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + text);
            ExpectToComeBack(text, schema, kNone);
        }
    }
}

/// Into the form of the examples, which keeps it as a draft.
TEST_F(RoundTrip, AMessageIsTheSameWhenItIsTypedSetBySet) {
    LargeStandard standard(2, {.fields = 50, .sets = 60, .messages = 10, .longestMessage = 40});
    ImportMissionFile(nullptr, standard.File().c_str(), true);
    const LibXml::Schema schema = LibXml::Compile(standard.File());
    for (std::size_t length = 300; length <= 800 && !HasFailure(); length += 100) {
        const std::string text = standard.Message(length);
        SCOPED_TRACE(text);
        const MsgId id = Identify(text);
        WriteWholeFile("message.txt", text + '\n');
        const std::string command = "'" DUNEX_EXAMPLE_FORM "' '" + id.mtfId + "' <message.txt >output.txt";
        ASSERT_EQ(std::system(command.c_str()), 0);

        MessageIdList wanted;
        wanted.id = id;
        const TemplateId draft = GetMtfTemplateList('M', &wanted, 0)->id;
        const TreeHandle tree(GetMtfTemplate(draft)->GetTree());
        DeleteMtfTemplate(draft);  // else the next message would begin with it

        constexpr int kAll = kCheckStructure | kCheckValues | kCheckRules | kCheckRequiredFields;
        EXPECT_FALSE(ValidateMsg(&id, kAll, 0, 0, 0, tree.get(), false, nullptr));
        const MessageTrips trips(id);
        EXPECT_EQ(trips.Write(tree, 't'), text);
        const std::string xml = trips.Write(tree, 'x');
        EXPECT_TRUE(LibXml::IsValid(LibXml::Read(xml), schema)) << xml;
    }
}

TEST_F(RoundTrip, ADamagedMessageHasErrorsOrATreeThatCanBeWrittenAndReadAgain) {
    for (unsigned seed = 1; seed <= 300 && !HasFailure(); ++seed) {
        MessageGenerator generator(seed);
        const std::string text = generator.Message();
        const MsgId message = Identify(text);
        const std::string damaged = generator.Damage(text);
        for (const bool keepUnrecognised : {false, true}) {
            EXPECT_EQ(MessageTrips(message, keepUnrecognised).FindFault(damaged), "")
                << "seed " << seed << (keepUnrecognised ? ", keeping unrecognised sets" : "") << "\n"
                << damaged;
        }
    }
}

}  // namespace
