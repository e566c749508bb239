#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "legacy/message/grammar/set_grammar.h"

enum class ErrorCode : int;

namespace Legacy {

class Catalogue;
namespace Model {
struct Class;
}

/// What decides about values beside the definition of their field: the class of the message brings markers
/// and characters.
struct ValueRules {
    const Catalogue& catalogue;
    const Model::Class& messageClass;
};

/// How well a text fits an entry of a set definition.
struct ContentFit {
    ErrorCode code{};  ///< 0 when it fits
    int bonus = 0;     ///< 30 when the descriptor is right and only the value is wrong

    // Where in the value it is wrong.
    int line = 0;    ///< how many lines further down
    int column = 0;  ///< how many bytes behind the beginning of that line
    int length = 0;  ///< in bytes

    /// Of a composite or template value that could be cut; one for each element.
    std::vector<std::string_view> components;
};

/// Could this text be that field? `descriptor` is empty when the field has none.
ContentFit CheckContent(const ValueRules& rules, const SetGrammar& set, int entry, std::string_view value,
                        std::string_view descriptor);

}  // namespace Legacy
