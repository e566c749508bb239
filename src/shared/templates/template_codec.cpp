#include "shared/templates/template_codec.h"

#include <algorithm>
#include <concepts>
#include <cstdlib>
#include <type_traits>

#include <boost/filesystem/operations.hpp>
#include <unicode/utf8.h>

#include "api/plain/catalogue_id.h"
#include "api/plain/entry_list.h"
#include "api/plain/ownership.h"
#include "api/tree/owned_tree.h"
#include "runtime/ascii.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/source_location.h"
#include "runtime/text_codec.h"
#include "runtime/xml_reader.h"
#include "runtime/xml_writer.h"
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
constexpr std::string_view kContentsStart = "<msg_contents>";
constexpr std::string_view kContentsEnd = "</msg_contents>";

// ---- Texts with references

/// The character that a reference such as "&lt;" or "&#10;" names; 0 when it is none.
UChar32 CharacterOf(std::string_view reference) {
    constexpr std::pair<std::string_view, char> kNames[] = {
        {"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}};
    for (const auto& [name, character] : kNames) {
        if (reference == name) return character;
    }
    if (!reference.starts_with('#')) return 0;
    reference.remove_prefix(1);
    const bool isHexadecimal = reference.starts_with('x');
    if (isHexadecimal) reference.remove_prefix(1);
    const std::string digits(reference);
    if (digits.empty() || !std::isxdigit(static_cast<unsigned char>(digits.front()))) return 0;
    char* end = nullptr;
    const unsigned long number = std::strtoul(digits.c_str(), &end, isHexadecimal ? 16 : 10);
    return *end == '\0' && number <= 0x10FFFF ? static_cast<UChar32>(number) : 0;
}

std::string ResolveReferences(std::string_view text) {
    std::string resolved;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const std::size_t end = text[i] == '&' ? text.find(';', i) : std::string_view::npos;
        const UChar32 character =
            end == std::string_view::npos || end - i > 10 ? 0 : CharacterOf(text.substr(i + 1, end - i - 1));
        if (character == 0) {
            resolved += text[i];
            continue;
        }
        char bytes[U8_MAX_LENGTH];
        std::int32_t length = 0;
        UBool failed = false;
        U8_APPEND(reinterpret_cast<std::uint8_t*>(bytes), length, U8_MAX_LENGTH, character, failed);
        if (!failed) resolved.append(bytes, static_cast<std::size_t>(length));
        i = end;
    }
    return resolved;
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

/// Calls visit() at each element inside the one at which the reader stands. What is not read there is passed
/// over.
template <class Visit> void ForEachElement(XmlReader& reader, Visit visit) {
    if (reader.IsEmptyElement()) return;
    const int depth = reader.GetDepth();
    while (reader.Read() && reader.GetDepth() > depth) {
        if (reader.IsStartElement() && reader.GetDepth() == depth + 1) visit();
    }
}

std::string ReadText(XmlReader& reader) {
    std::string text;
    if (reader.IsEmptyElement()) return text;
    const int depth = reader.GetDepth();
    while (reader.Read() && reader.GetDepth() > depth) {
        const bool isText = !reader.IsStartElement() && !reader.IsEndElement() && !reader.IsComment() &&
                            !reader.IsProcessingInstruction();
        if (isText && reader.GetDepth() == depth + 1) text += reader.ValueView();
    }
    return text;
}

std::uint32_t ReadNumber(XmlReader& reader) {
    return static_cast<std::uint32_t>(std::strtoul(ReadText(reader).c_str(), nullptr, 10));
}

template <class Record> void ReadMembers(XmlReader& reader, Record& record);

void ReadNumberedText(XmlReader& reader, std::string_view textName, NUMBERED_TEXT_T& entry) {
    ForEachElement(reader, [&] {
        if (reader.NameView() == "index") {
            entry.index = ReadNumber(reader);
        } else if (reader.NameView() == textName) {
            ReleaseAll(entry.text);
            entry.text = nullptr;
            entry.text = NewTextOrNull(ReadText(reader));
        }
    });
}

template <class Record, class T>
void ReadMember(const Element<Record, T>& element, XmlReader& reader, Record& record) {
    T& value = record.*element.member;
    if constexpr (std::integral<T>) {
        value = ReadNumber(reader);
    } else {
        ReleaseAll(std::exchange(value, nullptr));  // whoever repeats an element means the last one
        if constexpr (std::is_same_v<T, char*>) {
            value = NewTextOrNull(ReadText(reader));
        } else {
            ListBuilder<std::remove_pointer_t<T>> entries;
            ForEachElement(reader, [&] {
                if (reader.NameView() != element.entry) return;
                auto& entry = entries.Append();
                if constexpr (std::is_same_v<T, NUMBERED_TEXT_T*>)
                    ReadNumberedText(reader, element.text, entry);
                else
                    ReadMembers(reader, entry);
            });
            value = entries.Take();
        }
    }
}

template <class Record> void ReadMembers(XmlReader& reader, Record& record) {
    ForEachElement(reader, [&] {
        const std::string name(reader.NameView());
        std::apply(
            [&](const auto&... element) {
                (void)((element.name == name && (ReadMember(element, reader, record), true)) || ...);
            },
            elements<Record>);
    });
}

MsgId ReadMessageId(XmlReader& reader) {
    MsgId id;
    ForEachElement(reader, [&] {
        if (reader.NameView() == "zoro_id")
            id.zoroId = ReadText(reader);
        else if (reader.NameView() == "class_name")
            id.className = ReadText(reader);
        else if (reader.NameView() == "mtf_id")
            id.mtfId = ReadText(reader);
    });
    if (IsLegacyId(id.zoroId)) {
        id.zoroId = id.zoroId.substr(0, 10);
        id.className = id.className.substr(0, 10);
        id.mtfId = id.mtfId.substr(0, 50);
    }
    return id;
}

using Settings = Owned<MTF_TEMPLATE_SETTINGS_T>;

void ReadTemplate(XmlReader& reader, MtfTemplate& content, Settings& settings) {
    ForEachElement(reader, [&] {
        if (reader.NameView() == "msgid") {
            content.SetMessage(ReadMessageId(reader));
        } else if (reader.NameView() == "flags") {
            content.SetFlags(ReadNumber(reader));
        } else if (reader.NameView() == "custom_file") {
            content.SetCustomFile(ReadText(reader));
        } else if (reader.NameView() == "settings") {
            ListBuilder<MTF_TEMPLATE_SETTINGS_T> sets;
            ForEachElement(reader, [&] {
                if (reader.NameView() == "element") ReadMembers(reader, sets.Append());
            });
            settings.reset(sets.Take());
        }
    });
}

/// A message without its tags as a document.
std::string DocumentOf(std::string_view contents) {
    std::string document = "<msg_contents xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\">";
    return document.append(contents).append(kContentsEnd);
}

/// An element of a template file. The message inside it is a document of its own; empty when there is none.
struct EntryText {
    std::string entry, document;
};

std::optional<EntryText> CutContents(std::string_view text) {
    const std::size_t begin = text.find(kContentsStart), inside = begin + kContentsStart.size();
    if (begin == std::string_view::npos) return EntryText{std::string(text), {}};
    const std::size_t end = text.find(kContentsEnd, begin);
    if (end == std::string_view::npos) return std::nullopt;
    return EntryText{std::string(text.substr(0, begin)).append(text.substr(end + kContentsEnd.size())),
                     DocumentOf(text.substr(inside, end - inside))};
}

/// An entry without its message, and the settings that it will have. Null, with a line in the log, when the
/// text is no template.
std::unique_ptr<MtfTemplateFile> ReadEntry(const std::string& text, Settings& settings) {
    std::string name, description;
    MtfTemplate content;
    XmlReader reader(text, XmlNodes::Everything);
    if (reader.Read() && reader.IsStartElementNamed("mtf_template_file")) {
        ForEachElement(reader, [&] {
            if (reader.NameView() == "name")
                name = ReadText(reader);
            else if (reader.NameView() == "description")
                description = ReadText(reader);
            else if (reader.NameView() == "mtf_template")
                ReadTemplate(reader, content, settings);
        });
        while (reader.Read()) {
        }
        if (reader.IsOpen()) return std::make_unique<MtfTemplateFile>(name, description, content);
    }
    Log_WriteAt(Here(), "Zoro_ParseTemplate failed, could not parse XML template");
    return nullptr;
}

bool ReadContents(const std::string& document, const MessageView& view, bool leaveOutUnknown,
                  MtfTemplate& content) {
    int status = -1;
    if (view.index && view.names) {
        OwnedTree tree;
        const XmlReadOptions options{
            .buildComponents = bool(view.split), .isDraft = true, .leaveOutUnknown = leaveOutUnknown};
        status = ReadXmlMessage(view, document, options, tree);
        content.SetTree(tree.get());
    }
    if (status != 0) Log_WriteAt(Here(), "Zoro_ParseTemplate failed, could not parse parsetree: %d", status);
    return status == 0;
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

/// The text of an element behind an entry.
std::string ReadList(std::string_view text, std::string_view name) {
    const std::string start = "<" + std::string(name) + ">", end = "</" + std::string(name) + ">";
    const std::size_t begin = text.find(start), last = text.find(end);
    if (begin == text.npos || last == text.npos || last < begin) return {};
    XmlReader reader(text.substr(begin, last + end.size() - begin), XmlNodes::Everything);
    return reader.Read() ? ReadText(reader) : std::string();
}

/// Brings a template that was stored for another edition of its message into the present one. `lists` is what
/// stands behind it. Answers whether the document is another one now.
bool MoveToPresentEdition(std::string_view lists, const MessageView& view, Settings& settings,
                          std::string& document) {
    std::string former = ReadList(lists, kSets);
    if (former.empty()) {  // of an older engine, which names things by the numbers and names of its edition
        former = ReadList(lists, kRows);
        if (former.empty()) return false;
        std::ranges::replace(former, ' ', '\n');
        former.insert(0, kSpecialSets, '\n');
    }
    const std::string present = DescribeEdition(view);
    if (former == present) return false;
    const EditionChange change(former, present);
    change.Renumber(settings);
    if (document.empty()) return false;
    const auto translated = Translate(document, ReadList(lists, kElements), change, view);
    if (translated) document = DocumentOf(*translated);
    return translated.has_value();
}

std::unique_ptr<MtfTemplateFile> ReadEntries(std::string_view text, const FindView& find,
                                             bool leaveOutUnknown) {
    text = WithoutByteOrderMark(text);
    if (Ascii::Trim(text).empty()) return nullptr;
    if (!IsXml(text)) return ReadOldTemplates(text);

    Dunex::Engine::EntryListBuilder<MtfTemplateFile> entries;
    text = text.substr(0, text.find(kListEnd));
    for (std::string_view next = NextEntry(text); !next.empty(); next = NextEntry(text)) {
        std::optional<EntryText> cut = CutContents(next);
        if (!cut) {
            Log_WriteAt(Here(), "Zoro_ParseTemplate failed, the message in a template has no end");
            continue;
        }
        Settings settings;
        std::unique_ptr<MtfTemplateFile> entry = ReadEntry(cut->entry, settings);
        if (!entry) continue;
        MtfTemplate& content = entry->content;
        const MessageView view = find(content.GetMessage());
        std::string& document = cut->document;
        const std::string_view lists = text.substr(0, text.find(kEntryStart));
        const bool hasMoved =
            view.index && view.names && MoveToPresentEdition(lists, view, settings, document);
        AddInOrder(content, settings.release());
        if (document.empty() || ReadContents(document, view, leaveOutUnknown || hasMoved, content))
            entries.Append(std::move(entry));
    }
    return entries.Take();
}

}  // namespace

std::optional<std::string> FormatTemplateEntry(const MtfTemplateFile& entry, const MessageView& view,
                                               std::string* elements) {
    const MtfTemplate& content = entry.content;
    const OwnedTree tree(content.GetTree());
    if (!view.index || (tree && !view.names)) return std::nullopt;

    std::string contents;
    const XmlWriteOptions options{
        .allFields = true, .keepAlternatives = true, .compositesAsValue = true, .elements = elements};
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
    if (!contents.empty()) WriteElement("msg_contents", contents, inside);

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

std::optional<TemplateHead> ReadTemplateHead(std::string_view text) {
    text = WithoutByteOrderMark(text);
    std::unique_ptr<MtfTemplateFile> entry;
    if (IsXml(text)) {
        const std::optional<EntryText> cut = CutContents(NextEntry(text));
        Settings settings;
        if (cut && !cut->entry.empty()) entry = ReadEntry(cut->entry, settings);
    } else if (!text.empty()) {
        entry = ReadOldTemplates(text);
    }
    if (!entry) return std::nullopt;
    return TemplateHead{entry->content.GetMessage(), entry->name, entry->description};
}

}  // namespace Shared
