/*
 * Hands a rule and its wording unchanged to DescribeSnRule and returns the text it gives.
 */
#include "legacy/delegate/legacy_delegate.h"
#include "legacy/rules/sn/description.h"

namespace Dunex::Engine {

std::string LegacyDelegate::DescribeRule(const std::string& rule, const Shared::RuleWording& wording) {
    return Legacy::DescribeSnRule(rule, wording);
}

}  // namespace Dunex::Engine
