#include "legacy/catalogue/help/pages.h"

#include <algorithm>
#include <span>
#include <string>

#include "legacy/catalogue/help/html_page.h"

namespace Legacy {
namespace {

/// The fields that may stand at one position.
using Alternatives = std::span<const Model::Alternative>;

/// Cuts off those of the first position.
Alternatives TakePosition(Alternatives& fields) {
    const auto end = std::ranges::find_if(
        fields, [&](const auto& field) { return field.position != fields.front().position; });
    const Alternatives position(fields.begin(), end);
    fields = fields.subspan(position.size());
    return position;
}

Alternatives RepeatedFieldsOf(const Model::Set& set) {
    const Alternatives fields(set.alternatives.data(), set.alternatives.size());
    if (set.firstRepeated == 0) return {};
    const auto begin =
        std::ranges::find_if(fields, [&](const auto& field) { return field.position >= set.firstRepeated; });
    const auto end = std::find_if(begin, fields.end(),
                                  [&](const auto& field) { return field.position > set.lastRepeated; });
    return {begin, end};
}

HelpTopic AboutRepetition(const Model::Set& set) {
    return {HelpTopic::Repetition, set.className, set.id, RepeatedFieldsOf(set).front().position};
}

class FieldTable {
public:
    FieldTable(const Model::Set& set, HtmlPage& page)
        : set_(set), page_(page), isColumnar_(Model::LetterOfType(set) == 'C') {}

    /// The fields in `repeated` share a row with a link to their page.
    void Write(Alternatives fields, Alternatives repeated) {
        page_.BeginTable();
        WriteHeadings();
        while (!fields.empty()) {
            if (!repeated.empty() && fields.data() == repeated.data()) {
                WriteStart(std::to_string(fields.front().position) + ".", "", ' ', "", ' ');
                page_.WriteLink(AboutRepetition(set_), "Repetition");
                fields = fields.subspan(repeated.size());
            } else {
                WritePosition(TakePosition(fields));
            }
            page_.EndRow();
        }
        page_.EndTable();
    }

private:
    static constexpr std::size_t kNumber = 4, kLabel = 10, kLetter = 1, kDescriptor = 9;

    void WriteHeadings() {
        page_.BeginHeadings();
        page_.WriteCell("Pos", kNumber);
        page_.WriteCell("Label", kLabel);
        page_.WriteCell("Oc", kLetter);
        page_.WriteCell("Desc", kDescriptor);
        if (isColumnar_) page_.WriteCell("Ju", kLetter);
        page_.WriteCell("Name", 48);
        page_.EndHeadings();
        page_.EndRow();
    }

    /// All cells in front of the name.
    void WriteStart(std::string_view number, std::string_view label, char occurrence,
                    std::string_view descriptor, char justification) {
        page_.WriteCell(number, kNumber);
        page_.WriteCell(label, kLabel);
        page_.WriteLetter(occurrence);
        page_.WriteCell(descriptor, kDescriptor);
        if (isColumnar_) page_.WriteLetter(justification);
    }
    std::size_t NameColumn() const { return isColumnar_ ? 35 : 32; }

    void WritePosition(Alternatives fields) {
        const Model::Alternative& first = fields.front();
        const std::string number = std::to_string(first.position) + ".";
        const auto known = std::ranges::find(set_.positions, first.position, &Model::Position::position);
        const bool isKnown = known != set_.positions.end();
        const std::string_view help = isKnown ? TrimRight(known->help) : std::string_view();
        if (fields.size() == 1) {
            WriteStart(number, first.label, first.occurrence, first.descriptor, first.justification);
            WriteField(first);
            const bool isRowFull = !TrimRight(first.help).empty() || first.field->name.empty();
            if (!help.empty() && isRowFull) page_.BeginLine(NameColumn());
            page_.WriteWrapped(help, NameColumn());
            return;
        }
        WriteStart(number, isKnown ? known->label.View() : "", first.occurrence, "", ' ');
        page_.BeginLine(NameColumn());
        page_.WriteWrapped(help.empty() ? "One of the following alternatives:" : help, NameColumn());
        for (const Model::Alternative& field : fields) {
            page_.EndRow();
            WriteStart("", field.label, ' ', field.descriptor, field.justification);
            WriteField(field);
        }
    }

    void WriteField(const Model::Alternative& alternative) {
        const Model::Field& field = *alternative.field;
        page_.WriteLink(About(field),
                        std::string(field.name) + " (class " + std::string(field.className) + ") ");
        if (TrimRight(alternative.help).empty()) return;
        const std::size_t indent = NameColumn() + 1;  // tells it from help for the whole position
        page_.BeginLine(indent);
        page_.WriteWrapped(alternative.help, indent);
    }

    const Model::Set& set_;
    HtmlPage& page_;
    const bool isColumnar_;
};

std::string TitleStartOf(const Model::Set& set) {
    return std::string(set.id) + " (class " + std::string(set.className) + ") ";
}

}  // namespace

void WriteSetPage(const Model::Set& set, PageStore& pages) {
    if (pages.Has(About(set))) return;
    HtmlPage page(TitleStartOf(set) + "Set");
    page.WriteSection("General help:", set.help);
    page.WriteLine("The set consists of the following fields:");
    FieldTable(set, page).Write({set.alternatives.data(), set.alternatives.size()}, RepeatedFieldsOf(set));
    page.WriteSection("Structured Language Conditions:", set.plainConditions);
    page.WriteSection("Remarks:", set.remarks);
    if (!TrimRight(set.example).empty()) {
        page.WriteLine("Example:");
        page.WriteMarkup("<pre>");
        page.Write(TrimRight(set.example));
        page.WriteMarkup("</pre>");
        page.Break();
        page.Break();
    }
    page.WriteSection("Notes:", set.note);
    pages.Add(About(set), std::move(page).Finish());
}

void WriteRepetitionPage(const Model::Set& set, PageStore& pages) {
    const Alternatives repeated = RepeatedFieldsOf(set);
    if (repeated.empty()) return;
    const HelpTopic topic = AboutRepetition(set);
    if (pages.Has(topic)) return;
    HtmlPage page(TitleStartOf(set) + "Field " + std::to_string(topic.position) + " Repetition");
    page.WriteLine("The repetition consists of the following fields:");
    FieldTable(set, page).Write(repeated, {});
    pages.Add(topic, std::move(page).Finish());
}

}  // namespace Legacy
