/*
 * Checks that the engine understands a catalogue in whichever way its mission file is written. For
 * each seed one Chance makes a catalogue and an author who rewrites it; the rewritten form is
 * imported, while the messages are made from the catalogue as it was before. Each message is
 * identified if it is named, validated, and taken from its own form to a tree, to XML and back.
 * Some texts are also spoiled, to see that errors are still found.
 */
#include "end_to_end/host_folder.h"

#include <sstream>

#include <gmock/gmock.h>

#include "end_to_end/author.h"
#include "end_to_end/message_trips.h"
#include "end_to_end/right_messages.h"
#include "support/mission_writer.h"

// Authors write mission files in many ways that mean the same. Here catalogues and their authors come by
// chance, and each right message must be known by its name, have no errors, and come back as it was.

namespace {

using namespace Dunex::Engine;
namespace Mission = Legacy::Mission;
using testing::HasSubstr;

constexpr int kChecks = kCheckStructure | kCheckValues | kCheckRules | kReportAllErrors;

// No errors give an empty string, so a comparison with "" prints the whole list when it fails.
std::string Describe(const ErrorListHandle& errors) {
    std::ostringstream text;
    for (const auto* error = errors.get(); error; error = error->next)
        text << error->code << " in line " << error->line << ", " << error->set_name << ' '
             << error->field_number << '\n';
    return text.str();
}

std::string Judge(const MsgId& id, const std::string& text) {
    RAW_T unused{};
    return Describe(ValidateBuffer(&id, kChecks, 0, 0, AsRaw(text), false, unused));
}

std::string NameIn(const Mission::SentMessage& sent) {
    // Identification gets the header as well, while Judge, which is told the id, gets the text
    // alone.
    const std::string whole = sent.header + sent.text;
    const bool isBinary = !sent.header.empty();
    int status = 0;
    const MsgIdHandle id = IdentifyAndValidateMsg(AsRaw(whole), kChecks, nullptr, &status, isBinary).get<0>();
    return id ? id->className + ": " + id->mtfId : "unknown";
}

void ExpectToBeRight(const MsgId& id, const Mission::SentMessage& sent) {
    if (sent.isNamed) {
        EXPECT_EQ(NameIn(sent), id.className + ": " + id.mtfId);
    }
    EXPECT_EQ(Judge(id, sent.text), "");

    const MessageTrips trips(id);
    const char form = sent.header.empty() ? 't' : 'b';
    const TreeHandle tree = trips.Read(sent.text).tree;
    EXPECT_EQ(Describe(ValidateMsg(&id, kChecks | kCheckRequiredFields, 0, 0, 0, tree.get(), false, nullptr)),
              "");
    EXPECT_EQ(trips.Write(tree, form), sent.text);

    const std::string xml = trips.Write(tree, 'x');
    EXPECT_EQ(Judge(id, xml), "");
    EXPECT_EQ(trips.Write(trips.Read(xml).tree, form), sent.text);
    // With the brackets, the value must be the whole content of an element and not a piece of a
    // longer one.
    for (const std::string& value : sent.values) EXPECT_THAT(xml, HasSubstr(">" + value + "<"));
}

/// A blank in place of a letter must not allow what is wrong: a legal value with a blank in it, and sets in
/// another order.
void ExpectFaultsToBeFound(const MsgId& id, const std::string& right) {
    // There must be two sets at least: without "//\n" the sum would wrap round to 2 and cut the
    // text at the wrong place.
    const std::size_t value = right.find("/OPEN"), secondSet = right.find("//\n") + 3;
    if (value != right.npos) {
        // "O EN" is as long as OPEN, so it is not the length that makes it wrong but the list of
        // legal values.
        EXPECT_NE(Judge(id, std::string(right).replace(value, 5, "/O EN")), "");
    }
    // Moves the first set behind the others: "A//\nB//" becomes "B//\nA//\n".
    EXPECT_NE(Judge(id, right.substr(secondSet) + "\n" + right.substr(0, secondSet)), "");
}

class RandomCatalogues : public HostFolder {};

TEST_F(RandomCatalogues, AreReadAsTheirAuthorsMeanThem) {
    for (unsigned seed = 1; seed <= 60; ++seed) {
        // Each seed starts a Chance of its own, so the catalogue of a failure can be made again
        // without the seeds before it.
        Chance chance(seed);
        const Mission::RandomCatalogue catalogue(chance);
        Mission::Author author(chance);
        WriteMissionFile(author.Rewrite(catalogue.file), folder_ / "mission");
        ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);

        Mission::RightMessages messages(catalogue.file, chance);
        for (const Mission::Message& message : catalogue.messages) {
            const MsgId id{catalogue.file.id, message.className, message.id};
            for (int i = 0; i < 3; ++i) {
                const Mission::SentMessage sent = messages.Write(message);
                SCOPED_TRACE("Seed " + std::to_string(seed) + ": " + author.habits + "\n" + sent.text);
                ExpectToBeRight(id, sent);
                // The faults are made with the marks between sets of a text, which bits do not
                // have.
                if (sent.header.empty() && sent.isNamed) ExpectFaultsToBeFound(id, sent.text);
            }
        }
    }
}

}  // namespace
