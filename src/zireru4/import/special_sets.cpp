#include "zireru4/import/special_sets.h"

#include <string_view>

#include "zireru4/import/identity.h"

namespace Zireru4::Storage {

std::array<SpecialSet, 3> GetSpecialSets(const Definition::Standard& standard) {
    const auto makeSet = [](std::int32_t number, std::string_view xmlName) {
        return SpecialSet{number, std::string(xmlName), ToUpperWords(xmlName)};
    };
    return {makeSet(995, Definition::Standard::kUnrecognisedSetDescription),
            makeSet(996, standard.GetAmplificationName()), makeSet(997, standard.GetNarrativeName())};
}

}  // namespace Zireru4::Storage
