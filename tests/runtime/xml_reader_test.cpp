#include "runtime/xml_reader.h"

#include <fstream>
#include <string>

#include <gtest/gtest.h>

#include "runtime/temporary_directory.h"
#include "runtime/xml_writer.h"

using namespace std::string_literals;

namespace {

/// What a reader delivers: <a> start, <a/> empty element, </a> end, 'text', and the type of other nodes.
std::string Nodes(XmlReader& reader) {
    std::string nodes;
    while (reader.Read()) {
        const std::string name(reader.LocalNameView());
        if (reader.IsStartElement()) {
            nodes += "<" + name + (reader.IsEmptyElement() ? "/>" : ">");
        } else if (reader.IsEndElement()) {
            nodes += "</" + name + ">";
        } else if (reader.IsText()) {
            nodes.append("'").append(reader.ValueView()) += "'";
        } else {
            nodes += reader.IsProcessingInstruction() ? "?" + name : "!" + name;
        }
    }
    return nodes;
}

std::string NodesOfText(std::string_view text) {
    XmlReader reader(text);
    return Nodes(reader);
}

/// A folder of its own with files, for documents that refer to them.
class XmlFiles : public testing::Test {
protected:
    boost::filesystem::path Write(const std::string& name, const std::string& content) {
        const boost::filesystem::path file = folder_ / name;
        std::ofstream(file.c_str()) << content;
        return file;
    }

    const TemporaryDirectory directory_;
    const boost::filesystem::path folder_ = directory_.GetPath();
};

TEST(XmlReader, DeliversOnlyNodesWithContent) {
    const struct {
        std::string text, nodes;
    } cases[] = {
        {"<!-- c --><a> <!-- c --> <b/>\n\t</a><!-- c -->", "<a><b/></a>"},
        {"<a> x <!-- c -->y</a>", "<a>' x ''y'</a>"},
        {"<a xml:space='preserve'><b> </b><c xml:space='default'> </c></a>", "<a><b>' '</b><c></c></a>"},
        {"<a>&#13;\n</a>", "<a>'\r\n'</a>"},
        {"<?zolt x?><p:a xmlns:p='urn:x'><p:b/></p:a>", "?zolt<a><b/></a>"},
        {"<a>gr\xfcn</a>", ""},
        {"<?xml version='1.0' encoding='ISO-8859-1'?><a>gr\xfcn</a>", "<a>'grün'</a>"},
        {"<a><b></a>", ""},
        {"", ""},
        {"MSGID/ABC//", ""},
    };
    for (const auto& test : cases) EXPECT_EQ(NodesOfText(test.text), test.nodes) << test.text;

    // libxml2 reads in small portions; a text arrives as one all the same.
    const std::string text(100'001, 'x');
    EXPECT_EQ(NodesOfText("<a>" + text + "</a>"), "<a>'" + text + "'</a>");
}

TEST(XmlReader, TellsDamagedDocumentsFromFinishedOnes) {
    XmlReader whole("<a/>");
    EXPECT_TRUE(whole.Read());
    EXPECT_FALSE(whole.Read());
    EXPECT_TRUE(whole.IsOpen());

    XmlReader damaged("<a></b>");
    while (damaged.Read()) {
    }
    EXPECT_FALSE(damaged.IsOpen());
    EXPECT_FALSE(damaged.Read());

    testing::internal::CaptureStderr();
    for (const std::string& text : {"<?xml version='1.0' encoding='EUC-JP'?><a>\xFF</a>"s, "\xFE\xFF\0<\xD8"s,
                                    "<\0\0\0\xFF\xFF\xFF\xFF"s, "\0\0\0<\0\0\0\0"s, "<\0?\0\0\xD8\0\0"s}) {
        XmlReader undecodable(text);
        while (undecodable.Read()) {
        }
        EXPECT_FALSE(undecodable.IsOpen());
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "the terminal is the host's";

    for (const char* file : {"/no/such/file.xml", "/tmp"}) {
        XmlReader missing{boost::filesystem::path(file)};
        EXPECT_FALSE(missing.IsOpen());
        EXPECT_FALSE(missing.Read());
        EXPECT_EQ(missing.GetAttribute("a").append(missing.LocalNameView()), "");
        EXPECT_EQ(missing.ValueView(), "");
    }
}

TEST(XmlReader, RefusesWhatWouldKeepItBusyForLong) {
    std::string attributes, declared;
    for (int i = 0; i < 1001; ++i) {
        attributes += " a" + std::to_string(i) + "=''";
        declared += " a" + std::to_string(i) + " CDATA ''";
    }
    for (const std::string& text :
         {"<a" + attributes + "/>", "<!DOCTYPE a [<!ATTLIST b" + declared + ">]><a><b/></a>"}) {
        XmlReader reader(text);
        EXPECT_FALSE(reader.Read());
        EXPECT_FALSE(reader.IsOpen());
    }
}

TEST(XmlReader, AnswersAboutAttributes) {
    XmlReader reader("<a xmlns:i='http://www.w3.org/2001/XMLSchema-instance' xmlns='urn:x%20y' i:nil='true' "
                     "empty='' b='Grüße &amp; more'>text<b i:nil='1'/></a>");
    ASSERT_TRUE(reader.Read());
    EXPECT_EQ(reader.GetAttribute("b"), "Grüße & more");
    EXPECT_EQ(reader.GetAttribute("missing"), "");
    EXPECT_EQ(reader.GetAttribute("empty"), "");
    EXPECT_EQ(reader.GetAttributeCount(), 5);
    EXPECT_EQ(reader.GetNamespaceUri(), "urn:x y");
    EXPECT_TRUE(reader.IsNil());

    ASSERT_TRUE(reader.Read());
    EXPECT_TRUE(reader.IsText());
    ASSERT_TRUE(reader.Read());
    EXPECT_TRUE(reader.IsStartElementNamed("b"));
    EXPECT_TRUE(reader.IsNil());
}

TEST_F(XmlFiles, FilesDeliverCdataAndInternalEntitiesAsText) {
    XmlReader reader(
        Write("a.xml", "<!DOCTYPE a [<!ENTITY who 'we'>]><a>\n<b>if &who; <![CDATA[< & >]]></b></a>"));
    EXPECT_EQ(Nodes(reader), "!a<a><b>'if we < & >'</b></a>");
}

TEST_F(XmlFiles, ADocumentNeverShowsAnotherFile) {
    const std::string secret = Write("secret.txt", "SECRET").string();
    Write("secret.dtd", "<!ENTITY fromDtd 'SECRET'><!ATTLIST a b CDATA 'SECRET'>");
    const std::string dtd = (folder_ / "secret.dtd").string();
    const std::string documents[] = {
        "<!DOCTYPE a [<!ENTITY e SYSTEM '" + secret + "'>]><a>1&e;2<c/></a>",
        "<!DOCTYPE a [<!ENTITY e SYSTEM 'file://" + secret + "'>]><a>1&e;2<c/></a>",
        "<!DOCTYPE a [<!ENTITY e SYSTEM 'secret.txt'>]><a>1&e;2<c/></a>",
        "<!DOCTYPE a [<!ENTITY % p SYSTEM '" + dtd + "'>%p;]><a>12<c/></a>",
        "<!DOCTYPE a SYSTEM '" + dtd + "'><a>12<c/></a>",
    };
    for (const std::string& document : documents) {
        XmlReader file(Write("a.xml", document));
        EXPECT_EQ(Nodes(file), "!a<a>'12'<c/></a>") << document;
        EXPECT_EQ(NodesOfText(document).find("SECRET"), std::string::npos) << document;
    }
}

TEST(XmlWriter, WritesWhatTheReaderReads) {
    XmlWriter writer;
    writer.StartElement("a");
    writer.WriteAttribute("xmlns:ghost", "urn:x y");
    writer.WriteAttribute("b", "Grüße <&>\"\n\t");
    writer.StartElement("FreeText");
    writer.WriteAttribute("c", "1");
    writer.WriteString(" <&> Grüße\r\n");
    writer.EndElement();
    writer.StartElement("open");
    const std::string document = writer.Finish();

    EXPECT_EQ(document,
              "<?xml version=\"1.0\"?>\n"
              "<a xmlns:ghost=\"urn:x%20y\" b=\"Grüße &lt;&amp;&gt;&quot;&#10;&#9;\">"
              "<FreeText xml:space=\"preserve\" c=\"1\"> &lt;&amp;&gt; Grüße&#13;\n</FreeText><open/></a>\n");
    EXPECT_EQ(NodesOfText(document), "<a><FreeText>' <&> Grüße\r\n'</FreeText><open/></a>");

    XmlReader reader(document);
    ASSERT_TRUE(reader.Read());
    EXPECT_EQ(reader.GetAttribute("b"), "Grüße <&>\"\n\t");
}

TEST(XmlWriter, ReplacesWhatXmlCannotHold) {
    const std::string text = std::string("\0", 1) + "\x01\x1f|\t\n\r\x7f|\xff|\uFFFE\uFFFF|\uFFFD|\U0001F600";
    const std::string replaced = "\uFFFD\uFFFD\uFFFD|\t\n\r\x7f|\uFFFD|\uFFFD\uFFFD|\uFFFD|\U0001F600";
    XmlWriter writer;
    writer.StartElement("a");
    writer.WriteAttribute("b", text);
    writer.WriteString(text);
    const std::string document = writer.Finish();

    XmlReader reader(document);
    ASSERT_TRUE(reader.Read());
    EXPECT_EQ(reader.GetAttribute("b"), replaced);
    ASSERT_TRUE(reader.Read());
    EXPECT_EQ(reader.ValueView(), replaced);
    EXPECT_TRUE(reader.Read());
    EXPECT_TRUE(reader.IsOpen());
}

}  // namespace
