#include "zireru4/import/xsd/frame.h"

#include <stdexcept>
#include <utility>

#include "runtime/ascii.h"
#include "runtime/text_codec.h"

namespace XSD {
namespace {

/// Formatters put texts on lines of their own, break long ones, and indent what follows. So a text begins and
/// ends with its words, and an indented line goes on with the one before, with one blank between them. A
/// break without indentation may be meant, and stays; so do blanks that stand at no break.
std::string WithoutLayout(std::string_view text) {
    constexpr std::string_view kSpace = " \t\r\n";
    std::string result;
    while (!text.empty()) {
        const std::string_view gap = text.substr(0, text.find_first_not_of(kSpace));
        text.remove_prefix(gap.size());
        if (gap.find('\n') == std::string_view::npos) {
            result += gap;
        } else if (!result.empty() && !text.empty()) {
            result += gap.back() == '\n' ? gap : " ";
        }
        const std::string_view word = text.substr(0, text.find_first_of(kSpace));
        text.remove_prefix(word.size());
        result += word;
    }
    return result;
}

/// Adds the text of the current element under its name, and those of the elements inside it under theirs.
void ReadTexts(XmlReader& reader, AppInfo& texts) {
    if (reader.IsEmptyElement()) return;
    std::string name(reader.LocalNameView());
    std::string text;
    const int depth = reader.GetDepth();
    while (reader.Read() && reader.GetDepth() > depth) {
        if (reader.IsText()) {
            text += reader.ValueView();  // in several pieces when a comment stands between them
        } else if (reader.IsStartElement()) {
            ReadTexts(reader, texts);
        }
    }
    if (!Ascii::Trim(text).empty()) texts.emplace(std::move(name), WithoutLayout(text));
}

AppInfo ReadAppInfo(XmlReader& reader) {
    AppInfo texts;
    ForEachNode(reader, [&](std::string_view) {
        if (reader.IsStartElement()) ReadTexts(reader, texts);
    });
    return texts;
}

}  // namespace

std::shared_ptr<Import> ReadImport(const XmlReader& reader) {
    auto import = std::make_shared<Import>();
    import->namespaceUri = reader.GetAttribute("namespace");
    import->schemaLocation = reader.GetAttribute("schemaLocation");
    return import;
}

void PassOver(XmlReader& reader) {
    if (reader.IsEmptyElement()) return;
    const int depth = reader.GetDepth();
    while (reader.Read() && reader.GetDepth() > depth) {
    }
}

void PassOverGroup(XmlReader& reader, PlacedErrors& errors) {
    Report(errors, "Groups of elements are not imported: '%s'",
           reader.GetAttribute("name") + reader.GetAttribute("ref"));
    PassOver(reader);
}

std::shared_ptr<Annotation> ReadAnnotation(XmlReader& reader, const std::shared_ptr<Annotation>& otherwise) {
    auto annotation = std::make_shared<Annotation>();
    ForEachNode(reader, [&](std::string_view name) {
        if (name == "appinfo") annotation->appInfos.push_back(ReadAppInfo(reader));
    });
    return annotation->appInfos.empty() ? otherwise : annotation;
}

std::string ReadUri(const XmlReader& reader, const std::string& attribute, PlacedErrors& errors) {
    std::string uri;
    try {
        uri = ValidUtf8(UriUnescape(reader.GetAttribute(attribute)));
    } catch (const std::runtime_error&) {
        errors.ReportAndThrow(Here(), "Malformed URI.");
    }
    return uri;
}

}  // namespace XSD
