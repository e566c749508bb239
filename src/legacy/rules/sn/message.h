#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "shared/message_view/definition_index.h"

namespace Legacy {

/// A field as SN rules see it.
struct SN_FIELD_T {
    const Shared::FieldAlternative* definition = nullptr;  ///< null: rules do not see the field
    std::string_view descriptor = {}, value = {};
    bool faulty = false;  ///< has an error already: no comparison looks at the value
    int line = 0;
};

/// A set as SN rules see it.
struct SN_SET_LINE_T {
    std::string_view sfi = {}, text = {};
    int setNumber = 0;   ///< of the set in the definition; 995 to 998 for special sets
    int segmentEnd = 0;  ///< on a set that opens segments: place of the last set of the outermost one
    int line = 0;
    std::vector<SN_FIELD_T> fields = {};
};

/// A message as SN rules see it, made of a text or of a tree. Sets are counted from 1.
struct SN_MESSAGE_T {
    std::vector<SN_SET_LINE_T> sets = {};
    std::deque<std::string> joined = {};  ///< texts that had to be put together
};

}  // namespace Legacy
