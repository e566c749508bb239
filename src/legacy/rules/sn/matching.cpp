/*
 * Settles which occurrences of two operands meet in a comparison and hands them to the traversals
 * that judge them. The two entry points build a tree for each operand below the domains or copies
 * of them, then choose a way by the subscripts: ",P" on the right first, then letters, then the
 * plain case. The tree that is judged ends up in the domains, and the returned flag tells whether
 * it belongs to the right operand, so a caller needs the flag to read the states. A rule whose
 * subscripts make no sense ends in a logged SnFailure.
 */
#include "legacy/rules/sn/matching.h"

#include <algorithm>
#include <iterator>

#include "legacy/rules/sn/levels.h"
#include "legacy/rules/sn/subtrees.h"
#include "legacy/rules/sn/tests.h"
#include "legacy/rules/sn/walks.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {

namespace {

// Does not return: the checks below rely on the throw to stop the matching of a rule.
[[noreturn]] void Fail(const char* why) {
    Log_WriteAt(Here(), "%s", why);
    throw SnFailure{-1};
}

constexpr const char* kRepeatable = "meaningless rule -comparing two repeatable components";
constexpr const char* kNoPrevious = "meaningless use of previous subscript";

// Replaces what stood below each domain, so a list holds the tree of the operand that was built
// last.
void BuildBelow(const SN_OPERAND_T& operand, SnInstances& domains, SnEvaluation& rule) {
    for (SN_INSTANCE_T& domain : domains) domain.children = sn_build_subtree(operand, domain, rule);
}

/// Without subscript, ",N" and ",0" leave it open which occurrence is meant.
bool LeavesOpen(const SnSubscript& subscript) {
    return !subscript || subscript.kind == SnSubscriptKind::Some || subscript.kind == SnSubscriptKind::Zero;
}

/// Whether an operand can have several values in a domain.
bool sn_is_repeatable(const SN_OPERAND_T& operand, const SnInstances& domains, const SnEvaluation& rule) {
    // Without a domain nothing can repeat, and front() needs one. Only the first domain is looked
    // at, so the answer holds for the whole list only if its instances are of one kind.
    if (domains.empty()) return false;
    const SN_INSTANCE_T& domain = domains.front();
    // A field without a set of its own belongs to the set that is the domain.
    const int set = !operand.set && domain.kind == SnLevel::Set ? domain.number : operand.set;
    if (domain.kind == SnLevel::Message || domain.kind == SnLevel::Segment) {
        // Segments numbered up to the domain are settled by it. With segment 3 as domain,
        // "(3S)(5S)" can be left open only by segment 5.
        const auto isOpen = [&](const SN_SEGMENT_REF_T& segment) {
            return segment.set > domain.number && LeavesOpen(segment.subscript);
        };
        const std::span<const SN_SET_DEF_T> rows = rule.message.RowsFrom(set);
        if (std::ranges::any_of(operand.segments, isOpen) ||
            (!rows.empty() && rows[0].repeatable && LeavesOpen(operand.setSubscript)))
            return true;
    }
    // Asked for every kind of domain, since even a single set can give several values through a
    // field group or the rows of a table.
    return sn_in_field_group(set, operand.field, rule) || sn_is_columnar(set, rule);
}

/// Each letter on the right must stand on the left, too, at the same rank.
void CheckLetters(SnSubscripts left, SnSubscripts right) {
    const auto isLetter = [](const SN_SUBSCRIPT_T& subscript) { return subscript.subscript.IsLetter(); };
    int count = 0;
    auto next = left.begin();
    for (const SN_SUBSCRIPT_T& subscript : right) {
        if (!isLetter(subscript)) continue;
        ++count;
        // Letters are paired in order, each search starting behind the last hit. When the left has
        // none left, next stays at the end and the kinds go unchecked, so a letter on the right
        // alone passes.
        next = std::find_if(next, left.end(), isLetter);
        if (next == left.end()) continue;
        if (next->Kind() != subscript.Kind()) Fail("corresponding subscript do not match");
        ++next;
    }
    // Comes after the loop, so a mismatch of kinds is reported first. Two letters on the right
    // fail even when both have partners.
    if (count > 1) Fail("more than one corresponding supscript on an operand");
}

// Judges one domain at a time: the right tree hangs below a separate instance, the left one stays
// below the domain, and the result becomes the state of the domain itself.
void sn_match_plain(const SN_OPERAND_T& left, const SN_OPERAND_T& right, const SnPairing& pairing,
                    SnInstances& domains, SnEvaluation& rule) {
    for (SN_INSTANCE_T& domain : domains) {
        SnInstances others{domain.Alone()};
        BuildBelow(right, others, rule);
        domain.children = sn_build_subtree(left, domain, rule);
        domain.state = traverse_and_compare_right(pairing, domain.children, others, rule);
    }
}

void sn_match_corresponding(const SN_OPERAND_T& left, const SN_OPERAND_T& right, const SnPairing& pairing,
                            SnInstances& domains, SnEvaluation& rule) {
    // Copied before either tree is built, so that both lists hold the same domains at the same
    // index.
    SnInstances others = domains;
    BuildBelow(left, domains, rule);
    BuildBelow(right, others, rule);
    traverse_pairs_corresponding(pairing, domains, others, rule);
}

bool sn_match_previous_items(const SN_OPERAND_T& left, const SN_OPERAND_T& right, const SnPairing& pairing,
                             SnInstances& domains, SnEvaluation& rule) {
    // With a letter on the right only, the right tree goes into the domains. The left operand must
    // then have a single value in a domain, or it would be open which one is meant.
    const bool rightLed = FindLetter(pairing.right) && !FindLetter(pairing.left);
    if (rightLed && sn_is_repeatable(left, domains, rule)) Fail(kRepeatable);
    SnInstances others = domains;
    BuildBelow(rightLed ? right : left, domains, rule);
    BuildBelow(rightLed ? left : right, others, rule);
    // The left tree is passed first both times, whichever list it was built in; the flag says that
    // the right one leads.
    if (rightLed) {
        traverse_pairs_previous(pairing, others, domains, true, rule);
    } else {
        traverse_pairs_previous(pairing, domains, others, false, rule);
    }
    return rightLed;
}

/// The fields of one row of a table are compared with each other.
void MatchRows(SN_OPERAND_T left, SN_OPERAND_T right, SnComparison comparison, SnInstances& domains,
               SnEvaluation& rule) {
    // Must be asked first, as the next line puts a letter on the field itself.
    const bool hadLetter = sn_has_corresponding(left);
    // The same letter on both fields pairs them by row: F1 of row 2 meets F3 of row 2, not that of
    // row 1.
    left.fieldSubscript = right.fieldSubscript = {SnSubscriptKind::A};
    std::vector<SN_SUBSCRIPT_T> ofLeft = sn_collect_subscripts(left);
    // The right operand comes here without a letter, so one on the left has no partner. With it
    // taken out, the two field letters pair with each other.
    if (hadLetter) {
        const auto letter = std::ranges::find_if(ofLeft, [](const SN_SUBSCRIPT_T& subscript) {
            return subscript.subscript.IsLetter() && subscript.level != SnLevel::Field;
        });
        if (letter != ofLeft.end()) ofLeft.erase(letter);
    }
    const std::vector<SN_SUBSCRIPT_T> ofRight = sn_collect_subscripts(right);
    sn_match_corresponding(left, right, {ofLeft, ofRight, comparison}, domains, rule);
}

// Needed when the operands change places: left > right says the same as right < left. Comparisons
// other than these two come back unchanged.
SnComparison Exchanged(SnComparison comparison) {
    if (comparison == SnComparison::Greater) return SnComparison::Less;
    return comparison == SnComparison::Less ? SnComparison::Greater : comparison;
}

// One such subscript on either side is enough to let two repeatable operands be compared.
bool HasSelecting(SnSubscripts subscripts) {
    using enum SnSubscriptKind;
    return HasSubscript(subscripts, Some) || HasSubscript(subscripts, Zero) ||
           HasSubscript(subscripts, Previous);
}

/// What is compared with the occurrence before it, by how often the left operand occurs.
struct PreviousCounts {
    const SN_OPERAND_T& left;
    const SN_OPERAND_T& right;
    SnComparison comparison;
    bool ofRight;  ///< the right operand has a letter: the states belong to it
    SnEvaluation& rule;

    // Goes down both trees in step to the level of ",P", compares there and combines the states on
    // the way back up. When either list is empty, nothing is changed.
    void sn_match_previous(SnInstances& lefts, SnInstances& rights, SnSubscripts subscripts) const {
        if (lefts.empty() || rights.empty()) return;
        if (MatchesFirst(subscripts, rights) && subscripts[0].Kind() == SnSubscriptKind::Previous) {
            // An occurrence can only follow another of the same item, so both lists must hold the
            // same one.
            if (ItemOf(lefts.front(), rule) != ItemOf(rights.front(), rule)) Fail(kNoPrevious);
            ComparePairs(lefts, rights, subscripts.subspan(1));
            return;
        }
        // Either the subscripts ran out before a ",P" was reached, or the ",P" does not fit the
        // level of these instances.
        if (subscripts.empty() || subscripts[0].Kind() == SnSubscriptKind::Previous) Fail(kNoPrevious);
        const SnSubscripts below = Below(subscripts, rights);
        for (std::size_t i = 0; i < std::min(lefts.size(), rights.size()); ++i) {
            sn_match_previous(lefts[i].children, rights[i].children, below);
            // Only the tree that goes back to the caller is judged; the other one supplies the
            // partners.
            SN_INSTANCE_T& judged = ofRight ? rights[i] : lefts[i];
            judged.state = sn_combine_states(below, judged.children);
        }
    }

private:
    void ComparePairs(SnInstances& lefts, SnInstances& rights, SnSubscripts subscripts) const {
        // Seen from the right, the partner is the next occurrence on the left. With three on each
        // side, right 1 meets the count of left 2, right 2 that of left 3, and right 3 stays
        // undecided.
        if (ofRight) {
            for (std::size_t i = 0; i < rights.size(); ++i) {
                SnInstances alone = TakeOut(rights[i]);
                // Set first, so that an instance without a partner ends undecided.
                sn_set_states(alone, SnState::Undecided);
                if (i + 1 < lefts.size()) {
                    const int count = sn_count_present(left, SnInstances{lefts[i + 1]}, rule);
                    traverse_and_count(count, comparison, alone, subscripts, rule);
                }
                rights[i] = std::move(alone.front());
            }
            return;
        }
        // Seen from the left, the partner is the occurrence before: left 2 meets right 1, left 3
        // meets right 2. Left 1 has none and stays undecided.
        for (std::size_t i = 0; i < std::min(lefts.size(), rights.size()); ++i) {
            SnInstances alone = TakeOut(lefts[i]);
            sn_set_states(alone, SnState::Undecided);
            if (i > 0) {
                SnInstances previous{rights[i - 1].Alone()};
                BuildBelow(right, previous, rule);
                traverse_and_evaluate_subscripts(left, alone, previous, subscripts, comparison, rule);
            }
            lefts[i] = std::move(alone.front());
        }
    }
};

}  // namespace

bool sn_has_corresponding(const SN_OPERAND_T& operand) {
    return operand.kind == SnOperandKind::Item && FindLetter(sn_collect_subscripts(operand));
}

// A letter on the set, group or field wins at once. One on a segment is only remembered, and the
// last of those is taken if no better operand follows. The list must not be empty, and the result
// refers into it.
const SN_OPERAND_T& sn_pick_corresponding_operand(const SN_OPERAND_LIST_T& operands) {
    const SN_OPERAND_T* inSegment = nullptr;
    for (const SN_LISTED_OPERAND_T& listed : operands) {
        const SN_OPERAND_T& operand = listed.operand;
        if (operand.setSubscript.IsLetter() || operand.groupSubscript.IsLetter() ||
            operand.fieldSubscript.IsLetter())
            return operand;
        if (sn_has_corresponding(operand)) inSegment = &operand;
    }
    return inSegment ? *inSegment : operands.front().operand;
}

const SN_SUBSCRIPT_T* FindThis(SnSubscripts subscripts) {
    // The result points into the caller's subscripts, which must outlive it.
    const auto found = std::ranges::find(subscripts, SnSubscriptKind::This, &SN_SUBSCRIPT_T::Kind);
    return found == subscripts.end() ? nullptr : &*found;
}

bool sn_match_items(const SN_OPERAND_T& left, const SN_OPERAND_T& right, SnComparison comparison,
                    SnInstances& domains, SnEvaluation& rule) {
    const std::vector<SN_SUBSCRIPT_T> ofLeft = sn_collect_subscripts(left),
                                      ofRight = sn_collect_subscripts(right);
    const SnPairing pairing{ofLeft, ofRight, comparison};
    CheckLetters(ofLeft, ofRight);
    const bool hasLetter = FindLetter(ofRight);
    // Asked before the letters, because ",P" can stand together with them and that branch sorts
    // them out itself.
    if (HasSubscript(ofRight, SnSubscriptKind::Previous))
        return sn_match_previous_items(left, right, pairing, domains, rule);
    if (hasLetter && FindLetter(ofLeft)) {
        sn_match_corresponding(left, right, pairing, domains, rule);
        return false;
    }
    // The operand with the letter is the one to be judged, so the sides change places and the
    // comparison with them.
    if (hasLetter) {
        sn_match_plain(right, left, {ofRight, ofLeft, Exchanged(comparison)}, domains, rule);
        return true;
    }
    // Comes before the check below, which could refuse two bare fields of one table as repeatable.
    if (left.set == right.set && sn_is_columnar(left.set, rule) && !left.fieldSubscript &&
        !right.fieldSubscript) {
        MatchRows(left, right, comparison, domains, rule);
        return false;
    }
    // Fails only if both sides can have several values and neither has a subscript that selects
    // among them. Within field groups this is not asked.
    const bool inGroups = !domains.empty() && domains.front().kind == SnLevel::FieldGroup;
    if (!inGroups && !HasSelecting(ofLeft) && !HasSelecting(ofRight) &&
        sn_is_repeatable(left, domains, rule) && sn_is_repeatable(right, domains, rule))
        Fail(kRepeatable);
    sn_match_plain(left, right, pairing, domains, rule);
    return false;
}

bool sn_compare_items(const SN_OPERAND_T& left, const SN_OPERAND_T& right, SnComparison comparison,
                      SnInstances& domains, SnEvaluation& rule) {
    const std::vector<SN_SUBSCRIPT_T> subscripts = sn_collect_subscripts(right);
    const bool hasLetter = FindLetter(subscripts);
    if (HasSubscript(subscripts, SnSubscriptKind::Previous)) {
        SnInstances others = domains;
        BuildBelow(left, domains, rule);
        BuildBelow(right, others, rule);
        PreviousCounts{left, right, comparison, hasLetter, rule}.sn_match_previous(domains, others,
                                                                                   subscripts);
        // The states stand on the right tree here, so it replaces the left one in the domains.
        if (hasLetter) domains = std::move(others);
        return hasLetter;
    }
    for (SN_INSTANCE_T& domain : domains) {
        SnInstances alone{domain.Alone()};
        BuildBelow(left, alone, rule);
        if (hasLetter) {
            // Counted before the next build, which puts the right tree in place of the left one.
            const int count = sn_count_present(left, alone.front().children, rule);
            BuildBelow(right, alone, rule);
            traverse_and_count(count, comparison, alone, subscripts, rule);
        } else {
            SnInstances others{domain.Alone()};
            BuildBelow(right, others, rule);
            // For ",0" the states are turned round, which has to wait until the traversal has set
            // them.
            if (traverse_and_evaluate_subscripts(left, alone, others, subscripts, comparison, rule) ==
                SnSubscriptKind::Zero)
                sn_negate_states(alone);
        }
        domain = std::move(alone.front());
    }
    return hasLetter;
}

}  // namespace Legacy
