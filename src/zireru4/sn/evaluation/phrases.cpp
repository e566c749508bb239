#include "zireru4/sn/evaluation/phrases.h"

namespace Zireru4::SN {

PhraseTable MakePhrases() {
    return {
#define PHRASE(id, name, text) {id, text},
#include "zireru4/sn/evaluation/phrases.def"
#undef PHRASE
    };
}

}  // namespace Zireru4::SN
