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
        const XmlMtfParser::Tree tree = XmlMtfParser(messageFormat).Parse(document);
        EXPECT_TRUE(tree);
        ValidationErrors errors;
        ErrorHandler::DefaultErrorHandler errorHandler;
        const bool isRight = validateZireru4Message(messageFormat, errorHandler, tree.get(), errors, phrases_,
                                                    {.last = last}, nullptr);
        EXPECT_EQ(isRight, errors.empty());
        std::vector<std::string> texts;
        for (const ValidationError& error : errors) {
            texts.push_back(std::to_string(error.code) + " at " + std::to_string(error.setOrdinal) + "." +
                            std::to_string(error.fieldOrdinal) + ": " +
                            (error.detail ? error.detail->rule : ""));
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
    SN::PhraseTable phrases_ = SN::MakeHostPhrases();
};

TEST_F(RulesOfMessages, AreKeptByTheSamples) {
    EXPECT_EQ(Validate("BED REQUEST", SampleStandard::Message("bed-request.xml")), Findings());
    EXPECT_EQ(Validate("HUT REPORT", SampleStandard::Message("hut-report.xml")), Findings());
    EXPECT_EQ(Validate("HUT REPORT", SampleStandard::Message("hut-report-closed.xml")), Findings());
    EXPECT_EQ(Validate("SUPPLY ORDER", SampleStandard::Message("supply-order.xml")), Findings());
}

}  // namespace
