#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "legacy/catalogue/mission/mission_file_error.h"

/// The two forms in which the records of a mission file are written. A source gives out the members of one
/// file, whose content must outlive it, one after the other. Whatever does not fit is a MissionFileError.
/// Texts are UTF-8 or, where they cannot be that, windows-1252.
namespace Legacy::Mission {

/// Each record begins with its length. Numbers are big-endian.
class BinarySource {
public:
    explicit BinarySource(std::string_view file) : file_(file) {}

    /// False at the end of the file, also in the middle of a length.
    bool BeginRecord();
    void EndRecord() { record_ = {}; }

    std::uint32_t Number();
    char Character() { return Take(1).front(); }
    std::string Text();
    template <class ReadElement> void List(ReadElement readElement) {
        for (std::int32_t left = ListLength(); left > 0; --left) readElement();
    }
    /// What may stand behind a key in a list.
    template <class ReadContent> void Optional(ReadContent readContent) {
        if (Number() != 0) readContent();
    }

    /// How many bytes have been read.
    std::size_t Position() const { return position_ - record_.size(); }

private:
    std::int32_t ListLength();
    std::string_view Take(std::size_t length);

    std::string_view file_;
    std::size_t position_ = 0;   ///< in the file, behind the record
    std::string_view record_{};  ///< what is left of it
};

/// Each record stands in braces, each text in quotes, each list in brackets, with white space between them.
class TextSource {
public:
    explicit TextSource(std::string_view file) : file_(file) {}

    bool BeginRecord();
    void EndRecord() { Expect('}'); }

    std::uint32_t Number();
    char Character();
    std::string Text();
    template <class ReadElement> void List(ReadElement readElement) {
        Expect('[');
        while (PeekToken() != ']') readElement();
        ++position_;
    }
    template <class ReadContent> void Optional(ReadContent readContent) {
        const char flag = PeekToken();
        ++position_;
        if (flag == '-') return;
        Expect('{');
        readContent();
        Expect('}');
    }

    std::size_t Position() const { return position_; }

private:
    void SkipWhiteSpace();
    char PeekToken();  ///< the first character that is no white space
    void Expect(char character);
    char Next();
    char Escaped();

    std::string_view file_;
    std::size_t position_ = 0;
};

}  // namespace Legacy::Mission
