#pragma once

#include <string>
#include <vector>

#include "api/plain/error_codes.h"
#include "legacy/rules/sn/instances.h"

namespace Legacy {

/// Appends a finding for each broken place: the deepest thing that is known there. Any other verdict hides
/// what stands below the place. `isPaired`: a letter has paired the occurrences of a comparison.
void sn_collect_errors(SnComparison comparison, bool isPaired, const SnInstances& places,
                       const std::string& ruleText, const SN_MESSAGE_T& message, std::vector<Finding>& found);

}  // namespace Legacy
