#pragma once

#include <bitset>
#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

namespace Zireru4 {

/// ASCII characters by their codes.
using CharacterSet = std::bitset<256>;

/// A pattern that needs no regular expression: runs of characters, each with a count, of which none can take
/// what belongs to the next one. Most patterns of fields are of this form, such as [A-Z0-9 ]{1,12} or
/// -?[0-9]{1,2}\.[0-9], and tables answer many times faster than Boost. They know ASCII alone: no value with
/// other characters matches, and what a pattern says about those is passed over.
class CharacterRuns {
public:
    /// None for a pattern of another form. Throws boost::regex_error for some of the faulty ones.
    static std::optional<CharacterRuns> Read(std::string_view pattern);

    bool Match(std::string_view value) const;

private:
    struct Run {
        CharacterSet characters;
        std::size_t minimum, maximum;
    };

    bool IsUnambiguous() const;

    std::vector<Run> runs_;
};

}  // namespace Zireru4
