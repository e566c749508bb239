#include "shared/error_texts/error_texts.h"

#include <algorithm>

#include "api/plain/error_codes.h"
#include "runtime/text_codec.h"

namespace Shared {

namespace {

/// What hosts may replace a text by, in bytes.
constexpr std::size_t kLongestText = 1023;

struct Row {
    constexpr Row(std::string_view both) : longText(both), shortText(both) {}
    constexpr Row(std::string_view longForm, std::string_view shortForm)
        : longText(longForm), shortText(shortForm) {}

    std::string_view longText, shortText;
};

constexpr Row kRows[] = {
#define ERROR_TEXT(name, ...) Row(__VA_ARGS__),
#define PHRASE(name, ...) Row(__VA_ARGS__),
#include "shared/error_texts/texts.def"
#undef ERROR_TEXT
#undef PHRASE
};

#define ERROR_TEXT(name, ...)                                                                                \
    static_assert(static_cast<int>(TextRow::name) + 1 == static_cast<int>(ErrorCode::name));
#define PHRASE(name, ...)
#include "shared/error_texts/texts.def"
#undef ERROR_TEXT
#undef PHRASE
static_assert(static_cast<int>(TextRow::FieldContext) == 66, "Hosts know the phrases by their numbers.");

/// The next piece of a text in which any number of '|' separates pieces; empty at the end.
std::string_view TakePiece(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of('|'), text.size()));
    const std::string_view piece = text.substr(0, text.find('|'));
    text.remove_prefix(piece.size());
    return piece;
}

}  // namespace

ErrorTexts::ErrorTexts() {
    for (std::size_t row = 0; row < texts_.size(); ++row)
        texts_[row] = {std::string(kRows[row].longText), std::string(kRows[row].shortText)};
}

void ErrorTexts::Replace(unsigned row, std::string_view text) {
    if (row >= texts_.size()) return;
    text = CutUtf8(text, kLongestText);
    const std::string_view longText = TakePiece(text), shortText = TakePiece(text);
    if (!longText.empty()) texts_[row].longText = longText;
    if (!shortText.empty()) texts_[row].shortText = shortText;
}

}  // namespace Shared
