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

constexpr std::size_t kColumnWidth = 50;

bool FitsColumn(std::string_view line) {
    return SubCharacters(line, 0, kColumnWidth).size() == line.size();
}

/// What fits of a longer line that does not begin with a blank, up to a blank where there is one.
std::string_view FirstPiece(std::string_view line) {
    const std::size_t fitting = SubCharacters(line, 0, kColumnWidth).size();
    const std::size_t blank = line.rfind(' ', fitting);
    return line.substr(0, blank == line.npos ? fitting : blank);
}

std::string_view TrimLeft(std::string_view line) {
    return line.substr(std::min(line.find_first_not_of(' '), line.size()));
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
        std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (!FitsColumn(line)) line = TrimLeft(line);
        while (!FitsColumn(line)) {
            const std::string_view piece = FirstPiece(line);
            WriteCell(piece, CountCharacters(piece));
            BeginLine(indent);
            line = TrimLeft(line.substr(piece.size()));
        }
        Write(line);
        if (!text.empty()) BeginLine(indent);
    }
}

std::string_view TrimRight(std::string_view text) {
    return text.substr(0, text.find_last_not_of(" \n") + 1);
}

}  // namespace Legacy
