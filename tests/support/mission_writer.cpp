#include "support/mission_writer.h"

#include <cstdio>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"

namespace Legacy::Mission {
namespace {

/// Collects the members of records in the binary form.
class BinarySink {
public:
    void BeginRecord() { start_ = file_.size(), Number(0); }
    void EndRecord() {
        const std::string rest = file_.substr(start_ + 4);
        file_.resize(start_);
        Number(static_cast<std::uint32_t>(rest.size()));
        file_ += rest;
    }
    void Number(std::uint32_t number) {
        for (int shift = 24; shift >= 0; shift -= 8) file_ += static_cast<char>(number >> shift);
    }
    void Character(char character) { file_ += character; }
    void Text(const std::string& text) {
        Number(static_cast<std::uint32_t>(text.size() + 1));
        file_.append(text.c_str(), text.size() + 1);
    }
    void BeginList(std::size_t length) { Number(static_cast<std::uint32_t>(length)); }
    void BeginElement() {}
    void EndList() {}
    void NoCode() { Number(0); }

    std::string&& TakeFile() { return std::move(file_); }

private:
    std::string file_;
    std::size_t start_ = 0;
};

/// The same in the text form, with a line for each element of a list.
class TextSink {
public:
    void BeginRecord() { file_ += '{'; }
    void EndRecord() { file_ += " }\n"; }
    void Number(std::uint32_t number) { file_ += ' ' + std::to_string(static_cast<std::int32_t>(number)); }
    void Character(char character) {
        const auto code = static_cast<unsigned char>(character);
        file_ += ' ';
        if (character == ' ') {
            file_ += "\\s";
        } else if (code < ' ' || code > '~' || character == ']' || character == '\\') {
            char octal[5];
            std::snprintf(octal, sizeof octal, "\\%03o", code);
            file_ += octal;
        } else {
            file_ += character;
        }
    }
    void Text(const std::string& text) {
        file_ += " \"";
        for (const char character : text) {
            if (character == '"' || character == '\\') file_ += '\\';
            file_ += character;
        }
        file_ += '"';
    }
    void BeginList(std::size_t) { file_ += " [", ++depth_; }
    void BeginElement() { file_ += '\n' + std::string(4 * depth_, ' '); }
    void EndList() { file_ += " ]", --depth_; }
    void NoCode() { file_ += " -"; }

    std::string&& TakeFile() { return std::move(file_); }

private:
    std::string file_;
    std::size_t depth_ = 0;
};

/// Writes the members of a record one after the other, as their layout says.
template <class Sink> class RecordWriter {
public:
    RecordWriter(Sink& sink, int version) : sink_(sink), version_(version) {}

    template <class Record> void Write(const Record& record) {
        std::apply([&](const auto&... member) { (WriteMember(record, member), ...); }, layout<Record>);
    }

private:
    template <class Record, class T> void WriteMember(const Record& record, T Record::*member) {
        WriteValue(record.*member);
    }
    template <class Record, class Member>
    void WriteMember(const Record& record, const WithBlanks<Member>& withBlanks) {
        WriteMember(record, withBlanks.member);
    }
    template <class Record, class Member> void WriteMember(const Record& record, const Since<Member>& since) {
        if (version_ >= since.version) WriteMember(record, since.member);
    }
    template <class Record, class T> void WriteMember(const Record&, Unused<T>) { WriteValue(T{}); }
    template <class Record> void WriteMember(const Record&, UnusedCode) { sink_.NoCode(); }
    template <class Record> void WriteMember(const Record& record, const FixedText<Record>& text) {
        std::string characters = record.*text.member;
        characters.resize(text.width);
        for (const char character : characters) sink_.Character(character);
    }

    void WriteValue(std::int32_t number) { sink_.Number(static_cast<std::uint32_t>(number)); }
    void WriteValue(std::uint32_t number) { sink_.Number(number); }
    void WriteValue(char character) { sink_.Character(character); }
    void WriteValue(const std::string& text) { sink_.Text(text); }
    void WriteValue(const std::array<unsigned char, 256>& table) {
        for (const unsigned char entry : table) sink_.Character(static_cast<char>(entry));
    }
    template <class Element> void WriteValue(const std::vector<Element>& list) {
        sink_.BeginList(list.size());
        for (const Element& element : list) {
            sink_.BeginElement();
            Write(element);
        }
        sink_.EndList();
    }

    Sink& sink_;
    const int version_;
};

template <class Sink, class Record> std::string WriteAll(const std::vector<Record>& records, int version) {
    Sink sink;
    RecordWriter writer(sink, version);
    for (const Record& record : records) {
        sink.BeginRecord();
        writer.Write(record);
        sink.EndRecord();
    }
    return sink.TakeFile();
}

}  // namespace

void WriteMissionFile(const File& file, const boost::filesystem::path& folder, Form form, int version) {
    boost::filesystem::create_directories(folder);
    const auto write = [&](const char* name, const auto& records) {
        WriteWholeFile(folder / name, form == Form::Text ? WriteAll<TextSink>(records, version)
                                                         : WriteAll<BinarySink>(records, version));
    };
    WriteWholeFile(folder / "ZOLTDEF.ID", file.version + '\n' + file.name + '\n' + file.id + '\n' +
                                              file.description + "\nV" + std::to_string(version) + '\n');
    write("DICODEDEF.FIL", file.codes);
    write("FFIRNDEF.FIL", file.formats);
    write("FLDDEF.FIL", file.fields);
    write("BINENC.FIL", file.encodings);
    write("SETDEF.FIL", file.sets);
    write("MSGDEF.FIL", file.messages);
    write("CLSDEF.FIL", file.classes);
}

}  // namespace Legacy::Mission
