#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "zireru4/sn/evaluation/value.h"

namespace Zireru4::SN {

/// The numbers of the nodes of one field position: each format that it allows has its own.
struct NodeNumbers {
    bool Contains(int number) const { return first <= number && number < end; }

    int first = 0;
    int end = 0;
    bool isInGroup = false;  ///< each field group has the position
};

/// What a message format tells its rules.
class DefinitionForRules {
public:
    // By the numbers with which rules name sets and segments. The name of a thing that the format lacks is
    // empty.
    virtual std::string_view GetSegmentName(int firstSetNumber) const = 0;
    virtual std::string_view GetSetName(int setNumber) const = 0;  ///< the word that opens its line
    virtual std::string_view GetSetXmlName(int setNumber) const = 0;

    // By the numbers that the nodes of a message carry. None, where nothing fits the number: -1 is the number
    // of sets that [^] names.
    virtual std::optional<int> GetSetNumber(int production) const = 0;
    virtual std::optional<int> GetFirstAutomatNumber(int production) const = 0;  ///< of a segment
    virtual NodeNumbers GetNodeNumbers(int setProduction, std::uint32_t fieldPosition) const = 0;
    virtual FieldFormatRef GetFieldNumbers(int setProduction, int field) const = 0;

protected:
    ~DefinitionForRules() = default;
};

}  // namespace Zireru4::SN
