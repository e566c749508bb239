#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "zireru4/import/identifying_fields.h"
#include "zireru4/import/imported_standard.h"

namespace Zireru4 {
namespace {

using Words = std::vector<std::string>;

Words Split(const std::string& text) {
    Words words;
    for (std::size_t begin = 0, end; begin < text.size(); begin = end + 1) {
        end = std::min(text.find(' ', begin), text.size());
        words.push_back(text.substr(begin, end - begin));
    }
    return words;
}

/// "ACK REF=1 BODY?" is the message ACK, whose sets are REF, with a rule that gives its name to the first
/// field, and BODY, which may be missing.
std::string MessageOf(const std::string& description) {
    const Words words = Split(description);
    std::string rule, sets;
    for (std::size_t number = 1; number < words.size(); ++number) {
        std::string set = words[number];
        const bool isOptional = set.ends_with('?');
        if (isOptional) set.pop_back();
        if (const std::size_t equals = set.find('='); equals != set.npos) {
            rule = "<MtfStructuralRelationshipRule>[" + std::to_string(number) + "]F" +
                   set.substr(equals + 1) + "A/" + words[0] + "/</MtfStructuralRelationshipRule>";
            set.resize(equals);
        }
        sets += "<xsd:element name=\"" + set + "\"" + (isOptional ? " minOccurs=\"0\"" : "") +
                "><xsd:complexType><xsd:complexContent><xsd:extension base=\"s:" + set +
                "Type\"><xsd:attribute name=\"setSeq\" fixed=\"" + std::to_string(number) +
                "\"/></xsd:extension></xsd:complexContent></xsd:complexType></xsd:element>";
    }
    return "<xsd:element name=\"" + words[0] + "\"><xsd:annotation><xsd:appinfo><MtfIdentifier>" + words[0] +
           "</MtfIdentifier>" + rule + "</xsd:appinfo></xsd:annotation><xsd:complexType><xsd:sequence>" +
           sets + "</xsd:sequence></xsd:complexType></xsd:element>";
}

class IdentifyingFieldsTest : public testing::Test {
protected:
    void Import(const std::string& schemaSet, const Words& messages) {
        ImportedStandard standard;
        const auto type = [](const std::string& name, std::string_view content) {
            return "<xsd:simpleType name=\"" + name + "\"><xsd:restriction base=\"xsd:string\">" +
                   std::string(content) + "</xsd:restriction></xsd:simpleType>";
        };
        standard.Fields(type("WordType", "<xsd:maxLength value=\"9\"/><xsd:minLength value=\"1\"/>") +
                        type("FreeTextType", ""));
        const auto set = [](const std::string& name, std::string_view firstField) {
            std::string fields;
            for (const std::string_view field : {firstField, std::string_view("WordType")}) {
                fields +=
                    "<xsd:element name=\"A\"><xsd:complexType><xsd:simpleContent><xsd:extension base=\"f:" +
                    std::string(field) + "\"/></xsd:simpleContent></xsd:complexType></xsd:element>";
            }
            return "<xsd:complexType name=\"" + name + "Type\"><xsd:sequence>" + fields +
                   "</xsd:sequence><xsd:attribute name=\"setid\" fixed=\"" + name + "\"/></xsd:complexType>";
        };
        std::string sets = "<xsd:complexType name=\"AmplificationType\"><xsd:sequence/></xsd:complexType>"
                           "<xsd:complexType name=\"NarrativeType\"><xsd:sequence/></xsd:complexType>";
        for (const char* const name : {"EXER", "MSGID", "REF", "BODY", "END"}) sets += set(name, "WordType");
        standard.Sets(sets + set("NOTE", "FreeTextType"));
        std::string definitions;
        for (const std::string& message : messages) definitions += MessageOf(message);
        standard.Messages(definitions);
        standard.Root().messageName = schemaSet;
        AddIdentifyingFields(baseline_, standard.Root());
        Heap* const heap = HeapOf(baseline_.imports);
        baseline_.imports.emplace_back(heap).schemaSet = schemaSet;
    }

    /// The sets with the fields that hold names, "*" for any.
    std::string Found() const {
        std::string found;
        for (const auto& [set, fields] : baseline_.identifyingFields) {
            if (set == "UNRECOG") continue;  // each message may have it
            found += (found.empty() ? "" : " ") + std::string(set) + "=";
            if (fields.messageName.empty()) found += '*';
            for (const int number : fields.messageName) found += std::to_string(number);
            if (!fields.freeText.empty()) found += " with free text";
        }
        return found;
    }

    const LogFile log_;
    const std::unique_ptr<MappedStore> store_ =
        MappedStore::Create<SchemaData>(log_.Folder() / "schemadata.tmp", 1'000'000);
    SchemaData& baseline_ = store_->MakeRoot<SchemaData>();
};

TEST_F(IdentifyingFieldsTest, AreThoseOfTheSetsThatNameMessages) {
    const struct {
        Words messages;
        std::string_view found;
    } cases[] = {
        {{"A EXER MSGID=1 BODY", "B EXER MSGID=1 BODY"}, "EXER=* MSGID=1"},
        {{"A MSGID=1 BODY", "B MSGID BODY", "C EXER MSGID=2"}, "MSGID=12"},
        {{"A MSGID=1 BODY", "B NOTE=2 BODY", "C MSGID=1"}, "MSGID=1 NOTE=2"},
        {{"B NOTE=2 BODY", "A MSGID=1 BODY"}, "MSGID=1 NOTE=2"},
        {{"A MSGID=1 REF", "B REF=1"}, "MSGID=1 REF=1"},
        // Whether it names the message or another one, nobody can tell in front of MSGID.
        {{"A REF? MSGID=1", "B REF=1"}, "MSGID=1 REF=*"},
        // Without rules: what they share, and what those share that begin alike.
        {{"A MSGID BODY", "B MSGID REF BODY"}, "BODY=* MSGID=*"},
        {{"A EXER? MSGID BODY END", "B EXER? MSGID REF END", "C REF BODY END"}, "END=* EXER=* MSGID=* REF=*"},
        {{"A EXER? MSGID BODY", "B REF BODY"}, "BODY=* EXER=* MSGID=* REF=*"},
        {{"A NOTE BODY"}, "BODY=* NOTE=*"},
        {{"B REF=1", "A MSGID REF"}, "MSGID=* REF=1"},
        {{"A MSGID=1 BODY", "B REF BODY"}, "MSGID=1 REF=*"},
    };
    for (const auto& [messages, found] : cases) {
        baseline_.identifyingFields.clear();
        baseline_.imports.clear();
        Import("SOME", messages);
        EXPECT_EQ(Found(), found) << messages.front();
    }
}

TEST_F(IdentifyingFieldsTest, OfSeveralImportsAddUp) {
    Import("FIRST", {"A MSGID BODY"});
    Import("FIRST", {"A MSGID=1 BODY"});  // its next edition
    EXPECT_EQ(baseline_.FindIdentifyingFields("MSGID")->messageName.size(), 1U);
    Import("SECOND", {"B MSGID=2 BODY"});
    EXPECT_EQ(baseline_.FindIdentifyingFields("MSGID")->messageName.size(), 2U);
}

}  // namespace
}  // namespace Zireru4
