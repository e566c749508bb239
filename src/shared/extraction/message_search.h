#pragma once

#include <functional>
#include <string_view>

// Where in a longer text, such as a mail, does a message stand?
//
// - A set begins at the start of a line, with a name and a marker. The name is known, or it only looks like
//   one, as it was mistyped. Addresses, classification lines and dates have markers in them, too.
// - Somebody may have typed another marker, as in "RMKS: ALL IS WELL//". Directly beside a set, with no empty
//   line between, a line whose first word is a known set, spelled as that, is a set, too, if it has an end.
//   Below an empty line it is a heading or a signature. So is "CREW OFFICE" where a set ends with its line.
// - It ends with the first "//" that ends its line, or that words of the mail follow: these are a line of
//   their own. A last set without its end reaches to the first empty line.
// - The message begins with the first set of the row in which MSGID stands. In a row, sets have nothing but
//   empty lines between them: what stands behind a "//" on its line parts no sets.
// - Behind MSGID every known set belongs to it. What only looks like a set does directly behind another one:
//   one too many shows as an error, while nobody misses one that is lost.

namespace Shared {

/// How the sets of a message are written.
struct SetMarkers {
    char field = '/';
    std::string_view endOfSet = "//";    ///< empty: a set ends with its line
    std::string_view continuation = {};  ///< in front of the field marker that begins a further line
};

using SetNames = std::function<bool(std::string_view name)>;

/// The text from the set MSGID on that names the message; empty when there is none.
std::string_view FindNamingSet(std::string_view text, const SetMarkers& markers = {});

/// The message that MSGID names, or else the one that begins with the first known set; empty when there is
/// none. When nobody can tell which sets are known, it reaches to the last end of a set.
std::string_view FindMessage(std::string_view text, const SetMarkers& markers, const SetNames& isKnown);

}  // namespace Shared
