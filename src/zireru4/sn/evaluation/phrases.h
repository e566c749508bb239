#pragma once

#include <map>
#include <string>

namespace Zireru4::SN {

/// The numbers of the phrases in texts of rules.
namespace Phrase {
enum Id : int {
#define PHRASE(id, name, text) name = id,
#include "zireru4/sn/evaluation/phrases.def"
#undef PHRASE
};
}  // namespace Phrase

using PhraseTable = std::map<int, std::string>;

/// All of them, before a host replaces any.
PhraseTable MakePhrases();

}  // namespace Zireru4::SN
