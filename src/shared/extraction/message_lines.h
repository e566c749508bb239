#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

namespace Shared {

/// How the sets of a message are written.
struct SetMarkers {
    char field = '/';
    std::string_view endOfSet = "//";    ///< empty: a set ends with its line
    std::string_view continuation = {};  ///< in front of the field marker that begins a further line
};

/// The lines of a longer text, such as a mail, in which a message stands.
///
/// Addresses, classification lines, links and dates have the markers of sets in them, too. So a set begins
/// with a name that is known, or with a name in capitals and a single marker: that may be a mistyped set, and
/// one too many shows as an error, while nobody misses one that is lost. A set ends with the first line that
/// has the marker at its end. So it does not matter which sets were joined, and where lines were cut.
class MessageLines {
public:
    using SetNames = std::function<bool(std::string_view name)>;

    MessageLines(std::string_view text, const SetMarkers& markers, SetNames isKnown);

    // Numbers of lines, without the empty ones.
    std::optional<std::size_t> FindName() const;      ///< with the set MSGID, which names the message
    std::optional<std::size_t> FindKnownSet() const;  ///< the first one
    std::optional<std::size_t> FindSetEnd() const;    ///< the first one
    /// Those of the sets directly before this line, and of the one that it goes on with.
    std::size_t FirstOfSets(std::size_t line) const;

    std::string_view operator[](std::size_t line) const { return lines_[line].text; }
    std::size_t BeginOf(std::size_t line) const { return lines_[line].begin; }  ///< in the text
    /// Behind the last set, for a message that begins with this line.
    std::size_t EndOfMessage(std::size_t line) const;

private:
    enum class Begin { None, LikeSet, KnownSet };

    struct Line {
        std::string_view text;  ///< without blanks around it
        std::size_t begin;      ///< in the whole text
        bool isBelowEmpty;
    };

    Begin BeginAt(std::size_t line) const;
    bool IsLikeSet(std::size_t line) const;
    bool EndsSet(std::size_t line) const;
    std::optional<std::size_t> FindSetAround(std::size_t line, bool hasEnd) const;
    bool BeginsField(std::string_view text) const;
    std::string_view NameIn(std::string_view line) const;
    std::string_view FieldsBehind(std::string_view name, std::size_t line) const;
    std::string_view FieldsIn(std::string_view line) const;

    const std::string_view text_;
    const SetMarkers markers_;
    const SetNames isKnown_;
    std::vector<Line> lines_;
};

}  // namespace Shared
