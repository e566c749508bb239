#include <cstdlib>
#include <string>

#include <dunex/engine.h>

#include "end_to_end/host_folder.h"
#include "end_to_end/large_standard.h"
#include "end_to_end/libxml_standard.h"
#include "end_to_end/message_generator.h"
#include "end_to_end/message_trips.h"
#include "end_to_end/round_trip.h"
#include "runtime/files.h"

// Messages by chance, as the engine must bring them through all its forms.

namespace {

using namespace Dunex::Engine;

constexpr int kBrokenRule = 35;

class RoundTrip : public HostFolder {
protected:
    RoundTrip() { ImportSampleStandard(); }

    static std::string NameIn(const std::string& text) { return text.substr(6, text.find('/', 6) - 6); }
};

TEST_F(RoundTrip, ARightMessageComesBackFromTreeAndXmlByteForByte) {
    const LibXml::Schema schema = LibXml::Compile(DUNEX_SOURCE_DIR "/examples/standard/schema/messages.xsd");
    for (unsigned seed = 1; seed <= 300 && !HasFailure(); ++seed) {
        const std::string text = MessageGenerator(seed).Message();
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + text);
        ExpectToComeBack(text, NameIn(text), schema, kBrokenRule);
    }
}

TEST_F(RoundTrip, SoDoMessagesOfOtherStandards) {
    for (unsigned seed = 1; seed <= 4 && !HasFailure(); ++seed) {
        const auto letters = seed % 2 == 0 ? LargeStandard::Letters::Others : LargeStandard::Letters::English;
        LargeStandard standard(seed, {.fields = 200, .sets = 80, .messages = 15, .longestMessage = 60},
                               letters);
        ImportMissionFile(nullptr, standard.File().c_str(), true);
        const LibXml::Schema schema = LibXml::Compile(standard.File());
        for (std::size_t length = 300; length <= 2000 && !HasFailure(); length += 50) {
            const std::string text = standard.Message(length);
            SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + text);
            ExpectToComeBack(text, NameIn(text), schema);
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
        const MsgId id = Identify(text, NameIn(text));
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
        const MsgId message = Identify(text, NameIn(text));
        const std::string damaged = generator.Damage(text);
        for (const bool keepUnrecognised : {false, true}) {
            EXPECT_EQ(MessageTrips(message, keepUnrecognised).FindFault(damaged), "")
                << "seed " << seed << (keepUnrecognised ? ", keeping unrecognised sets" : "") << "\n"
                << damaged;
        }
    }
}

}  // namespace
