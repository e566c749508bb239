#include "runtime/xml_extent.h"

#include <string>

#include <gtest/gtest.h>

namespace {

using Kind = XmlExtent::Kind;

/// As a text of 16 or 32 bits a character.
std::string Widen(const std::string& text, std::size_t width, std::size_t place) {
    std::string wide;
    for (const char c : text) wide += std::string(width, '\0').replace(place, 1, 1, c);
    return wide;
}

TEST(XmlExtent, EndsBehindTheRootElement) {
    const std::string first = "<?xml version='1.0'?>";
    const struct {
        std::string document, behind;
        Kind kind = Kind::Whole;
    } cases[] = {
        {first + "<a><b c='>' d=\"'/>\"/><b>x</b></a>", "</a> Regards"},
        {first + "<?xml-style?><!-- </a> don't --><a><![CDATA[</a>]]><!--<a>--></a>", "<a/>"},
        {first + "<!DOCTYPE a SYSTEM '['><a/>", "\""},
        {first + "<a><b></b>", first + "<a/>", Kind::Open},
        {first + "<a b='/>", "", Kind::Open},
        {first + "<!-- <a/>", "", Kind::Open},
        {"Regards", "", Kind::Open},
    };
    for (const auto& c : cases) {
        const XmlExtent extent = MeasureXml(c.document + c.behind);
        EXPECT_EQ(extent.kind, c.kind) << c.document;
        EXPECT_EQ(extent.end, c.document.size()) << c.document;
    }
    for (const auto& [width, place] : {std::pair{2, 0}, {2, 1}, {4, 0}, {4, 3}}) {
        const std::string wide = Widen(cases[0].document, width, place);
        EXPECT_EQ(MeasureXml(wide + "Regards").end, wide.size());
    }
}

TEST(XmlExtent, StopsWhereAReaderWouldBeBusyForLong) {
    const auto tag = [](int attributes) {
        std::string text = "<a";
        for (int i = 0; i < attributes; ++i) text += " a" + std::to_string(i) + "='='";
        return text + ">" + std::string(5000, '=') + "</a>";
    };
    EXPECT_EQ(MeasureXml(tag(1000)).kind, Kind::Whole);
    EXPECT_EQ(MeasureXml(tag(1001)).kind, Kind::Refused);
    EXPECT_EQ(MeasureXml("<?xml?>" + Widen(tag(1001), 1, 0)).kind, Kind::Refused);
    EXPECT_EQ(MeasureXml("\xFF\xFE" + Widen(tag(1001), 2, 0)).kind, Kind::Refused);

    const std::string declared = "<!DOCTYPE a [<!-- don't --><!ENTITY b '<c>'>]><a/>";
    EXPECT_EQ(MeasureXml(declared).kind, Kind::Refused);
    EXPECT_EQ(MeasureXml(declared, XmlDeclarations::Admitted).kind, Kind::Whole);
}

TEST(XmlExtent, FindsTheWantedDocument) {
    const std::string wanted = "<?xml version='1.0'?><b/>";
    const auto find = [&](const std::string& text) {
        return std::string(FindXmlDocument(text, [&](std::string_view found) { return found == wanted; }));
    };
    for (const std::string before : {"", "<?xm?> <", "<?xml version='1.0'?><a/>", "<?xml version='1.0'?><a>",
                                     "<?xml version='1.0'?><!DOCTYPE a [", "<?xmx?><?xmx?>"}) {
        EXPECT_EQ(find(before + wanted + " Regards"), wanted) << before;
    }
    EXPECT_EQ(find("<?xml version='1.0'?><a/>"), "");
}

}  // namespace
