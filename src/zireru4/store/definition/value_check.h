#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

#include "zireru4/store/definition/field_format.h"

namespace Zireru4 {
class RegularExpression;
}

namespace Zireru4::Definition {

/// Says whether a value is right for a field format, as fast as it can: a message has hundreds of values, and
/// most of them are. Why one is wrong, the format itself tells. Get it with DerivedFrom: it refers to the
/// format.
class ValueCheck {
public:
    explicit ValueCheck(const FieldFormat& format);

    /// True when the format's Validate finds nothing.
    bool IsRight(std::string_view value) const;

private:
    /// What there is to look at.
    enum class Content {
        Patterns,  ///< one of them matches
        FreeText,  ///< the same, of any length
        Range,     ///< one of the patterns matches, and the number lies between the bounds
        List,      ///< it is one of the codes
        Elements,  ///< those of a composite whose elements all have a fixed length
        Other,     ///< too much for a quick look
    };

    void ReadElemental(const ElementalFieldFormat& format);
    void ReadElements(const CompositeFieldFormat& format);
    void SetPatterns(const List<Text>& patterns);
    void SetCodes(const List<Entry::Individual>& individuals);
    void SetBounds(std::string_view lower, std::string_view upper);

    bool Fits(std::string_view value) const;  ///< for a component "-" is a value like any other
    bool FitsSlowly(std::string_view value) const;
    bool MatchesAnyPattern(std::string_view value) const;
    bool IsInRange(std::string_view value) const;
    bool FitElements(std::string_view value) const;

    const FieldFormat& format_;
    Content content_ = Content::Other;
    std::size_t minimumLength_ = 0, maximumLength_ = 0;
    bool keepsMarkers_ = false;  ///< but none that would end the value
    std::vector<const RegularExpression*> patterns_;
    std::int64_t lowerBound_ = 0, upperBound_ = 0;  ///< in millionths
    std::vector<std::string_view> codes_;           ///< sorted
    std::vector<ValueCheck> elements_;
};

}  // namespace Zireru4::Definition
