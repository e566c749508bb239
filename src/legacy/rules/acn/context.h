#pragma once

#include <array>
#include <optional>
#include <unordered_map>

#include "legacy/rules/acn/expressions.h"
#include "runtime/work_limit.h"

namespace Legacy {

/// What a letter stands for inside the construct that has named it.
struct MFSAbbrevEntry {
    ACNValue value = {};
    bool isReference = false;  ///< stands for the place that the value comes from
    bool inRange = false, insideRange = false;
    bool lastSubscript = false;   ///< the item was named with a subscript at its end
    bool noSubReference = false;  ///< the item was named by a single element
};

/// A message that conditions judge, and what a condition remembers meanwhile.
class ACNContext {
public:
    ACNContext(const Shared::DefinitionIndex& index, const Dunex::Engine::MtfNode* tree, FieldFactsOf facts,
               WorkLimit& limit)
        : message(index, tree), factsOf(std::move(facts)), work(limit) {}

    /// No letter stands for anything yet.
    void BeginRule(const ACNRange& rows);

    /// Long texts are work, too.
    const ACNValue& Counted(const ACNValue& value) {
        if (value.type() == ACNValueType::Symbol) work.Count(value.Text().size() / 64);
        return value;
    }

    /// Null when the letter stands for nothing.
    const MFSAbbrevEntry* Find(char letter) const;
    /// Throws ACNRuleError when the letter stands for something already.
    MFSAbbrevEntry& InsertMFSAbbrev(char letter, MFSAbbrevEntry entry = {});
    void DeleteAbbrev(char letter) { Slot(letter).reset(); }

    ACNMsg message;
    FieldFactsOf factsOf;
    ACNRange range = {};
    int ruleNumber = 0;
    WorkLimit& work;
    /// Types that the catalogue gives to elements without one: those of the first occurrences that were read.
    std::unordered_map<const ACNElement*, ACNValueType> types = {};

private:
    std::optional<MFSAbbrevEntry>& Slot(char letter) {
        return abbreviations_[static_cast<std::size_t>(letter - 'A')];
    }

    std::array<std::optional<MFSAbbrevEntry>, 26> abbreviations_ = {};
};

}  // namespace Legacy
