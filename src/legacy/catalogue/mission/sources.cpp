#include "legacy/catalogue/mission/sources.h"

#include <charconv>

#include "runtime/text_codec.h"

namespace Legacy::Mission {
namespace {

constexpr std::uint32_t kNoText = 0xFFFFFFFF;
constexpr char kEndOfFile = '\xFF';  // in texts and characters of the text form

[[noreturn]] void Damaged(const char* what) {
    throw MissionFileError(what);
}

}  // namespace

bool BinarySource::BeginRecord() {
    constexpr std::size_t kLengthSize = 4;
    if (file_.size() - position_ < kLengthSize) return false;
    record_ = file_.substr(position_, kLengthSize);
    const std::uint32_t length = Number();
    position_ += kLengthSize;
    if (length > file_.size() - position_) Damaged("a record is cut off");
    record_ = file_.substr(position_, length);
    position_ += length;
    return true;
}

std::string_view BinarySource::Take(std::size_t length) {
    if (length > record_.size()) Damaged("a record is too short for its members");
    const std::string_view taken = record_.substr(0, length);
    record_.remove_prefix(length);
    return taken;
}

std::uint32_t BinarySource::Number() {
    std::uint32_t number = 0;
    for (const char byte : Take(4)) number = number << 8 | static_cast<unsigned char>(byte);
    return number;
}

std::string BinarySource::Text() {
    const std::uint32_t length = Number();
    if (length == kNoText) return {};
    const std::string_view text = Take(length);
    return DecodeText(std::string(text.substr(0, text.find('\0'))));
}

std::int32_t BinarySource::ListLength() {
    return static_cast<std::int32_t>(Number());  // below 0 is an empty list; no element is without bytes
}

bool TextSource::BeginRecord() {
    SkipWhiteSpace();
    if (position_ == file_.size()) return false;
    Expect('{');
    return true;
}

void TextSource::SkipWhiteSpace() {
    while (position_ < file_.size() && static_cast<unsigned char>(file_[position_]) <= ' ') ++position_;
}

char TextSource::PeekToken() {
    SkipWhiteSpace();
    if (position_ == file_.size()) Damaged("the file ends within a record");
    return file_[position_];
}

void TextSource::Expect(char character) {
    if (PeekToken() != character) Damaged("a record does not have the members of its version");
    ++position_;
}

char TextSource::Next() {
    if (position_ == file_.size() || file_[position_] == kEndOfFile) Damaged("the file ends within a record");
    return file_[position_++];
}

std::uint32_t TextSource::Number() {
    if (PeekToken() == '+') ++position_;
    std::int64_t number = 0;
    const auto [end, error] = std::from_chars(file_.data() + position_, file_.data() + file_.size(), number);
    if (error != std::errc() || number < INT32_MIN || number > UINT32_MAX) Damaged("a number is none");
    position_ = static_cast<std::size_t>(end - file_.data());
    return static_cast<std::uint32_t>(number);
}

char TextSource::Character() {
    SkipWhiteSpace();
    const char character = Next();
    return character == '\\' ? Escaped() : character;
}

std::string TextSource::Text() {
    Expect('"');
    std::string text;
    while (true) {
        const std::size_t end = file_.find_first_of("\"\\\xFF", position_);
        text += file_.substr(position_, end - position_);
        position_ = std::min(end, file_.size());
        if (Next() == '"') break;
        text += Escaped();
    }
    text.resize(std::min(text.find('\0'), text.size()));
    return DecodeText(std::move(text));
}

/// The character that is meant by what follows a backslash.
char TextSource::Escaped() {
    constexpr std::string_view kNames = "\"\\abfnrstv";
    constexpr std::string_view kMeanings = "\"\\\a\b\f\n\r \t\v";
    const char first = Next();
    if (const std::size_t place = kNames.find(first); place != kNames.npos) return kMeanings[place];

    // An octal number of up to three places, which blanks may fill up on either side.
    std::string_view digits = file_.substr(position_ - 1, 3);
    digits = digits.substr(0, digits.find_first_not_of("0123456789 ", 1));
    position_ += digits.size() - 1;
    digits.remove_prefix(std::min(digits.find_first_not_of(' '), digits.size()));
    digits = digits.substr(0, digits.find(' '));
    unsigned code = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), code, 8);
    if (error != std::errc() || end != digits.data() + digits.size() || code > 255) {
        Damaged("an escape stands for no character");
    }
    return static_cast<char>(code);
}

}  // namespace Legacy::Mission
