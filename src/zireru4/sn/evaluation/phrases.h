#pragma once

#include <map>
#include <string>

#include <boost/format.hpp>

namespace Zireru4::SN {

/// The numbers of the phrases in texts of rules.
namespace Phrase {
enum Id : int {
#define PHRASE(id, name, builtIn, text) name = id,
#include "zireru4/sn/evaluation/phrases.def"
#undef PHRASE
};
}  // namespace Phrase

using PhraseTable = std::map<int, std::string>;

/// The phrases that a host may replace, 21600 to 21657.
PhraseTable MakeHostPhrases();

/// Finds phrases in a table that outlives it.
class PhraseFormatter {
public:
    /// `builtInIds`: the table holds the phrases under their own numbers, not under those that hosts know.
    PhraseFormatter(bool builtInIds, const PhraseTable& phrases);

    /// Ready to be fed with values. Empty for an unknown phrase, which then takes no value.
    boost::format GetPhrase(int id) const;

    bool IsUpperCase() const { return offset_ == 0; }

private:
    int offset_;
    const PhraseTable& phrases_;
};

/// With the built-in phrases, which are in upper case.
PhraseFormatter MakePhraseTable();

}  // namespace Zireru4::SN
