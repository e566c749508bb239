#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "zireru4/import/appinfo.h"
#include "zireru4/import/xsd/placed_errors.h"
#include "zireru4/store/definition/field_format.h"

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

/// Numbers count more than names. Whoever copies a type or a field may forget to change them, and nothing
/// else tells.
void ReportOtherName(XSD::PlacedErrors& errors, std::string_view typeName,
                     const Definition::FieldFormat& numbered);

}  // namespace Zireru4
