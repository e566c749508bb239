#pragma once

#include <cstddef>
#include <list>
#include <string>
#include <vector>

#include "legacy/message/fields/content.h"
#include "legacy/message/text/parsed_message.h"

struct Finding;

namespace Legacy {

/// Says which entry of its definition each field of a set is, and what is wrong with it.
///
/// The fields get the entries with which the fewest are wrong; when there are several ways, the lowest ones.
/// A field that one entry too many would need can become part of the free text before it. Only the fields
/// from `first` on are looked at: a columnar set is placed row by row. Findings have line 0 where they speak
/// of the set as a whole.
void PlaceFields(const ValueRules& rules, const SetGrammar& set, std::vector<ParsedField>& fields,
                 std::size_t first, std::list<std::string>& joined, std::vector<Finding>& found);

}  // namespace Legacy
