#include "legacy/back_end/legacy_back_end.h"
#include "legacy/rules/sn/description.h"

namespace Dunex::Engine {

std::string LegacyBackEnd::DescribeRule(const std::string& rule, const Shared::RuleWording& wording) {
    return Legacy::DescribeSnRule(rule, wording);
}

}  // namespace Dunex::Engine
