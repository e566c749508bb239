#include "legacy/catalogue/mission/mission_reader.h"

#include <algorithm>
#include <cstdlib>

#include "legacy/catalogue/mission/filled_columns.h"
#include "legacy/catalogue/mission/record_reader.h"
#include "runtime/characters.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/text_codec.h"

namespace Legacy::Mission {
namespace {

constexpr std::size_t kLongestMessageId = 20;

/// Of classes that set no limit. No line is that long, and hosts may reserve so many characters for one.
constexpr std::int32_t kLongestLine = 1'000'000;

std::string ReadFile(const boost::filesystem::path& folder, const std::string& name) {
    const boost::filesystem::path file = FindMissionFile(folder, name);
    if (file.empty()) throw MissionFileError(name + " is missing in " + folder.string());
    try {
        const std::string content = ReadFileContents(file);
        return std::string(WithoutByteOrderMark(content));
    } catch (const std::exception& error) {
        throw MissionFileError(error.what());
    }
}

/// Takes one line off the text. A last line without a line feed is none.
std::string TakeLine(std::string& text) {
    const std::size_t end = text.find('\n');
    if (end == text.npos) throw MissionFileError("ZOLTDEF.ID has fewer than five lines");
    std::string line = text.substr(0, end);
    text.erase(0, end + 1);
    std::erase(line, '\r');
    CutBlanks(line);
    return DecodeText(std::move(line));
}

/// Fills in the identity and returns the version of the records.
int ReadIdentity(const boost::filesystem::path& folder, File& file) {
    std::string text = ReadFile(folder, "ZOLTDEF.ID");
    file.version = TakeLine(text);
    file.name = TakeLine(text);
    file.id = TakeLine(text);
    file.description = TakeLine(text);
    const std::string formatVersion = TakeLine(text);  // such as "V6"; the letter does not matter
    return formatVersion.empty() ? 0 : std::atoi(formatVersion.c_str() + 1);
}

/// The text form begins with a brace, and the binary one with the length of a record. Editors put blanks and
/// line ends in front.
bool IsText(std::string_view content) {
    const std::size_t first = content.find_first_not_of(" \t\r\n");
    return first == content.npos || content[first] == '{';
}

template <class Source, class Record>
void ReadRecords(Source source, const std::string& name, int version, std::vector<Record>& records) {
    try {
        RecordReader reader(source, version);
        while (source.BeginRecord()) {
            reader.Read(records.emplace_back());
            source.EndRecord();
        }
    } catch (const MissionFileError& error) {
        throw MissionFileError("Read error in file " + name + " at " + std::to_string(source.Position()) +
                               ": " + error.what());
    }
}

// What an older file lacks is empty, but for three things.

void Complete(Field& field, int version) {
    if (version < 4) field.formatClassName = field.className;
}

void Complete(FieldFormat& format, int version) {
    if (version > 4) return;
    for (Component& component : format.components) component.label.clear();
}

void Complete(Class& messageClass, int version) {
    if (version < 5 && messageClass.type == "OTHGOLD") messageClass.maximumLines = 100;
}

/// A field that names no class for its format means its own, unless the formats name none either.
void NameFormatClasses(File& file) {
    if (std::ranges::any_of(file.formats, [](auto& format) { return format.className.empty(); })) return;
    for (Field& field : file.fields) {
        if (field.formatClassName.empty()) field.formatClassName = field.className;
    }
}

void LiftLimits(Class& messageClass) {
    if (messageClass.maximumLineLength <= 0) messageClass.maximumLineLength = kLongestLine;
    messageClass.maximumLines = std::max(0, messageClass.maximumLines);
}

bool HasNoUsableId(const Message& message) {
    const bool isTooLong = CountCharacters(message.id) > kLongestMessageId;
    if (isTooLong) {
        Log_Write("Skipping message with identifier longer than 20 characters ('%s')", message.id.c_str());
    }
    return message.id.empty() || isTooLong;
}

}  // namespace

boost::filesystem::path FindMissionFile(const boost::filesystem::path& folder, const std::string& name) {
    const boost::filesystem::path file = FindFileIgnoringCase(folder, name);
    // The only name of more than eight letters is cut where a system allows no more.
    return file.empty() && name == "DICODEDEF.FIL" ? FindFileIgnoringCase(folder, "DICODEDE.FIL") : file;
}

File ReadMissionFile(const boost::filesystem::path& folder,
                     const std::function<void(const std::string&)>& tellName) {
    File file;
    const int version = ReadIdentity(folder, file);
    if (tellName) tellName(file.name);
    if (version < 1 || version > kNewestVersion) {
        throw MissionFileError("Conversion pipeline creation failed - Version " + std::to_string(version) +
                               " not known");
    }

    const auto read = [&](const std::string& name, auto& records) {
        const std::string content = ReadFile(folder, name);
        if (IsText(content)) {
            ReadRecords(TextSource(content), name, version, records);
        } else {
            ReadRecords(BinarySource(content), name, version, records);
        }
    };
    read("MSGDEF.FIL", file.messages);
    read("CLSDEF.FIL", file.classes);
    read("FLDDEF.FIL", file.fields);
    read("SETDEF.FIL", file.sets);
    read("FFIRNDEF.FIL", file.formats);
    read("DICODEDEF.FIL", file.codes);
    read("BINENC.FIL", file.encodings);

    std::erase_if(file.messages, HasNoUsableId);
    for (Field& field : file.fields) Complete(field, version);
    for (FieldFormat& format : file.formats) Complete(format, version);
    for (Class& messageClass : file.classes) Complete(messageClass, version);
    for (Class& messageClass : file.classes) LiftLimits(messageClass);
    NameFormatClasses(file);
    CleanFilledMembers(file);
    return file;
}

}  // namespace Legacy::Mission
