#include "legacy/catalogue/help/html_page.h"

#include <algorithm>

#include "runtime/characters.h"
#include "runtime/text_codec.h"

namespace Legacy {
namespace {

std::string Escape(std::string_view text) {
    std::string html;
    for (const char c : text) {
        switch (c) {
        case '\n':
            html += "<br>";
            break;
        case '&':
            html += "&amp;";
            break;
        case '<':
            html += "&lt;";
            break;
        case '>':
            html += "&gt;";
            break;
        default:
            html += c;
        }
    }
    return html;
}

/// The beginning of the line that fits into a column, up to a blank where there is one.
std::string_view FirstPiece(std::string_view line) {
    constexpr std::size_t kWidth = 50;
    const std::string_view fitting = SubCharacters(line, 0, kWidth);
    if (fitting.size() == line.size()) return line;
    const std::size_t blank = line.rfind(' ', fitting.size());
    return blank == line.npos || blank < line.find_first_not_of(' ') ? fitting : line.substr(0, blank);
}

}  // namespace

HtmlPage::HtmlPage(std::string_view title) {
    html_ = "<HTML>\n<HEAD><TITLE>";
    Write(title);
    html_ += "</TITLE></HEAD>\n\n"
             "<META http-equiv=\"Content-Type\" content=\"text/html; charset=UTF-8\">\n\n"
             "<BODY style=\"font-family: 'Roboto', Arial, sans-serif;\">\n\n<P>\n\n<H2>";
    Write(title);
    html_ += "</H2>\n\n<P><HR><P>\n\n<P>\n";
}

std::string HtmlPage::Finish() && {
    return std::move(html_) + "</BODY>\n</HTML>\n";
}

void HtmlPage::Write(std::string_view text) {
    html_ += Escape(text);
}

void HtmlPage::WriteSection(std::string_view heading, std::string_view text) {
    WriteMarkupSection(heading, Escape(TrimRight(text)));
}

void HtmlPage::WriteMarkupSection(std::string_view heading, std::string_view markup) {
    markup = TrimRight(markup);
    if (markup.empty()) return;
    WriteLine(heading);
    WriteMarkup(markup);
    Break();
    Break();
}

/// All pages lie two folders below that of the catalogue.
void HtmlPage::WriteLink(const HelpTopic& topic, std::string_view text) {
    html_ += "<A HREF=\"../../";
    for (const char c : UriEscape(HelpFileOf(topic))) {
        if (c == '"')
            html_ += "%22";
        else
            Write({&c, 1});
    }
    html_ += "\">";
    Write(text);
    html_ += "</A>";
}

void HtmlPage::WriteCell(std::string_view text, std::size_t width) {
    Write(text);
    const std::size_t length = CountCharacters(text);
    html_.append(length < width + 2 ? width + 2 - length : 0, ' ');
}

void HtmlPage::WriteLetter(char letter) {
    WriteCell({&letter, letter == '\0' || letter == ' ' ? 0u : 1u}, 1);
}

void HtmlPage::WriteWrapped(std::string_view text, std::size_t indent) {
    for (text = TrimRight(text); !text.empty();) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        std::string_view line = TrimRight(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
        while (!line.empty()) {
            const std::string_view piece = FirstPiece(line);
            Write(piece);
            line.remove_prefix(piece.size());
            line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
            if (!line.empty()) BeginLine(indent);
        }
        if (!text.empty()) BeginLine(indent);
    }
}

std::string_view TrimRight(std::string_view text) {
    return text.substr(0, text.find_last_not_of(" \n") + 1);
}

}  // namespace Legacy
