#include "legacy/catalogue/help/pages.h"

#include <algorithm>
#include <string>

#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/help/html_page.h"

namespace Legacy {
namespace {

constexpr std::size_t kNumber = 4, kLabel = 10, kLevel = 7, kLetter = 1;
constexpr std::size_t kNameColumn = kNumber + kLabel + kLevel + 2 * kLetter + 5 * 2;

/// What the message calls a set, by the value that it forces on the first field. `row` counts the bounds of
/// segments, too.
std::string_view UseOf(const MESSAGE_DEFINITION_T& definition, int row) {
    constexpr std::string_view kVariables[] = {"MTF_ID", "MFS_NAME", "Month", "MONTH_NAME"};
    for (const MESSAGE_DEFAULTS_T* known = definition.defaults; known; known = known->next) {
        if (known->set_number != row || known->field_number != 1 || known->operator_code != '!') continue;
        const std::string_view value = known->value ? known->value : "";
        if (std::ranges::find(kVariables, value) == std::end(kVariables)) return value;
    }
    return {};
}

void WriteSetLink(const Catalogue& catalogue, const Model::Row& row, std::string_view use, HtmlPage& page) {
    const std::string id(row.set->id), ofClass = "class " + std::string(row.set->className) + ") ";
    const std::string text = use.empty() ? id + " (" + ofClass : std::string(use) + " (" + id + " " + ofClass;
    if (FindSetDefinition(catalogue, *row.set))
        page.WriteLink(About(*row.set), text);
    else
        page.Write(text);
}

void WriteRow(const Catalogue& catalogue, int number, const Model::Row& row, const MESSAGE_AUTOMAT_T& entry,
              std::string_view use, HtmlPage& page) {
    const std::string_view marks = entry.marks;
    page.WriteCell(std::to_string(number) + ".", kNumber);
    page.WriteCell(row.label, kLabel);
    page.WriteCell(marks.substr(0, marks.find(' ')), kLevel);
    page.WriteLetter(entry.flags & kRepeats ? '*' : ' ');
    page.WriteLetter(row.occurrence);
    WriteSetLink(catalogue, row, use, page);
    if (!TrimRight(row.help).empty()) {
        page.BeginLine(kNameColumn);
        page.WriteWrapped(row.help, kNameColumn);
    }
    page.EndRow();
}

void WriteSets(const Catalogue& catalogue, const Model::Class& messageClass, const Model::Message& message,
               const MESSAGE_DEFINITION_T& definition, HtmlPage& page) {
    page.BeginTable();
    page.BeginHeadings();
    page.WriteCell("Pos", kNumber);
    page.WriteCell("Label", kLabel);
    page.WriteCell("Level", kLevel);
    page.WriteCell("Re", kLetter);
    page.WriteCell("Oc", kLetter);
    page.WriteCell("Name", 32);
    page.EndHeadings();
    page.EndRow();

    int number = 0, rowNumber = 0;
    const MESSAGE_AUTOMAT_T* entry = definition.sets;
    for (const auto* rows : {&messageClass.rows, &message.rows}) {
        for (const Model::Row& row : *rows) {
            const std::string_view use = UseOf(definition, ++rowNumber);
            const bool isSet =
                !(entry->flags & (kSegmentStart | kSegmentEnd)) && row.id != kUnrecognisedSetName;
            if (isSet) WriteRow(catalogue, ++number, row, *entry, use, page);
            entry = entry->next;
        }
    }
    page.EndTable();
    page.WriteMarkup("<P>\n\n");
}

void WriteConditions(std::string_view ofClass, std::string_view ofMessage, HtmlPage& page) {
    if (ofClass.empty() && ofMessage.empty()) return;
    page.WriteLine("Structured Language Conditions:");
    if (!ofClass.empty()) page.WriteLine(ofClass);
    if (!ofMessage.empty()) page.WriteLine(ofMessage);
    page.Break();
}

}  // namespace

void WriteMessagePage(const Catalogue& catalogue, const Model::Class& messageClass,
                      const Model::Message& message, const MESSAGE_DEFINITION_T& definition,
                      PageStore& pages) {
    HtmlPage page(std::string(message.id) + " (class " + std::string(messageClass.name) + ") Message");
    page.WriteSection("Purpose:", message.purpose);
    page.WriteSection("General help:", message.help);
    page.WriteLine("The message consists of the following sets:");
    WriteSets(catalogue, messageClass, message, definition, page);

    WriteConditions(TrimRight(messageClass.plainConditions), TrimRight(message.plainConditions), page);
    page.WriteSection("Remarks:", message.remarks);
    page.WriteSection("Notes:", message.notes);
    page.WriteSection("Sponsors:", message.sponsors);
    if (!message.relatedDocuments.empty()) {
        page.WriteLine("Related documents:");
        page.Write(message.relatedDocuments);
    }
    pages.Add({HelpTopic::Message, messageClass.name, message.id}, std::move(page).Finish());
}

}  // namespace Legacy
