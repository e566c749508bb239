#pragma once

#include <map>

#include "legacy/rules/acn/expressions.h"
#include "legacy/rules/acn/reports.h"
#include "runtime/work_limit.h"

namespace Legacy {

/// Where the rows that an item names lie among those that are judged. All of a whole message are inside.
enum class AcnReach { Outside, AtBound, Inside };

/// What a letter stands for inside the construct that has named it.
struct AcnAbbreviation {
    AcnValue value = {};
    bool isReference = false;                   ///< stands for the place that the value comes from
    AcnValueType type = AcnValueType::Invalid;  ///< of the field there; Invalid: as the catalogue has it
    AcnReach reach = AcnReach::Inside;          ///< a number is never outside
    bool lastSubscript = false;                 ///< the item was named with a subscript at its end
    bool noSubReference = false;                ///< the item was named by a single element
};

/// A message that conditions judge, and what a condition remembers meanwhile.
class AcnContext {
public:
    AcnContext(const Shared::DefinitionIndex& index, const Dunex::Engine::MtfNode* tree, WorkLimit& limit)
        : message(index, tree), work(limit) {}

    /// No letter stands for anything yet.
    void BeginRule(const AcnRange& rows) {
        range = rows;
        work.BeginRule();
        letters.clear();
    }

    /// Long texts are work, too.
    AcnValue Counted(AcnValue value) {
        if (value.type() == AcnValueType::Symbol) work.Count(value.Text().size() / 64);
        return value;
    }

    /// Throws AcnRuleError when the letter stands for something already.
    AcnAbbreviation& Define(char letter, AcnAbbreviation meaning) {
        const auto [entry, isNew] = letters.try_emplace(letter, std::move(meaning));
        if (!isNew) throw AcnRuleError(AcnError::kAbbreviationInUse, std::string(1, letter));
        return entry->second;
    }

    AcnMessage message;
    AcnRange range = {};
    int ruleNumber = 0;
    WorkLimit& work;
    std::map<char, AcnAbbreviation> letters = {};
};

}  // namespace Legacy
