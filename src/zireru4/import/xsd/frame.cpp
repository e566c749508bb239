#include "zireru4/import/xsd/frame.h"

#include <stdexcept>
#include <utility>

#include "runtime/ascii.h"
#include "runtime/text_codec.h"

namespace XSD {
namespace {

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
    if (!Ascii::Trim(text).empty()) texts.emplace(std::move(name), std::move(text));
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

std::shared_ptr<Annotation> ReadAnnotation(XmlReader& reader) {
    auto annotation = std::make_shared<Annotation>();
    ForEachNode(reader, [&](std::string_view name) {
        if (name == "appinfo") annotation->appInfos.push_back(ReadAppInfo(reader));
    });
    return annotation;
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
