#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Field templates describe the format of a value item by item: `F(A3,[N2-4]),V(ALL),V(1-12,"X"):remark` is
/// three letters of class "A", then perhaps two to four digits that are 1 to 12, or "X".
namespace Legacy {

/// A legal value, or a range of them when `high` is there. Strings keep their quotes.
struct TemplateValue {
    std::string low;
    std::optional<std::string> high = {};

    bool operator==(const TemplateValue&) const = default;
};

struct TemplateItem {
    std::string classes;  ///< letters of character classes, such as "ANB"; "T" for free text
    std::uint32_t startCount = 0, stopCount = 0;  ///< optional groups that begin and end here
    std::uint32_t minimumLength = 0, maximumLength = 0;
    std::uint32_t minimumDecimals = 0, maximumDecimals = 0;
    std::vector<TemplateValue> values = {};
    std::vector<std::string> words = {};  ///< ids of fields whose values are legal here

    bool operator==(const TemplateItem&) const = default;
};

/// The items of a template, or none when the text is no template. A template that has qualifiers for some of
/// its items only is right, but says nothing: it gives an empty list.
std::optional<std::vector<TemplateItem>> ParseFieldTemplate(std::string_view text);

}  // namespace Legacy
