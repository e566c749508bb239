#include "zireru4/import/special_sets.h"

#include <string_view>

#include "api/plain/special_sets.h"
#include "runtime/capitalize_words.h"

namespace Zireru4 {

std::array<SpecialSet, 3> GetSpecialSets(const Definition::Standard& standard) {
    const auto makeSet = [](std::int32_t number, std::string_view xmlName) {
        return SpecialSet{number, std::string(xmlName), UpperCase(SplitWords(xmlName))};
    };
    return {makeSet(kUnrecognisedSet, Definition::Standard::kUnrecognisedSetDescription),
            makeSet(kSetInformation, standard.GetAmplificationName()),
            makeSet(kGroupInformation, standard.GetNarrativeName())};
}

}  // namespace Zireru4
