#include "legacy/catalogue/help/html_page.h"

#include <gtest/gtest.h>

namespace Legacy {
namespace {

/// What `write` adds to an empty page.
template <class Write> std::string Written(Write write) {
    HtmlPage page("");
    const std::size_t start = HtmlPage(page).Finish().find("</BODY>");
    write(page);
    const std::string html = std::move(page).Finish();
    return html.substr(start, html.rfind("</BODY>") - start);
}

TEST(HtmlPage, EscapesAllButMarkup) {
    EXPECT_EQ(Written([](HtmlPage& page) { page.Write("A<B & C>D\nØ"); }), "A&lt;B &amp; C&gt;D<br>Ø");
    EXPECT_EQ(Written([](HtmlPage& page) { page.WriteMarkup("<i>&deg;</i>"); }), "<i>&deg;</i>");
    EXPECT_EQ(Written([](HtmlPage& page) {
                  page.WriteLink({HelpTopic::Set, "A.B", "1#2 %\"&/"}, "<1>");
              }),
              R"(<A HREF="../../A_B/set/1%232_%25%22&amp;_.html">&lt;1&gt;</A>)");
}

TEST(HtmlPage, FillsCellsUpByCharacters) {
    EXPECT_EQ(Written([](HtmlPage& page) {
                  page.WriteCell("KØGE", 4);
                  page.WriteCell("<>", 4);
                  page.WriteCell("longer than that", 4);
                  page.WriteLetter('\0');
                  page.WriteLetter('M');
              }),
              "KØGE  &lt;&gt;    longer than that   M  ");
}

TEST(HtmlPage, WrapsLongTexts) {
    const auto wrapped = [](std::string_view text) {
        return Written([&](HtmlPage& page) { page.WriteWrapped(text, 2); });
    };
    const std::string fifty = "12345678901234567890 2345678901234567890 234567890", word(60, 'x');
    EXPECT_EQ(wrapped(fifty), fifty);
    EXPECT_EQ(wrapped(fifty + " 2"), fifty + "  \n  2");
    EXPECT_EQ(wrapped(fifty + "1 2"), fifty.substr(0, 40) + "  \n  2345678901 2");
    EXPECT_EQ(wrapped("one\n\ntwo  \n"), "one\n  \n  two");
    EXPECT_EQ(wrapped("   " + word), word.substr(0, 50) + "  \n  " + word.substr(50));
    std::string letters;
    for (int i = 0; i < 51; ++i) letters += "Ø";
    EXPECT_EQ(wrapped(letters), letters.substr(0, 100) + "  \n  Ø");
}

}  // namespace
}  // namespace Legacy
