#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "legacy/catalogue/help/topic.h"

namespace Legacy {

/// Composes a help page. Texts go in escaped, with a break for each line feed.
///
/// Tables are preformatted text. A cell is as wide as it is told and two blanks more; longer texts are not
/// cut.
class HtmlPage {
public:
    explicit HtmlPage(std::string_view title);
    std::string Finish() &&;

    void Write(std::string_view text);
    /// Goes in as it is.
    void WriteMarkup(std::string_view markup) { html_ += markup; }
    void Break() { html_ += "<BR>\n\n"; }
    void WriteLine(std::string_view text) {
        Write(text);
        Break();
    }
    /// A text below its heading; nothing when the text is blank.
    void WriteSection(std::string_view heading, std::string_view text);
    /// The same for a text that may hold markup.
    void WriteMarkupSection(std::string_view heading, std::string_view markup);
    /// To the page about the topic.
    void WriteLink(const HelpTopic& topic, std::string_view text);

    void BeginTable() { html_ += "<pre>\n"; }
    void EndTable() { html_ += "</pre>\n"; }
    void BeginHeadings() { html_ += "<u>"; }
    void EndHeadings() { html_ += "</u>"; }
    void WriteCell(std::string_view text, std::size_t width);
    /// A cell of width 1, empty for a blank.
    void WriteLetter(char letter);
    void EndRow() { html_ += '\n'; }
    /// Ends the line and begins another one further right.
    void BeginLine(std::size_t indent) { (html_ += '\n').append(indent, ' '); }
    /// A long text in lines of at most 50 characters, the first of which has begun. Where a line is cut, it
    /// is a cell of its own.
    void WriteWrapped(std::string_view text, std::size_t indent);

private:
    std::string html_;
};

/// Without blanks and line feeds at the end.
std::string_view TrimRight(std::string_view text);

}  // namespace Legacy
