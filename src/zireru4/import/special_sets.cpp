#include "zireru4/import/special_sets.h"

#include <string_view>

#include "zireru4/import/identity.h"
#include "zireru4/store/definition/place_numbers.h"

namespace Zireru4::Storage {

std::array<SpecialSet, 3> GetSpecialSets(const Definition::Standard& standard) {
    const auto makeSet = [](std::int32_t number, std::string_view xmlName) {
        return SpecialSet{number, std::string(xmlName), ToUpperWords(xmlName)};
    };
    return {makeSet(Definition::kUnrecognisedPlace, Definition::Standard::kUnrecognisedSetDescription),
            makeSet(Definition::kAmplificationPlace, standard.GetAmplificationName()),
            makeSet(Definition::kNarrativePlace, standard.GetNarrativeName())};
}

}  // namespace Zireru4::Storage
