#include "legacy/message/check/set_content.h"

#include <utility>
#include <vector>

#include <dunex/functions.h>

#include "api/plain/error_codes.h"
#include "api/tree/node_kinds.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/message/fields/tree_value.h"

namespace Legacy {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

const SetGrammar* GrammarOf(const OpenMessage& message, const Shared::IndexedSet& set) {
    const KnownSet* const known = message.grammar.FindSet(set.sfi);
    if (known && known->entry->definition == set.definition) return known->grammar;
    // A set of another class has the same name.
    const Model::Set* const stored = message.catalogue.Root().sets.Find(set.sfi, set.className);
    return stored ? &message.catalogue.Get<SetGrammar>(*stored) : nullptr;
}

/// A text of the message does not have this empty field at all.
bool IsLeftOut(const MtfNode& node, const Shared::FieldAlternative& field) {
    if (Shared::MayBePassedOver(field.occurrence)) return true;
    if (Shared::IsRequired(field.occurrence)) return false;
    const MtfNode* next = node.next;
    while (next && !HasText(*next)) next = next->next;
    return !next;
}

class ContentCheck {
public:
    ContentCheck(const OpenMessage& message, const Shared::IndexedSet& set, int options)
        : message_(message), set_(set), grammar_(GrammarOf(message, set)), options_(options) {}

    /// Checks the fields of the set, or those of one of its groups.
    void CheckFields(const MtfNode* node, int group, int next) {
        int groupPosition = 0;  // a group may begin again
        int last = next - 1;
        for (; node; node = node->next) {
            const auto number = static_cast<std::size_t>(node->GetApos());
            if (number < 1 || number > Fields().size()) {
                Report(ErrorCode::IllegalField, count_);
                continue;
            }
            const Shared::FieldAlternative& field = Fields()[number - 1];
            if (Wants(Dunex::Engine::kCheckStructure) && field.position != next &&
                field.position != groupPosition) {
                Report(ErrorCode::WrongFieldSequence, count_);
            }
            if (node->GetKind() == MtfNodeKind::FieldGroup) {
                if (field.group != node->GetApos()) {
                    Report(ErrorCode::IllegalGroup, count_);
                    continue;
                }
                groupPosition = field.position;
                CheckGroup(*node, field);
                last = LastPositionOf(field.group);
                next = last + 1;
                continue;
            }
            if (field.group != group)
                Report(ErrorCode::GroupExpected, count_);
            else
                CheckField(*node, static_cast<int>(number), field);
            ++count_;
            last = field.position;
            next = last + 1;
            groupPosition = 0;
        }
        if (Wants(Dunex::Engine::kCheckStructure)) CheckEnd(last, group);
    }

    std::vector<Finding> Take() { return std::move(found_); }

private:
    const std::vector<Shared::FieldAlternative>& Fields() const { return set_.definition->alternatives; }
    bool Wants(int option) const { return options_ & option; }

    /// Of the repetitions, only those behind the last one with a value may be empty.
    void CheckGroup(const MtfNode& node, const Shared::FieldAlternative& first) {
        if (std::exchange(emptyOf_, first.group) != first.group) emptyGroups_.clear();
        const bool hasValue = HasText(node);
        if (hasValue) {
            for (const int field : std::exchange(emptyGroups_, {})) Report(ErrorCode::EmptyGroup, field);
        }
        CheckFields(node.GetFirstChild(), first.group, first.position);
        if (!hasValue) emptyGroups_.push_back(count_);
    }

    int LastPositionOf(int group) const {
        int last = 0;
        for (const Shared::FieldAlternative& field : Fields()) {
            if (field.group == group) last = field.position;
        }
        return last;
    }

    /// Positions that the tree lacks at its end. Only a table may do without any of its rows.
    void CheckEnd(int last, int group) {
        const bool needsGroups = group == 0 && !set_.definition->IsColumnar();
        for (const Shared::FieldAlternative& field : Fields()) {
            const bool isWanted =
                field.group == group || (needsGroups && Shared::IsRequired(field.occurrence));
            if (field.position > last && isWanted)
                return Report(ErrorCode::EmptyField, count_ + field.position - last - 1);
        }
    }

    void CheckField(const MtfNode& node, int number, const Shared::FieldAlternative& field) {
        const char* const own = HoldsValue(node) ? node.GetValue() : nullptr;
        const std::string joined = own ? std::string() : GetMtfNodeValue(&node);
        const std::string_view value = own ? std::string_view(own) : joined;
        const bool isRequired = Shared::IsRequired(field.occurrence);
        if (value.empty() && isRequired && Wants(Dunex::Engine::kCheckRequiredFields)) {
            return Report(ErrorCode::EmptyField, count_);
        }
        const Model::Field* const stored = grammar_ ? grammar_->FieldOf(number) : nullptr;
        if (!Wants(Dunex::Engine::kCheckValues) || !stored) return;

        std::vector<std::string_view> parts;
        for (const MtfNode* part = node.GetFirstChild();
             part && node.GetKind() == MtfNodeKind::CompositeField; part = part->next) {
            parts.emplace_back(part->GetValue() ? part->GetValue() : "");
        }
        const Shared::DefinitionIndex& index = message_.grammar.Index();
        const JudgedValue judged{
            .field = *stored,
            .value = value,
            .components = node.GetKind() == MtfNodeKind::CompositeField ? &parts : nullptr,
            .occurrence = field.occurrence,
            .leavesGap = LeavesGap(*set_.definition, field),
            .fixedValue =
                value.empty() && IsLeftOut(node, field)
                    ? std::nullopt
                    : index.ForcedValue(set_, field, set_.position ? set_.position : set_.setNumber),
            .number = count_};
        JudgeTreeValue({message_.catalogue, *message_.grammar.MessageClass()}, index.messageId, judged,
                       found_);
    }

    void Report(ErrorCode code, int field) { found_.push_back({.code = code, .field_number = field}); }

    const OpenMessage& message_;
    const Shared::IndexedSet& set_;
    const SetGrammar* const grammar_;  ///< null when the catalogue lacks the set
    const int options_;
    std::vector<Finding> found_;
    int count_ = 1;                 ///< of the fields, those of groups included
    int emptyOf_ = 0;               ///< the group that was checked last
    std::vector<int> emptyGroups_;  ///< its repetitions without a value, by the fields behind them
};

}  // namespace

std::vector<Finding> CheckSetContent(const OpenMessage& message, const Shared::IndexedSet& set,
                                     const MtfNode* fields, int options) {
    if (!set.definition || set.definition->positionCount == 0) return {};
    ContentCheck check(message, set, options);
    check.CheckFields(fields, 0, 1);
    return check.Take();
}

}  // namespace Legacy
