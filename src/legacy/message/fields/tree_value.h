#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "legacy/message/fields/content.h"

struct Finding;

namespace Legacy {

/// A value, and what the place where it stands says about it.
struct JudgedValue {
    const Model::Field& field;
    std::string_view value;
    /// Of a composite field whose tree has a node for each component; else null.
    const std::vector<std::string_view>* components = nullptr;
    char occurrence = 'O';                            ///< 'R': it must have data
    bool leavesGap = false;                           ///< a marker may hold its place
    std::optional<std::string_view> fixedValue = {};  ///< a text, or a word for one, such as "MTF_ID"
    int number = 0, component = 0;                    ///< which field of the set, which part: for findings
};

/// Judges a value in detail, without regard to the text around it. Appends what is wrong with it.
void JudgeTreeValue(const ValueRules& rules, std::string_view messageId, const JudgedValue& judged,
                    std::vector<Finding>& found);

}  // namespace Legacy
