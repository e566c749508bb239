#include "legacy/catalogue/help/pages.h"

#include <algorithm>
#include <string>
#include <vector>

#include "legacy/catalogue/files/catalogue.h"
#include "legacy/catalogue/help/html_page.h"
#include "legacy/text/legacy_text.h"
#include "runtime/characters.h"

namespace Legacy {
namespace {

/// Texts of a catalogue that may hold markup have a break between their lines; empty ones drop out.
std::string WithBreaks(std::string_view text) {
    std::string result;
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (line.empty()) continue;
        if (!result.empty()) result += "<BR>";
        result += line;
    }
    return result;
}

/// The part between "{{" and "}}" is for hosts, which show it beside the field.
std::string WithoutExtract(std::string help) {
    const std::size_t start = help.find("{{");
    const std::size_t end = start == help.npos ? help.npos : help.find("}}", start + 2);
    if (end != help.npos) help.erase(start, end + 2 - start);
    return help;
}

/// What may stand in a field, with what it means where the catalogue says so.
struct LegalCode {
    std::string_view code, item = {}, explanation = {};
};
using LegalCodes = std::vector<LegalCode>;

/// A field with a template has none: its elements say what is legal.
LegalCodes CodesOf(const Model::Field& field, char kind) {
    LegalCodes codes;
    if (field.HasTemplate()) return codes;
    for (const Model::FieldCode& one : field.codes) {
        if (one.kind == kind) codes.push_back({one.code->code, one.code->item, one.code->explanation});
    }
    return codes;
}

class FieldPage {
public:
    FieldPage(const Catalogue& catalogue, const Model::Field& field)
        : catalogue_(catalogue), field_(field),
          page_(std::string(field.name) + " (class " + std::string(field.className) + ") Field") {}

    std::string Write() && {
        WriteTexts();
        WriteBasicRules();
        if (field_.format && field_.IsComposite()) WriteComponents();
        if (field_.format) page_.WriteSection("Remarks:", field_.format->remarks);
        if (field_.HasTemplate()) {
            WriteElements();
        } else if (!field_.IsComposite()) {
            WriteCodes("Range specifications:", CodesOf(field_, 'R'));
            WriteCodes("Legal values:", CodesOf(field_, 'V'));
        }
        if (field_.format) page_.WriteSection("Related documents:", field_.format->relatedDocuments);
        return std::move(page_).Finish();
    }

private:
    void WriteTexts() {
        const bool hasNumber = field_.id.View().find('/') != std::string_view::npos;
        if (field_.format && hasNumber) {
            page_.WriteMarkupSection("Definition:", WithBreaks(field_.format->definition));
        }
        page_.WriteMarkupSection("General help:", WithoutExtract(WithBreaks(field_.help)));
        page_.WriteMarkupSection("\nExplanation:", WithBreaks(field_.explanation));
    }

    void WriteBasicRules() {
        page_.WriteLine("Basic rules for field:");
        WriteFact("Field identifier . . . : " + std::string(field_.id));
        if (IsFreeTextField(field_.kind))
            WriteFact("Length . . . . . . . . : NO LIMITS");
        else
            WriteLength(field_.minimumLength, field_.maximumLength);
        WriteCharacters(field_.characterMask);
        page_.Break();
    }

    void WriteFact(const std::string& text) {
        page_.Write(text);
        page_.WriteMarkup("<BR>\n");
    }

    void WriteLength(std::uint32_t shortest, std::uint32_t longest) {
        WriteFact("Length . . . . . . . . : " + std::to_string(shortest) + ".." + std::to_string(longest));
    }

    void WriteCharacters(std::uint32_t mask) {
        const Model::Class* messageClass = catalogue_.Root().classes.Find(field_.className);
        const std::string letters =
            messageClass ? CharsOfMask(messageClass->characters, mask) : std::string();
        WriteFact("Characters classes . . : " + letters);
    }

    void WriteComponents() {
        page_.WriteLine("\nThe field consists of the following components:");
        for (const Model::Component& component : field_.format->components) {
            if (component.field) {
                page_.WriteLink(About(*component.field), std::string(component.field->name) + " (class " +
                                                             std::string(component.field->className) + ") ");
            } else {
                page_.Write(component.fieldId);
            }
            page_.Break();
        }
        page_.Break();
    }

    void WriteElements() {
        const bool isNumbered = field_.elements.size() > 1;
        if (isNumbered) page_.Write("\nThe field consists of the following components:");
        int number = 0;
        for (const Model::FieldElement& element : field_.elements) {
            if (isNumbered) {
                WriteFact("");
                WriteFact("Element no. " + std::to_string(++number));
                WriteLength(element.minimumLength, element.maximumLength);
                WriteCharacters(element.characterMask);
            }
            const bool hasRanges = element.legalValuesType == 'R' || element.legalValuesType == 'B';
            WriteCodes(hasRanges ? "Range specifications:" : "Legal values:", CodesOfElement(element));
        }
    }

    LegalCodes CodesOfElement(const Model::FieldElement& element) const {
        LegalCodes codes;
        for (const Store::Text& text : element.texts) {
            if (!element.HasValuesOfOthers()) {
                codes.push_back({text});
            } else if (const Model::Field* named = catalogue_.Root().fields.Find(text, field_.className)) {
                const LegalCodes own = CodesOf(*named, 'V');
                codes.insert(codes.end(), own.begin(), own.end());
            }
        }
        return codes;
    }

    void WriteCodes(std::string_view heading, const LegalCodes& codes) {
        if (codes.empty()) return;
        // One endless text does not widen the rows of all others.
        constexpr std::size_t kWidest = 250;
        std::size_t codeWidth = 4, itemWidth = 4;
        for (const LegalCode& one : codes) {
            codeWidth = std::min(std::max(codeWidth, CountCharacters(one.code)), kWidest);
            itemWidth = std::min(std::max(itemWidth, CountCharacters(one.item)), kWidest);
        }
        page_.Write(heading);
        page_.BeginTable();
        page_.BeginHeadings();
        page_.WriteCell("Code", codeWidth);
        page_.WriteCell("Item", itemWidth);
        page_.WriteCell("Explanation", 39);
        page_.EndRow();
        page_.EndHeadings();
        for (const LegalCode& one : codes) {
            page_.WriteCell(one.code, codeWidth);
            page_.WriteCell(one.item, itemWidth);
            page_.Write(TrimRight(one.explanation));
            page_.EndRow();
        }
        page_.EndTable();
    }

    const Catalogue& catalogue_;
    const Model::Field& field_;
    HtmlPage page_;
};

void WriteFieldPage(const Catalogue& catalogue, const Model::Field& field, PageStore& pages) {
    if (!pages.Has(About(field))) pages.Add(About(field), FieldPage(catalogue, field).Write());
}

}  // namespace

void WriteFieldPages(const Catalogue& catalogue, const Model::Field& field, PageStore& pages) {
    if (field.IsComposite() && field.format) {
        for (const Model::Component& component : field.format->components) {
            if (component.field) WriteFieldPage(catalogue, *component.field, pages);
        }
    }
    WriteFieldPage(catalogue, field, pages);
}

}  // namespace Legacy
