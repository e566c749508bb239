#include "zireru4/sn/evaluation/phrases.h"

namespace Zireru4::SN {
namespace {

constexpr int kHostOffset = 100;

struct PhraseRow {
    int id;
    const char* builtIn;
    const char* text;
};

constexpr PhraseRow kPhrases[] = {
#define PHRASE(id, name, builtIn, text) {id, builtIn, text},
#include "zireru4/sn/evaluation/phrases.def"
#undef PHRASE
};

PhraseTable MakeBuiltInPhrases() {
    PhraseTable phrases;
    for (const PhraseRow& row : kPhrases) phrases.emplace(row.id, row.builtIn);
    return phrases;
}

}  // namespace

PhraseTable MakeHostPhrases() {
    PhraseTable phrases;
    for (const PhraseRow& row : kPhrases) phrases.emplace(row.id + kHostOffset, row.text);
    return phrases;
}

PhraseFormatter::PhraseFormatter(bool builtInIds, const PhraseTable& phrases)
    : offset_(builtInIds ? 0 : kHostOffset), phrases_(phrases) {}

boost::format PhraseFormatter::GetPhrase(int id) const {
    const auto found = phrases_.find(id + offset_);
    return found == phrases_.end() ? boost::format() : boost::format(found->second);
}

PhraseFormatter MakePhraseTable() {
    static const auto& phrases = *new PhraseTable(MakeBuiltInPhrases());
    return {true, phrases};
}

}  // namespace Zireru4::SN
