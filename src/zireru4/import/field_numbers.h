#pragma once

#include <cstdint>
#include <string>

#include "zireru4/import/appinfo.h"

namespace Zireru4 {

/// By these two numbers sets and rules name a field format. One without a FUD number has only its name.
struct FieldNumbers {
    bool AreSet() const { return fudn != 0; }
    std::string Key() const;

    std::uint32_t ffirn = 0, fudn = 0;
};

// Numbers that are missing or too large throw boost::bad_lexical_cast.

/// What a type of fields or composites says about itself.
FieldNumbers ReadFieldNumbers(const AppInfos& texts);

/// What a set says about a field: "FF1234-1". Both are 0 when there are no numbers in the text.
FieldNumbers ParseFfirnFudn(const std::string& text);

}  // namespace Zireru4
