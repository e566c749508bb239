#pragma once

#include <string>

#include "zireru4/sn/evaluation/definition.h"
#include "zireru4/sn/evaluation/phrases.h"
#include "zireru4/sn/syntax/syntax_tree.h"

namespace Zireru4::SN {

/// What the text of a rule needs besides the rule.
struct TextSettings {
    const DefinitionForRules& definition;
    const PhraseTable& phrases;
    bool longNames;  ///< sets go by their XML names, "Message Identifier", not by the word that opens them
    bool upperCaseNames;
};

/// A rule in English: "field 2 in occurrence 1 of section 4 (Track) must equal /BLUE/." Of a path only the
/// set and what is in it are written, or the innermost segment.
std::string DescribeRule(const Rule& rule, const TextSettings& settings);

}  // namespace Zireru4::SN
