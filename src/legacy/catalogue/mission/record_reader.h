#pragma once

#include <string>

#include "legacy/catalogue/mission/filled_columns.h"
#include "legacy/catalogue/mission/layout.h"
#include "legacy/catalogue/mission/sources.h"

namespace Legacy::Mission {

/// Reads the members of a record one after the other, as their layout says. Source is BinarySource or
/// TextSource.
template <class Source> class RecordReader {
public:
    RecordReader(Source& source, int version) : source_(source), version_(version) {}

    template <class Record> void Read(Record& record) {
        std::apply([&](const auto&... member) { (ReadMember(record, member), ...); }, layout<Record>);
    }

private:
    template <class Record, class T> void ReadMember(Record& record, T Record::*member) {
        ReadValue(record.*member);
        CutBlanks(record.*member);
    }
    template <class Record, class T>
    void ReadMember(Record& record, const WithBlanks<T Record::*>& withBlanks) {
        ReadValue(record.*withBlanks.member);
    }
    template <class Record, class Member> void ReadMember(Record& record, const Since<Member>& since) {
        if (version_ >= since.version) ReadMember(record, since.member);
    }
    template <class Record, class T> void ReadMember(Record&, Unused<T>) {
        T value{};
        ReadValue(value);
    }
    template <class Record> void ReadMember(Record&, UnusedCode) {
        source_.Optional([this] {
            Code code;
            Read(code);
        });
    }
    template <class Record> void ReadMember(Record& record, const FixedText<Record>& text) {
        std::string characters(text.width, '\0');
        for (char& character : characters) character = source_.Character();
        record.*text.member = characters.substr(0, characters.find('\0'));
        CutBlanks(record.*text.member);
    }

    void ReadValue(std::int32_t& number) { number = static_cast<std::int32_t>(source_.Number()); }
    void ReadValue(std::uint32_t& number) { number = source_.Number(); }
    void ReadValue(char& character) { character = source_.Character(); }
    void ReadValue(std::string& text) { text = source_.Text(); }
    void ReadValue(std::array<unsigned char, 256>& table) {
        for (unsigned char& entry : table) entry = static_cast<unsigned char>(source_.Character());
    }
    template <class Element> void ReadValue(std::vector<Element>& list) {
        source_.List([&] { Read(list.emplace_back()); });
    }

    Source& source_;
    const int version_;
};

}  // namespace Legacy::Mission
