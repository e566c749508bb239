#include "shared/templates/template_codec.h"

#include <algorithm>
#include <concepts>
#include <cstdlib>
#include <type_traits>

#include <boost/filesystem/operations.hpp>

#include "api/plain/catalogue_id.h"
#include "api/plain/entry_list.h"
#include "api/plain/ownership.h"
#include "api/tree/owned_tree.h"
#include "runtime/ascii.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/regex.h"
#include "runtime/source_location.h"
#include "runtime/text_codec.h"
#include "runtime/xml_writer.h"
#include "shared/message_xml/element.h"
#include "shared/message_xml/reader.h"
#include "shared/message_xml/writer.h"
#include "shared/templates/edition.h"
#include "shared/templates/elements.h"
#include "shared/templates/old_template.h"
#include "shared/templates/template_settings.h"
#include "shared/templates/translation.h"

namespace Shared {

using Dunex::Engine::MsgId;
using Dunex::Engine::MtfTemplate;
using Dunex::Engine::MtfTemplateFile;
using Dunex::Engine::OwnedTree;

namespace {

constexpr std::string_view kDeclaration = "<?xml version=\"1.0\"?>\n";
constexpr std::string_view kListStart =
    "<mtf_template_file_list xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\">";
constexpr std::string_view kListEnd = "</mtf_template_file_list>";
constexpr std::string_view kEntryStart = "<mtf_template_file>";
constexpr std::string_view kEntryEnd = "</mtf_template_file>";
// What stands behind the template of a stored file, where other readers pass over text: the number of each
// element of its message, and the edition that it was written for. Older engines know only the rows.
constexpr std::string_view kElements = "elements";
constexpr std::string_view kSets = "sets";
constexpr std::string_view kRows = "rows";
constexpr std::string_view kContents = "msg_contents";

// ---- Texts with references

/// A text with the characters for which references such as "&lt;" and "&#10;" stand in it.
std::string ResolveReferences(std::string_view text) {
    if (text.find('&') == text.npos) return std::string(text);
    static const auto& escaped = *new Regex("&amp;(amp|lt|gt|quot|apos|#[0-9]+|#x[0-9A-Fa-f]+);");
    std::string xml = "<text>";
    AppendXmlText(xml, text);
    try {
        return ReadXmlDocument(boost::regex_replace(xml, escaped, "&$1;") + "</text>").text;
    } catch (const ReadingFailed&) {  // there is no character of that number
        return std::string(text);
    }
}

// ---- Writing

/// With all angle brackets, as these files have always had them.
std::string Escape(std::string_view text) {
    std::string escaped;
    AppendXmlText(escaped, text, ">");
    return escaped;
}

void WriteElement(std::string_view name, std::string_view content, std::string& xml) {
    if (content.empty())
        xml.append("<").append(name).append("/>");
    else
        xml.append("<").append(name).append(">").append(content).append("</").append(name).append(">");
}

template <class Record> void WriteMembers(const Record& record, std::string& xml);

template <class Record, class T>
void WriteMember(const Element<Record, T>& element, const Record& record, std::string& xml) {
    const T& value = record.*element.member;
    if (element.written != When::Always && !value) return;
    std::string content;
    if constexpr (std::integral<T>) {
        content = std::to_string(value);
    } else if constexpr (std::is_same_v<T, char*>) {
        content = Escape(element.hasReferences ? ResolveReferences(TextOf(value)) : TextOf(value));
    } else {
        for (auto entry = value; entry; entry = entry->next) {
            std::string members;
            if constexpr (std::is_same_v<T, NUMBERED_TEXT_T*>) {
                WriteElement("index", std::to_string(entry->index), members);
                WriteElement(element.text, Escape(TextOf(entry->text)), members);
            } else {
                WriteMembers(*entry, members);
            }
            WriteElement(element.entry, members, content);
        }
    }
    WriteElement(element.name, content, xml);
}

template <class Record> void WriteMembers(const Record& record, std::string& xml) {
    std::apply([&](const auto&... element) { (WriteMember(element, record, xml), ...); }, elements<Record>);
}

std::string SettingsText(const MTF_TEMPLATE_SETTINGS_T* settings) {
    std::string xml;
    for (; settings; settings = settings->next) {
        std::string members;
        WriteMembers(*settings, members);
        WriteElement("element", members, xml);
    }
    return xml;
}

/// The beginning of an entry, up to the template in it.
std::string EntryHead(std::string_view name, std::string_view description) {
    std::string text(kEntryStart);
    if (!name.empty()) WriteElement("name", Escape(name), text);
    if (!description.empty()) WriteElement("description", Escape(description), text);
    return text;
}

// ---- Reading

std::uint32_t NumberIn(const XmlElement& element) {
    return static_cast<std::uint32_t>(std::strtoul(element.text.c_str(), nullptr, 10));
}

template <class Record> void ReadMembers(const XmlElement& xml, Record& record);

template <class Record, class T>
void ReadMember(const Element<Record, T>& element, const XmlElement& xml, Record& record) {
    T& value = record.*element.member;
    if constexpr (std::integral<T>) {
        value = NumberIn(xml);
    } else if constexpr (std::is_same_v<T, char*>) {
        value = NewTextOrNull(xml.text);
    } else {
        ListBuilder<std::remove_pointer_t<T>> entries;
        for (const XmlElement& inner : xml.inside) {
            if (inner.name != element.entry) continue;
            auto& entry = entries.Append();
            if constexpr (std::is_same_v<T, NUMBERED_TEXT_T*>) {
                entry.index = NumberIn(inner.At("index"));
                entry.text = NewTextOrNull(inner.At(element.text).text);
            } else {
                ReadMembers(inner, entry);
            }
        }
        value = entries.Take();
    }
}

template <class Record> void ReadMembers(const XmlElement& xml, Record& record) {
    std::apply([&](const auto&... element) { (ReadMember(element, xml.At(element.name), record), ...); },
               elements<Record>);
}

MsgId ReadMessageId(const XmlElement& element) {
    MsgId id{element.At("zoro_id").text, element.At("class_name").text, element.At("mtf_id").text};
    if (IsLegacyId(id.zoroId)) {
        id.zoroId = id.zoroId.substr(0, 10);
        id.className = id.className.substr(0, 10);
        id.mtfId = id.mtfId.substr(0, 50);
    }
    return id;
}

/// An entry without settings and message.
std::unique_ptr<MtfTemplateFile> ReadHead(const XmlElement& entry) {
    const XmlElement& stored = entry.At("mtf_template");
    MtfTemplate content;
    content.SetMessage(ReadMessageId(stored.At("msgid")));
    content.SetFlags(NumberIn(stored.At("flags")));
    content.SetCustomFile(stored.At("custom_file").text);
    return std::make_unique<MtfTemplateFile>(entry.At("name").text, entry.At("description").text, content);
}

/// Others are of an old binary form, which may begin with zeros. MayBeXml would pass over them.
bool IsXml(std::string_view text) {
    return Ascii::TrimLeft(text).starts_with('<');
}

/// Takes the next <mtf_template_file> element out of the text; empty when there is none.
std::string_view NextEntry(std::string_view& text) {
    const std::size_t begin = text.find(kEntryStart);
    const std::size_t end = begin == std::string_view::npos ? begin : text.find(kEntryEnd, begin);
    if (end == std::string_view::npos) return {};
    const std::string_view entry = text.substr(begin, end + kEntryEnd.size() - begin);
    text.remove_prefix(end + kEntryEnd.size());
    return entry;
}

/// Elements of a template file, inside another one.
XmlElement ReadElements(std::string_view text) {
    return ReadXmlDocument(std::string(kListStart).append(text).append(kListEnd));
}

/// What stands behind a template. That may be anything.
XmlElement ReadLists(std::string_view text) {
    try {
        return ReadElements(text);
    } catch (const ReadingFailed&) {
        return {};
    }
}

/// Where a template was stored for another edition of its message, brings the settings into the present one
/// and answers with the message there. `lists` is what stands behind the template.
std::optional<XmlElement> MoveToPresentEdition(const XmlElement& lists, const MessageView& view,
                                               Settings& settings, const XmlElement& message) {
    std::string former = lists.At(kSets).text;
    if (former.empty()) {  // of an older engine, which names things by the numbers and names of its edition
        former = lists.At(kRows).text;
        if (former.empty()) return std::nullopt;
        std::ranges::replace(former, ' ', '\n');
        former.insert(0, kSpecialSets, '\n');
    }
    const std::string present = DescribeEdition(view);
    if (former == present) return std::nullopt;
    const EditionChange change(former, present);
    change.Renumber(settings);
    return Translate(message, lists.At(kElements).text, change, view);
}

/// Throws ReadingFailed when the text is no template.
std::unique_ptr<MtfTemplateFile> ReadEntry(std::string_view text, std::string_view behind,
                                           const FindView& find, bool leaveOutUnknown) {
    const XmlElement root = ReadElements(text);
    const XmlElement &entry = root.inside.front(), &stored = entry.At("mtf_template");
    std::unique_ptr<MtfTemplateFile> read = ReadHead(entry);
    MtfTemplate& content = read->content;
    Settings settings;
    for (const XmlElement& element : stored.At("settings").inside) {
        if (element.name != "element") continue;
        settings.emplace_back(NewZeroed<MTF_TEMPLATE_SETTINGS_T>());
        ReadMembers(element, *settings.back());
    }

    const MessageView view = find(content.GetMessage());
    const XmlElement& message = stored.At(kContents);
    std::optional<XmlElement> moved;
    if (view.index) moved = MoveToPresentEdition(ReadLists(behind), view, settings, message);
    AddInOrder(content, std::move(settings));
    if (message.IsEmpty()) return read;
    if (!view.index) throw ReadingFailed{-1};
    const XmlReadOptions options{
        .buildComponents = bool(view.split), .isDraft = true, .leaveOutUnknown = leaveOutUnknown || moved};
    content.SetTree(ReadXmlMessage(view, moved ? *moved : message, options).get());
    return read;
}

std::unique_ptr<MtfTemplateFile> ReadEntries(std::string_view text, const FindView& find,
                                             bool leaveOutUnknown) {
    text = WithoutByteOrderMark(text);
    if (Ascii::Trim(text).empty()) return nullptr;
    if (!IsXml(text)) return ReadOldTemplates(text);

    Dunex::Engine::EntryListBuilder<MtfTemplateFile> entries;
    text = text.substr(0, text.find(kListEnd));
    for (std::string_view next = NextEntry(text); !next.empty(); next = NextEntry(text)) {
        try {
            entries.Append(ReadEntry(next, text.substr(0, text.find(kEntryStart)), find, leaveOutUnknown));
        } catch (const ReadingFailed& failure) {
            Log_WriteAt(Here(), "Zoro_ParseTemplate failed, could not parse XML template: %d",
                        failure.status);
        }
    }
    return entries.Take();
}

}  // namespace

std::optional<std::string> FormatTemplateEntry(const MtfTemplateFile& entry, const MessageView& view,
                                               std::string* elements) {
    const MtfTemplate& content = entry.content;
    const OwnedTree tree(content.GetTree());
    if (!view.index) return std::nullopt;

    std::string contents;
    const XmlWriteOptions options{.allFields = true, .isDraft = true, .elements = elements};
    if (tree && WriteXmlBody(view, tree.get(), nullptr, options, contents) != 0) return std::nullopt;

    std::string id;
    WriteElement("zoro_id", Escape(view.index->catalogueId), id);
    WriteElement("class_name", Escape(view.index->className), id);
    WriteElement("mtf_id", Escape(content.GetMessage().mtfId), id);

    std::string inside;
    WriteElement("msgid", id, inside);
    WriteElement("flags", std::to_string(content.GetFlags()), inside);
    WriteElement("settings", SettingsText(content.GetSettings()), inside);
    WriteElement("custom_file", Escape(content.GetCustomFile()), inside);
    if (!contents.empty()) WriteElement(kContents, contents, inside);

    std::string text = EntryHead(entry.name, entry.description);
    WriteElement("mtf_template", inside, text);
    text.append(kEntryEnd).append("\n");
    return text;
}

void RenameTemplate(const boost::filesystem::path& file, std::string_view name,
                    std::string_view description) {
    if (!is_regular_file(file)) return;
    const std::string text = ReadFileContents(file);
    const std::size_t entry = text.find(kEntryStart), content = text.find("<mtf_template>");
    if (entry == text.npos || content == text.npos || content < entry) return;  // an old one
    WriteWholeFile(file, text.substr(0, entry) + EntryHead(name, description) + text.substr(content));
}

std::string TemplateFileText(std::string_view elements) {
    std::string text(kDeclaration);
    return text.append(kListStart).append("\n").append(elements).append(kListEnd);
}

std::unique_ptr<MtfTemplateFile> ParseTemplates(std::string_view text, const FindView& find) {
    return ReadEntries(text, find, false);
}

std::optional<std::string> StoredTemplateText(const MtfTemplateFile& entry, const MessageView& view) {
    std::string elements;
    std::optional<std::string> text = FormatTemplateEntry(entry, view, &elements);
    if (!text) return std::nullopt;
    if (!elements.empty() || entry.content.GetSettings()) {
        WriteElement(kElements, elements, *text);
        WriteElement(kSets, Escape(DescribeEdition(view)), *text);
        WriteElement(kRows, Escape(RowsOf(*view.index)), *text);  // last, as older engines look for them
    }
    return TemplateFileText(*text);
}

std::unique_ptr<MtfTemplate> ReadStoredTemplate(std::string_view text, const MessageView& view) {
    const auto entries = ReadEntries(
        text, [&](const MsgId&) { return view; }, true);
    return entries ? std::make_unique<MtfTemplate>(entries->content) : nullptr;
}

std::unique_ptr<MtfTemplateFile> ReadTemplateHead(const boost::filesystem::path& file) try {
    const std::string content = ReadFileContents(file);
    std::string_view text = WithoutByteOrderMark(content);
    if (!IsXml(text)) return ReadOldTemplates(text);
    const std::string_view entry = NextEntry(text);
    return entry.empty() ? nullptr : ReadHead(ReadElements(entry).inside.front());
} catch (const ReadingFailed&) {
    return nullptr;
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "Cannot read the template %s: %s", file.c_str(), failure.what());
    return nullptr;
}

}  // namespace Shared
