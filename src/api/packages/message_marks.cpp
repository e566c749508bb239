#include "api/packages/message_marks.h"

#include <algorithm>
#include <map>

#include <boost/filesystem/operations.hpp>

#include "api/back_end/message_selection.h"
#include "api/dispatch/dispatcher.h"
#include "api/plain/catalogue_id.h"
#include "api/plain/record_state.h"
#include "runtime/ascii.h"
#include "runtime/files.h"
#include "runtime/regex.h"
#include "runtime/report.h"
#include "runtime/source_location.h"
#include "runtime/xml_reader.h"
#include "runtime/xml_writer.h"

namespace Dunex::Engine {

namespace {

constexpr char kList[] = "mtf_templates_unusable_for_creation_list";
constexpr char kUsable[] = "usable_template";
constexpr char kUnusable[] = "unusable_template";
constexpr char kDeleted[] = "deleted_template";

constexpr int kActiveState = static_cast<int>(RecordState::Active);
constexpr int kDeletedState = static_cast<int>(RecordState::Deleted);

/// How the file names a message; nothing stands between the texts.
std::string MarkKey(const MtfMfmLmcList& catalogue, const MtfMfmMessageTree& message) {
    return catalogue.zoroId + message.mtfId + message.className;
}

std::string Mark(const std::string& name, const std::string& key) {
    std::string mark = "<" + name + ">";
    AppendXmlText(mark, key);
    return mark + "</" + name + ">";
}

std::string MarksOf(const MtfMfmMessageTree& message, const std::string& key) {
    std::string marks;
    if (message.enabled == 'N') marks += Mark(kUnusable, key);
    if (message.enabled == 'Y') marks += Mark(kUsable, key);
    if (message.state == kDeletedState) marks += Mark(kDeleted, key);
    return marks;
}

/// The keys of each mark, without blanks around them.
using Marks = std::map<std::string, std::set<std::string>, std::less<>>;

/// False when the document cannot be read to its end.
bool ReadMarks(XmlReader& reader, Marks& marks) {
    while (reader.Read() && !reader.IsStartElement()) {
    }
    if (reader.IsOpen() && !reader.IsStartElementNamed(kList)) return false;
    std::string text;
    while (reader.Read()) {
        if (reader.IsStartElement()) {
            text.clear();
        } else if (reader.IsText()) {
            text += reader.ValueView();
        } else if (reader.IsEndElement()) {
            marks[std::string(reader.NameView())].emplace(Ascii::Trim(text));
        }
    }
    return reader.IsOpen();
}

Marks ReadMarks(const boost::filesystem::path& file) {
    Marks marks;
    XmlReader reader(file);
    if (ReadMarks(reader, marks)) return marks;
    // Names of messages may have a "&", which not everybody escapes.
    static const auto& bare = *new Regex("&(?!(?:amp|lt|gt|quot|apos|#[0-9]+|#x[0-9A-Fa-f]+);)");
    const std::string escaped = boost::regex_replace(ReadFileContents(file), bare, "&amp;");
    XmlReader again(escaped);
    if (!ReadMarks(again, marks))
        ReportError(Here(), "Not all marks of messages can be read: " + file.string());
    return marks;
}

/// True when that changes the message.
bool Apply(const Marks& marks, const std::string& key, bool isKnown, MtfMfmMessageTree& message) {
    const auto has = [&](const char* mark) {
        const auto found = marks.find(mark);
        return found != marks.end() && found->second.contains(std::string(Ascii::Trim(key)));
    };
    const auto before = std::pair(message.enabled, message.state);
    if (has(kUnusable)) message.enabled = 'N';
    if (has(kUsable)) message.enabled = 'Y';
    if (has(kDeleted) && !isKnown) message.state = kDeletedState;
    return before != std::pair(message.enabled, message.state);
}

}  // namespace

void ExportMessageMarks(const boost::filesystem::path& file, const std::vector<std::string>& messages,
                        const std::vector<std::string>& exportedCatalogues) {
    const auto catalogues = Dispatcher::Call()->GetAllZoroList();
    if (catalogues.status != 0) return;

    std::string text = std::string("<?xml version=\"1.0\"?>\n<") + kList +
                       " xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\">\n";
    for (const auto& catalogue : catalogues.result) {
        const std::string& id = catalogue->zoroId;
        const bool isLegacy = IsLegacyId(id);
        const bool isExported = isLegacy && std::ranges::count(exportedCatalogues, id) > 0;
        for (const auto& message : catalogue->messages) {
            const std::string key = MarkKey(*catalogue, *message);
            const bool isSelected = IsSelected(messages, id, message->mtfId, message->className);
            if (messages.empty() || (isSelected && (isExported || !isLegacy))) {
                text += MarksOf(*message, key);
            } else if (isExported) {
                text += message->state == kActiveState ? Mark(kDeleted, key) : MarksOf(*message, key);
            }
        }
    }
    WriteWholeFile(file, text + "</" + kList + ">");
}

/// Changes the lists as they are now: other hosts may have changed them since the import.
void ImportMessageMarks(const boost::filesystem::path& file, CatalogueList& imported,
                        const KnownMessages& known) {
    if (!is_regular_file(file)) return;
    const Marks marks = ReadMarks(file);
    if (marks.empty()) return;

    const auto present = Dispatcher::Call()->GetAllZoroList();
    CatalogueList changed;
    for (const auto& catalogue : present.result) {
        const auto entry =
            std::ranges::find(imported, catalogue->zoroId, [](const auto& found) { return found->zoroId; });
        if (entry == imported.end()) continue;
        *entry = catalogue;
        bool differs = false;
        for (const auto& message : catalogue->messages) {
            const bool isKnown = known.contains({message->className, message->mtfId});
            differs |= Apply(marks, MarkKey(*catalogue, *message), isKnown, *message);
        }
        if (differs) changed.push_back(catalogue);
    }
    if (changed.empty()) return;
    if (const int status = Dispatcher::Call()->SaveAllZoroList(changed); status != 0) {
        throw ZOLT::Exception(Here(), "Cannot save the marks of messages: " + std::to_string(status));
    }
}

}  // namespace Dunex::Engine
