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

/// A rule in English: "field 2 in occurrence 1 of section 4 (Track) must equal /BLUE/."
///
/// Segments stand behind what is in them, from the inside out. One that has only a letter is left out, since
/// the rule is about one at a time, and there the finding stands: [5S],A[8S],N[9]F2 is "field 2 in section 9
/// (Detour) in some occurrence of section group 8 (Trail)".
std::string DescribeRule(const Rule& rule, const TextSettings& settings);

}  // namespace Zireru4::SN
