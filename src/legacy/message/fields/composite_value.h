#pragma once

#include <string_view>
#include <vector>

#include "legacy/message/fields/content.h"

namespace Legacy {

/// A value of a composite field, cut into the values of its components.
struct CompositeParts {
    ErrorCode code{};  ///< 0; WrongChecksum when only a check digit is wrong; IllegalCompositeValue when
                       ///< there is no way
    std::vector<std::string_view> parts;
};

/// Cuts the value so that each part is legal. Without `withChecksum` a wrong check digit does not matter.
CompositeParts CutComposite(const ValueRules& rules, const Model::Field& field, std::string_view value,
                            bool withChecksum);

/// Cuts any value that is not empty: as CutComposite does; else so that as few parts as possible are wrong. A
/// value that is too short fills the first components, and what is too much becomes a further part.
std::vector<std::string_view> DivideComposite(const ValueRules& rules, const Model::Field& field,
                                              std::string_view value);

/// The sum of the digits that a composite value has had so far, as its check digits compare it.
class Checksum {
public:
    explicit Checksum(int sum = 0) : sum_(sum) {}

    /// Goes on with the value of a component; false when it is a check digit that does not agree.
    bool Add(char kind, std::string_view value);
    int Sum() const { return sum_; }

private:
    int sum_;  ///< its last digit
};

}  // namespace Legacy
