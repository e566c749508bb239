#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "zireru4/message/processing.h"
#include "zireru4/message/sample_standard.h"
#include "zireru4/message/xml_parser.h"

using namespace Zireru4;

namespace {

/// Judges XML messages of the sample standard.
class RulesOfMessages : public testing::Test {
protected:
    /// The findings, each as code, set and field, and the rule.
    std::vector<std::string> Validate(const char* format, const std::string& document, int last = 0) {
        const Definition::MessageFormat& messageFormat = standard_.Format(format);
        const Dunex::Engine::OwnedTree tree = ParseXml(messageFormat, document);
        EXPECT_TRUE(tree);
        ValidationErrors errors;
        const bool isRight =
            ValidateMessage(messageFormat, tree.get(), errors, phrases_, {.last = last}, nullptr);
        EXPECT_EQ(isRight, errors.empty());
        std::vector<std::string> texts;
        for (const ValidationError& error : errors) {
            texts.push_back(std::to_string(static_cast<int>(error.code)) + " at " +
                            std::to_string(error.setOrdinal) + "." + std::to_string(error.fieldOrdinal) +
                            ": " + (error.detail ? error.detail->rule : ""));
        }
        return texts;
    }

    /// A sample message with a piece of its text replaced.
    static std::string Changed(const std::string& file, const std::string& piece, const std::string& by) {
        std::string document = SampleStandard::Message(file);
        const auto place = document.find(piece);
        EXPECT_NE(place, document.npos) << piece;
        return document.replace(place, piece.size(), by);
    }

    using Findings = std::vector<std::string>;
    SampleStandard standard_;
    SN::PhraseTable phrases_ = SN::MakePhrases();
};

TEST_F(RulesOfMessages, AreKeptByTheSamples) {
    for (const auto& [name, file] : SampleStandard::kMessages) {
        EXPECT_EQ(Validate(name, SampleStandard::Message(file + std::string(".xml"))), Findings()) << file;
    }
}

const std::string kDepth = "<SnowDepth>1.4</SnowDepth>";
const std::string kNoDepth = "<SnowDepth xsi:nil=\"true\"/>";
const std::string kDepthRule =
    "35 at 3.4: field 4 in corresponding [A] section 3 (Weather) is required if field 2 in "
    "corresponding [A] section 3 (Weather) is less than 0.";

TEST_F(RulesOfMessages, AreReportedInTheirOrder) {
    // A missing set has no place.
    std::string document = Changed("hut-report-closed.xml", kDepth, kNoDepth);
    const auto news = document.find("<News>");
    document.erase(news, document.find("</News>") + 7 - news);
    EXPECT_EQ(
        Validate("HUT REPORT", document),
        (Findings{kDepthRule,
                  "35 at 0.0: section 13 (Gentext) is required if section 7 (Closed) occurs or field 2 in "
                  "section 8 (Trail) in some occurrence of section group 8 (Trail) equals /CLOSED/."}));
}

TEST_F(RulesOfMessages, SpeakOnlyOfWholeMessagesWithoutOtherFindings) {
    const std::string document = Changed("hut-report-closed.xml", kDepth, kNoDepth);
    EXPECT_EQ(Validate("HUT REPORT", document), Findings{kDepthRule});
    EXPECT_EQ(Validate("HUT REPORT", document, 21), Findings());

    std::string wrong = document;
    wrong.replace(wrong.find("SNOW<"), 4, "SAND");
    const Findings findings = Validate("HUT REPORT", wrong);
    ASSERT_EQ(findings.size(), 1u);
    EXPECT_EQ(findings[0].find("35 "), std::string::npos) << findings[0];
}

TEST_F(RulesOfMessages, FollowThePhrasesOfTheHost) {
    const std::string document = Changed("hut-report-closed.xml", "<Topic>NEWS", "<Topic>LOST AND FOUND");
    phrases_[21611] = " is %1%";
    EXPECT_EQ(Validate("HUT REPORT", document),
              Findings{"35 at 5.1: field 1 in occurrence 1 of section 13 (Gentext) is /NEWS/."});
    phrases_[21611] = " is";  // has no place for the value
    EXPECT_EQ(Validate("HUT REPORT", document), Findings{"35 at 5.1: "});
}

TEST_F(RulesOfMessages, ThatCannotBeReadLeaveTheOthersAlone) {
    auto& rules = standard_.Root().FindMessageFormat("HUT REPORT", Definition::Report::Yes)->rules;
    const std::string depthRule(rules[3].View());
    rules.clear();
    for (const std::string& rule :
         {std::string("no rule"), std::string("[2]F1>3"), std::string("[995]P"), depthRule})
        rules.emplace_back(HeapOf(rules), rule);
    EXPECT_EQ(Validate("HUT REPORT", Changed("hut-report-closed.xml", kDepth, kNoDepth)),
              (Findings{"35 at 2.1: field 1 in occurrence 1 of section 2 (Hut) must be greater than 3.",
                        kDepthRule}));
}

}  // namespace
