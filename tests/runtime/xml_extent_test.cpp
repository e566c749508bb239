#include "runtime/xml_extent.h"

#include <string>

#include <gtest/gtest.h>

namespace {

/// As a text of 16 or 32 bits a character.
std::string Widen(const std::string& text, std::size_t width, std::size_t place) {
    std::string wide;
    for (const char c : text) wide += std::string(width, '\0').replace(place, 1, 1, c);
    return wide;
}

TEST(XmlExtent, EndsBehindTheRootElement) {
    const std::string first = "<?xml version='1.0'?>";
    const std::string documents[] = {
        first + "<a><b c='>' d=\"'/>\"/><b>x</b></a>",
        first + "<?xml-style?><!-- </a> don't --><a><![CDATA[</a>]]><!--<a>--></a>",
        first + "<!DOCTYPE a SYSTEM '[<'><a/>",
    };
    for (const std::string& document : documents) {
        EXPECT_EQ(MeasureXml(document + "\" Regards</a>").root, document.size()) << document;
        for (const auto& [width, place] : {std::pair{2, 0}, {2, 1}, {4, 0}, {4, 3}}) {
            const std::string wide = Widen(document, width, place);
            EXPECT_EQ(MeasureXml(wide + "Regards").root, wide.size()) << document;
        }
    }
    for (const std::string open :
         {"<a><b></b>", "<!ENTITY % a 'b", "<a b='/>", "<!-- <a/>", "", "<a/", "</a"})
        EXPECT_EQ(MeasureXml(first + open).root, 0u) << open;
}

TEST(XmlExtent, StopsWhereAReaderWouldBeBusyForLong) {
    const auto tag = [](int attributes) {
        std::string text = "<a";
        for (int i = 0; i < attributes; ++i) text += " a" + std::to_string(i) + "='='";
        return text + ">" + std::string(5000, '=') + "</a>";
    };
    const std::string most(99'990, '>');
    const struct {
        std::string right, wrong;
    } cases[] = {
        {"<b><!--" + most + "<a>" + most + "--><![CDATA[" + most + "]]><?a " + most + "?><a b='" + most +
             "'/></b>",
         ""},
        {"<b>", "<!--<a>" + most + most + "--></b>"},
        {"<b>", "<![CDATA[" + most + "<a>" + most + "]]></b>"},
        {"<b>", "<?a " + most + most + "?></b>"},
        {"<b>", "<a b='" + most + most + "'/></b>"},
        {tag(1000), ""},
        {"<b>", tag(1001)},
        {"<b><!-- - -->", "<!-- -- --></b>"},
        {"<b/><!-- - -->\n", "<!-- -- -->"},
        {"<b/>", "<b/>"},
        {"<b>&amp;", "& &amp;</b>"},
        {"<b a='", "<b/>'/>"},
        {"<b><?xml-style?>", "<?xml version='1.0'?></b>"},
        {"<!-- don't -->", "<!DOCTYPE a [<!ENTITY b 'c'>]><a/>"},
        {"", "<?xml version='1.0' encoding='utf-7'?>+ADw-a/>"},
        {"<?xml-stylesheet href='minimap.xsl'?><b/>", ""},
        {"", "<?xml encoding='IBM037'" + std::string(1000, 'o') + "?>"},
    };
    for (const auto& c : cases) {
        const std::string text = c.right + c.wrong;
        const std::size_t tagOfValue = c.right.ends_with('\'') ? c.right.rfind('<') : c.right.size();
        const std::size_t readable = c.wrong.empty() ? text.size() : tagOfValue + 1;
        EXPECT_EQ(MeasureXml(text).readable, readable) << text.substr(0, 80);
        EXPECT_EQ(MeasureXml("\xFF\xFE" + Widen(text, 2, 0)).readable, 2 + 2 * readable)
            << text.substr(0, 80);
    }
    const auto declare = [](const std::string& text) {
        const std::string document =
            "<!DOCTYPE a [<!-- don't --><!ENTITY b '<&c;>'><!ENTITY % d \"" + text + "\">]><a/>";
        const std::size_t readable = MeasureXml(document, XmlDeclarations::Admitted).readable;
        return readable == document.size() ? "" : document.substr(0, readable);
    };
    EXPECT_EQ(declare("<!ELEMENT a ANY>"), "");
    for (const std::string& text : {std::string("&#37;e;&#37;e;"), std::string(1000, ' ')})
        EXPECT_TRUE(declare(text).ends_with("'><")) << declare(text);
}

TEST(XmlExtent, KnowsADocumentByItsFirstCharacters) {
    const std::string document = "<?xml version='1.0'?><a/>";
    for (const std::string& text : {document, Widen(document, 2, 0), Widen(document, 4, 2),
                                    "\xFF\xFE" + Widen(document, 2, 0), "\xFE\xFF" + Widen(document, 2, 1)}) {
        EXPECT_TRUE(BeginsAsXml(text)) << text;
    }
    // A binary message may begin so.
    EXPECT_FALSE(BeginsAsXml("\xFF\xFE" + Widen("<a/>", 2, 0)));
}

TEST(XmlExtent, FindsTheWantedDocument) {
    const std::string wanted = "<?xml version='1.0'?><b/>";
    const auto find = [&](const std::string& text) {
        return std::string(FindXmlDocument(text, [&](std::string_view found) { return found == wanted; }));
    };
    for (const std::string before :
         {"", "<?xm?> <", "<?xml version='1.0'?><a/>", "<?xml version='1.0'?><a>",
          "<?xml version='1.0'?><!DOCTYPE a [", "<?xmx?><?xmx?>", "SEE <?xml AND SO ON\n", "see <?xm\n",
          "<?xml version='1.0'?><a/> <?xm\n"}) {
        EXPECT_EQ(find(before + wanted + " Regards"), wanted) << before;
    }
    EXPECT_EQ(find("<?xml version='1.0'?><a/>"), "");
}

}  // namespace
