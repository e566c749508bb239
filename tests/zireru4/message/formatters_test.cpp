#include <string>

#include <gtest/gtest.h>

#include "zireru4/message/mtf_formatter.h"
#include "zireru4/message/sample_standard.h"
#include "zireru4/message/xml_formatter.h"
#include "zireru4/message/xml_parser.h"

using namespace Zireru4;

namespace {

TEST(Formatters, WriteTheSampleMessagesByteForByte) {
    SampleStandard standard;
    for (const auto& [name, file] : SampleStandard::kMessages) {
        const Definition::MessageFormat& format = standard.Format(name);
        const std::string document = SampleStandard::Message(std::string(file) + ".xml");
        const Dunex::Engine::OwnedTree tree = ParseXml(format, document);
        ASSERT_TRUE(tree) << file;
        EXPECT_EQ(FormatXml(format, tree.get()), document + '\n');

        Formatter formatter(format, true, 69, false);
        EXPECT_EQ(formatter.Format(tree.get()), SampleStandard::Message(std::string(file) + ".txt"));
        EXPECT_FALSE(formatter.NoDataWritten() || formatter.LineTooLong()) << file;
    }
}

}  // namespace
