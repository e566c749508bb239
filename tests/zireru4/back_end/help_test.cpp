#include <map>
#include <set>

#include <boost/filesystem/directory.hpp>
#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

#include "zireru4/accepted_standard.h"
#include "zireru4/store/store_files.h"

namespace Dunex::Engine {
namespace {

namespace fs = boost::filesystem;
using testing::HasSubstr;
using testing::Not;

class HelpPagesTest : public testing::Test {
protected:
    std::string PathOf(const MsgId* message, const SetId* set = nullptr, const FieldId* field = nullptr) {
        const auto [status, path] = standard_.BackEnd().GetHelpPath(message, set, field);
        EXPECT_EQ(status, 0);
        return path;
    }
    std::set<std::string> Files() const {
        std::set<std::string> files;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder_)) {
            files.insert(entry.path().lexically_relative(folder_).string());
        }
        return files;
    }

    AcceptedStandard standard_;
    const fs::path folder_ = standard_.SchemaFolder() / "huts_1.0_RARUVUZO" / "HUT_REPORT";
    const MsgId message_ = AcceptedStandard::Message("HUT REPORT");
};

TEST_F(HelpPagesTest, ExistForEveryMessageSetAndField) {
    const std::set<std::string> before = Files();
    ASSERT_EQ(standard_.BackEnd().GenerateHelp(folder_.string(), message_, {}, "en"), 0);
    std::set<std::string> expected = before;

    const auto store = Zireru4::OpenStore<Zireru4::Definition::Standard>(folder_ / "standard.bin2");
    const auto& standard = *store->FindRoot<Zireru4::Definition::Standard>();
    const auto expect = [&](const std::string& path) {
        EXPECT_TRUE(fs::is_regular_file(path)) << path;
        expected.insert(fs::path(path).filename().string());
    };
    for (const auto& message : standard.messageFormats) {
        const MsgId id = AcceptedStandard::Message(std::string(message->name));
        expect(PathOf(&id));
    }
    for (const auto& set : standard.setFormats) {
        const SetId id{message_, std::string(set->identifier)};
        expect(PathOf(&message_, &id));
    }
    const auto expectField = [&](const auto& field) {
        const FieldId id{message_, field->format.GetFirnFudn()};
        expect(PathOf(nullptr, nullptr, &id));
    };
    for (const auto& field : standard.elementalFieldFormats) expectField(field);
    for (const auto& field : standard.compositeFieldFormats) expectField(field);
    EXPECT_EQ(Files(), expected);
}

/// The help pages of a changed standard, by their names.
std::map<std::string, std::string> PagesOf(const StandardCopy& copy) {
    AcceptedStandard standard(copy);
    const auto pages = boost::make_shared<std::map<std::string, std::string>>();
    const fs::path folder = standard.SchemaFolder() / "huts_1.0_RARUVUZO" / "HUT_REPORT";
    standard.BackEnd().GenerateHelp(folder.string(), AcceptedStandard::Message("HUT REPORT"), pages, "en");
    return *pages;
}

TEST(HelpPages, ShowATableWithItsColumnHeaders) {
    StandardCopy copy;
    copy.Replace("sets.xsd", "<ColumnHeader>AGE<", "<ColumnHeader>YEARS<");
    const auto pages = PagesOf(copy);
    EXPECT_THAT(pages.at("setsWalkerListType.html"), HasSubstr("WALKERS\n/NAME/YEARS/MEAL\n"));
}

TEST(HelpPages, SayWhatTheDefinitionSays) {
    StandardCopy copy;
    copy.Replace("messages.xsd", R"(type="s:GreetingType" minOccurs="0")", R"(type="s:GreetingType")");
    copy.Replace("sets.xsd", "xmlns:c=", "xmlns:k=");
    copy.Replace("sets.xsd", "base=\"c:", "base=\"k:");
    copy.Replace("fields.xsd", R"(base="xsd:string">)", R"(base="xsd:string"><xsd:length value="7"/>)");
    copy.Replace("fields.xsd", "<FudName>NAME OF A HUT<", "<FudName><");
    copy.Replace("fields.xsd", "<DataItem>First version</DataItem>", "");
    const auto pages = PagesOf(copy);
    EXPECT_THAT(pages.at("messagesHutReport.html"), HasSubstr("<code>GREETING</code></td><td>required"));
    EXPECT_THAT(pages.at("setsHutType.html"), HasSubstr("composites50-1.html"));
    EXPECT_THAT(pages.at("composites50-1.html"), HasSubstr("setsHutType.html"));
    EXPECT_THAT(pages.at("fieldsHutNameType.html"), HasSubstr("<th>Characters</th><td>7</td>"));
    EXPECT_THAT(pages.at("fieldsHutNameType.html"), HasSubstr("<h1>HutName</h1>"));
    EXPECT_THAT(pages.at("fieldsVersionType.html"), Not(HasSubstr("<code>1.0</code>")))
        << "it needs a meaning to be a value";
}

TEST(HelpPages, FindTypesHoweverSchemasWriteThem) {
    StandardCopy copy;
    copy.Replace("sets.xsd", R"(<xsd:complexType name="GreetingType">)",
                 R"(<xsd:element name="GreetingType"><xsd:complexType>)");
    copy.Replace("sets.xsd", "fixed=\"GREETING\"/>\n  </xsd:complexType>",
                 "fixed=\"GREETING\"/>\n  </xsd:complexType></xsd:element>");
    copy.Replace("composites.xsd", R"(<xsd:complexType name="GridSquareType">)",
                 R"(<xsd:element name="GridSquareType"><xsd:complexType>)");
    copy.Replace("composites.xsd", "f:GridNumberType\"/>\n    </xsd:sequence>\n  </xsd:complexType>",
                 "GridNumberType\"/>\n    </xsd:sequence>\n  </xsd:complexType></xsd:element>");
    copy.Replace("sets.xsd", R"(<xsd:attribute name="ffirnFudn" type="xsd:string" fixed="FF50-1"/>)", "");
    const auto pages = PagesOf(copy);
    EXPECT_THAT(pages.at("setsHutType.html"), HasSubstr("composites50-1.html"));
    EXPECT_THAT(pages.at("setsGreetingType.html"), HasSubstr("GREETING"));
    EXPECT_THAT(pages.at("messagesHutReport.html"), HasSubstr("<code>GREETING</code>"));
    EXPECT_THAT(pages.at("composites50-1.html"), HasSubstr("fieldsGridNumberType.html"));
}

TEST(HelpPages, KnowWordsAndNamesHoweverSchemasWriteThem) {
    StandardCopy copy;
    copy.Replace("fields.xsd", "xmlns=", "xmlns:f=");
    copy.Replace("fields.xsd", "extension base=\"", "extension base=\"f:");
    copy.Replace("fields.xsd", "<MinimumLength>8<", "<MinimumLength>8 <");
    copy.Replace("sets.xsd", ">Y<", ">Y <");
    copy.Replace("sets.xsd", ">NAME<", ">\n    NAME\n  <");
    copy.Replace("messages.xsd", "Exclusive, One", "Exclusive,\n    One");
    const auto pages = PagesOf(copy);
    EXPECT_THAT(pages.at("fieldsFreeTextType.html"), HasSubstr("1 to 2000"));
    EXPECT_THAT(pages.at("fieldsStandardType.html"), HasSubstr("<td>8</td>"));
    EXPECT_THAT(pages.at("setsWalkerListType.html"), HasSubstr("WALKERS\n/NAME/AGE"));
    EXPECT_THAT(pages.at("messagesHutReport.html"), HasSubstr("Exactly one of these:"));
}

TEST_F(HelpPagesTest, HaveNoNameForWhatNobodyKnows) {
    const MsgId unknown = AcceptedStandard::Message("X"), unknownStandard{"urn:nobody:mtf:X:1", "", "X"};
    const SetId setOfUnknown{unknown, "HUT"}, unknownSet{message_, "X"};
    const FieldId unknownField{message_, "9999/999"};
    const std::string standard = folder_.parent_path().string();
    EXPECT_EQ(PathOf(&unknownStandard), "/messages.html");
    EXPECT_EQ(PathOf(&unknown), standard + "/1.0/messages.html");
    EXPECT_EQ(PathOf(nullptr, &setOfUnknown), standard + "/1.0/sets.html");
    EXPECT_EQ(PathOf(nullptr, nullptr, &unknownField), (folder_ / "fields.html").string());
    EXPECT_THROW(standard_.BackEnd().GetHelpPath(nullptr, &unknownSet, nullptr), std::runtime_error);
    EXPECT_EQ(standard_.BackEnd().GetHelpPath(nullptr, nullptr, nullptr).status, -1);
}

TEST_F(HelpPagesTest, ComeFromTheStylesheetsOfTheHostWhenThereAreAny) {
    const TemporaryDirectory home;
    GetConfiguration().SetString(ConfigKeys::kZoltHome, home.GetPath().string());
    Zireru4BackEnd backEnd;
    const auto pages = boost::make_shared<std::map<std::string, std::string>>();
    backEnd.GenerateHelp(folder_.string(), message_, pages, "en");
    EXPECT_THAT(pages->at("messagesHutReport.html"), HasSubstr("EVENING REPORT OF A HUT"));

    create_directories(home.GetPath() / "bin" / "rc");
    EXPECT_THROW(backEnd.GenerateHelp(folder_.string(), message_, pages, "en"), ZOLT::Exception);
    EXPECT_THAT(standard_.Log(), testing::Contains(HasSubstr("/bin/rc/")));
}

}  // namespace
}  // namespace Dunex::Engine
