#include "runtime/text_padding.h"

#include "runtime/characters.h"

namespace {

std::string Fill(std::size_t width, std::string_view text, char fill) {
    const std::size_t length = CountCharacters(text);
    return std::string(length < width ? width - length : 0, fill);
}

}  // namespace

std::string PadLeftWithZeros(std::size_t width, std::string_view text) {
    const std::string_view sign = text.substr(0, text.starts_with('-') ? 1 : 0);
    return std::string(sign) + Fill(width, text, '0').append(text.substr(sign.size()));
}

std::string PadLeftWithBlanks(std::size_t width, std::string_view text) {
    return Fill(width, text, ' ').append(text);
}

std::string PadRightWithBlanks(std::size_t width, std::string_view text) {
    return std::string(text) + Fill(width, text, ' ');
}
