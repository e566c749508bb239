#pragma once

#include <array>
#include <string>
#include <string_view>

#include <dunex/plain_types.h>

namespace Shared {

/// The rows of texts.def. The row of an error has the number before its code.
enum class TextRow : int {
#define ERROR_TEXT(name, ...) name,
#define PHRASE(name, ...) name,
#include "shared/error_texts/texts.def"
#undef ERROR_TEXT
#undef PHRASE
    Count,
};

enum class TextForm { Long, Short };

/// The texts of errors and the phrases of legacy rules. A host may change them.
class ErrorTexts {
public:
    ErrorTexts();

    const std::string& Text(TextRow row, TextForm form) const {
        const Forms& text = texts_[static_cast<std::size_t>(row)];
        return form == TextForm::Long ? text.longText : text.shortText;
    }

    /// "long|short". Without a second piece the short text stays as it was; an unknown row changes nothing.
    void Replace(unsigned row, std::string_view text);

private:
    struct Forms {
        std::string longText, shortText;
    };
    std::array<Forms, static_cast<std::size_t>(TextRow::Count)> texts_;
};

/// How a host wants a rule worded.
struct RuleWording {
    const ErrorTexts& texts;
    TextForm form = TextForm::Long;
    const MESSAGE_DEFINITION_T* definition = nullptr;  ///< names the sets; may be null
    bool elementNames = false;                         ///< the other names of sets
    bool keepCase = false;
};

}  // namespace Shared
