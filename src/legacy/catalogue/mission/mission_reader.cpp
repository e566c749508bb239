#include "legacy/catalogue/mission/mission_reader.h"

#include <cstdlib>

#include "legacy/catalogue/mission/record_reader.h"
#include "runtime/characters.h"
#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/platform/folders.h"
#include "runtime/text_codec.h"

namespace Legacy::Mission {
namespace {

constexpr std::size_t kLongestMessageId = 20;

std::string ReadFile(const boost::filesystem::path& folder, const std::string& name) {
    const boost::filesystem::path file = FindMissionFile(folder, name);
    if (file.empty()) throw MissionFileError(name + " is missing in " + folder.string());
    try {
        return ReadFileContents(file);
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

template <class Source, class Record>
void ReadRecords(const std::string& name, std::string_view content, int version,
                 std::vector<Record>& records) {
    Source source(content);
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

    const std::string messages = ReadFile(folder, "MSGDEF.FIL");
    const std::string classes = ReadFile(folder, "CLSDEF.FIL");
    const std::string fields = ReadFile(folder, "FLDDEF.FIL");
    const bool isText = messages.starts_with('{') && classes.starts_with('{') && fields.starts_with('{');

    const auto read = [&](const std::string& name, const std::string& content, auto& records) {
        if (isText) {
            ReadRecords<TextSource>(name, content, version, records);
        } else {
            ReadRecords<BinarySource>(name, content, version, records);
        }
    };
    read("MSGDEF.FIL", messages, file.messages);
    read("CLSDEF.FIL", classes, file.classes);
    read("FLDDEF.FIL", fields, file.fields);
    read("SETDEF.FIL", ReadFile(folder, "SETDEF.FIL"), file.sets);
    read("FFIRNDEF.FIL", ReadFile(folder, "FFIRNDEF.FIL"), file.formats);
    read("DICODEDEF.FIL", ReadFile(folder, "DICODEDEF.FIL"), file.codes);
    read("BINENC.FIL", ReadFile(folder, "BINENC.FIL"), file.encodings);

    std::erase_if(file.messages, HasNoUsableId);
    for (Field& field : file.fields) Complete(field, version);
    for (FieldFormat& format : file.formats) Complete(format, version);
    for (Class& messageClass : file.classes) Complete(messageClass, version);
    return file;
}

}  // namespace Legacy::Mission
