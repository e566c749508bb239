#pragma once

#include <string>

#include "api/back_end/delegate.h"

namespace Dunex::Engine {

/// The back-end of legacy catalogues. Only the sentences about rules are built yet.
class LegacyDelegate final : public Delegate {
public:
    std::string DescribeRule(const std::string& rule, const Shared::RuleWording& wording) override;
};

}  // namespace Dunex::Engine
