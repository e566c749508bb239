#include <algorithm>

#include <boost/container/flat_set.hpp>
#include <dunex/functions.h>

#include "api/plain/class_type.h"
#include "api/plain/error_codes.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/message/check/empty_parts.h"
#include "legacy/message/check/set_content.h"
#include "legacy/rules/conditions/conditions.h"

namespace Legacy {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Dunex::Engine::OwnedTree;

namespace {

/// The host wants no more than the first finding.
struct FirstIsEnough {};

/// Walks a tree from the top down, and judges each level by the rows of its segment.
class TreeCheck {
public:
    TreeCheck(const OpenMessage& message, int options, std::vector<Finding>& found)
        : message_(message), index_(message.grammar.Index()), options_(options), found_(found) {}

    /// The rows of one level of the definition, and the segment that they belong to.
    struct Level {
        int segment = 0;  ///< its "(START)"; 0 at the top
        int first = 0, last = 0;
        int firstSet = 1;  ///< counts the sets of the message
    };

    void CheckLevel(const MtfNode* first, const Level& level) {
        Position position{level};
        bool isFirst = true;
        for (const MtfNode* node = first; node; node = node->next) {
            const Shared::IndexedSet* const set = index_.FindSet(node->GetProd());
            if (!set || set->sfi.empty()) {
                Finding finding = About(ErrorCode::UnknownSet, level);
                finding.set_number = node->GetProd();
                Report(std::move(finding));
                ordinal_ += CountSets(*node);
                continue;
            }
            if (Wants(Dunex::Engine::kCheckStructure)) CheckPosition(*node, *set, position, isFirst);
            isFirst = false;
            position.seen.insert(node->GetProd());
            CheckContent(*node, *set, level);
        }
        if (Wants(Dunex::Engine::kCheckStructure)) CheckMissing(position);
    }

private:
    /// How far a level has been read.
    struct Position {
        const Level& level;
        const Shared::IndexedSet* set = nullptr;  ///< the last one that stood right
        const KnownSet* before = nullptr;         ///< the same, as the grammar knows it
        bool hasRemarks = false;                  ///< information on the message has come
        boost::container::small_flat_set<int, 16> seen = {};
    };

    bool Wants(int option) const { return options_ & option; }

    // ---- The order of sets

    void CheckPosition(const MtfNode& node, const Shared::IndexedSet& set, Position& position, bool isFirst) {
        const bool isSpecial = set.position == 0;
        const bool isFirstOfSegment = isFirst && position.level.segment != 0;
        const bool mayBeginAnywhere = index_.classDefinition.class_type & kVmf;
        const bool isInformation = isSpecial && set.setNumber != kUnrecognisedSet;
        bool isRight = (!isInformation || !position.before ||
                        message_.grammar.InformationMayFollow(*position.before, set.setNumber)) &&
                       !(set.setNumber == kGroupInformation && isSpecial &&
                         (isFirstOfSegment || (position.level.segment == 0 && ordinal_ == 2)));
        if (isRight && isSpecial) {
            isRight =
                !isFirstOfSegment && (set.setNumber != kMessageInformation || index_.remarksPosition != 0);
        } else if (isRight) {
            isRight = IsInOrder(node, set, position);
            if (isRight && isFirstOfSegment && !mayBeginAnywhere && !OpensSegment(set, position.level)) {
                ReportSet(ErrorCode::NoInitialSet, set, position.level);
                position.seen.insert(position.level.segment + 1);  // no more is to be said of that one
            }
        }
        if (!isRight) return ReportSet(ErrorCode::SetOutOfPlace, set, position.level);
        // Remarks may have a row of their own.
        position.before = message_.grammar.FindSet(set.sfi);
        position.hasRemarks |= position.before && position.before->specialNumber == kMessageInformation;
        if (!isSpecial) position.set = &set;
    }

    bool OpensSegment(const Shared::IndexedSet& set, const Level& level) const {
        return set.initial || message_.grammar.MayBegin(level.segment, set.position);
    }

    bool IsInOrder(const MtfNode& node, const Shared::IndexedSet& set, const Position& position) const {
        const Level& level = position.level;
        if (set.parentSegment != level.segment || set.position < level.first) return false;
        if (set.position > level.last && node.GetKind() == MtfNodeKind::Set && !node.IsValid()) return false;
        const bool isFreeOrder = position.set && set.sequenceGroupStart != 0 &&
                                 set.sequenceGroupStart == position.set->sequenceGroupStart;
        const bool isBehind = !position.set || set.position >= position.set->position || isFreeOrder;
        if (!isBehind) return false;
        if (position.hasRemarks && set.position <= index_.remarksPosition) return false;
        const bool mayRepeat = set.segmentStart || (set.repeatable && !set.segmentEnd);
        if (position.seen.contains(set.position) && !mayRepeat) return false;
        const bool isSecondChoice = set.initial && !set.repeatable && position.set && position.set->initial &&
                                    position.set->position != set.position &&
                                    message_.grammar.AreAlternatives(position.set->position, set.position);
        return !isSecondChoice;
    }

    /// Of a choice one set is enough, and one finding.
    void CheckMissing(const Position& position) {
        boost::container::small_flat_set<int, 16> known;
        for (const int row : position.seen) known.insert(message_.grammar.ChoiceOf(row));
        for (int row = position.level.first; row <= position.level.last; ++row) {
            const Shared::IndexedSet& set = *index_.FindSet(row);
            if (set.parentSegment != position.level.segment || set.segmentEnd || !set.IsMandatory()) continue;
            if (!known.insert(message_.grammar.ChoiceOf(row)).second) continue;
            Finding finding =
                About(set.segmentStart ? ErrorCode::MissingSegment : ErrorCode::MissingSet, position.level);
            Name(finding, set);
            finding.missing_set = row;
            finding.set_ordinal = 0;
            Report(std::move(finding));
        }
    }

    // ---- What is in a node

    void CheckContent(const MtfNode& node, const Shared::IndexedSet& set, const Level& level) {
        if (node.GetKind() == MtfNodeKind::Segment) {
            if (!set.segmentStart) {
                ReportSet(ErrorCode::IllegalSegment, set, level);
                ordinal_ += CountSets(node);
                return;
            }
            const int last = level.last ? std::min(set.lastRow - 1, level.last) : set.lastRow - 1;
            CheckLevel(node.GetFirstChild(),
                       {set.position, std::max(set.position + 1, level.first), last, ordinal_});
            return;
        }
        if (set.segmentStart) {
            ReportSet(ErrorCode::SegmentExpected, set, level);
        } else if (set.setNumber == kUnrecognisedSet) {
            Finding finding = About(ErrorCode::UnrecognisedSet, level);
            finding.set_name = node.GetText();
            finding.set_number = kUnrecognisedSet;
            Report(std::move(finding));
        } else {
            for (Finding& finding : CheckSetContent(message_, set, node.GetFirstChild(), options_)) {
                finding.set_name = set.sfi;
                finding.element_name = set.name;
                Place(finding, level);
                Report(std::move(finding));
            }
        }
        ++ordinal_;
    }

    // ---- Findings

    void Place(Finding& finding, const Level& level) const {
        finding.set_ordinal = ordinal_;
        if (level.segment == 0) return;
        finding.segment_name = message_.grammar.FirstSetOf(level.segment)->sfi;
        finding.segment = level.firstSet;
    }

    /// A segment goes by its first set.
    void Name(Finding& finding, const Shared::IndexedSet& set) const {
        const Shared::IndexedSet& named = set.segmentStart ? *message_.grammar.FirstSetOf(set.position) : set;
        finding.set_name = named.sfi;
        finding.element_name = named.name;
    }

    Finding About(ErrorCode code, const Level& level) const {
        Finding finding;
        finding.code = code;
        Place(finding, level);
        return finding;
    }

    void ReportSet(ErrorCode code, const Shared::IndexedSet& set, const Level& level) {
        Finding finding = About(code, level);
        Name(finding, set);
        Report(std::move(finding));
    }

    void Report(Finding finding) {
        found_.push_back(std::move(finding));
        if (!Wants(Dunex::Engine::kReportAllErrors)) throw FirstIsEnough();
    }

    const OpenMessage& message_;
    const Shared::DefinitionIndex& index_;
    const int options_;
    std::vector<Finding>& found_;
    int ordinal_ = 1;
};

/// The tree that a receiver reads from the bits of a binary message; null when it cannot be sent as it is.
OwnedTree AsReceived(const OpenMessage& message, const MtfNode* tree) {
    std::string bits;
    std::vector<Finding> found;
    OwnedTree received;
    if (FormatBinary(message, tree, bits) == 0) ParseBinary(message, bits, found, received);
    return received;
}

int JudgeTree(const OpenMessage& message, const MtfNode* tree, int options, const TreeCheck::Level& level,
              bool isPart, std::vector<Finding>& found) try {
    TreeCheck(message, options, found).CheckLevel(tree, level);
    if (!found.empty()) return 0;  // rules and lengths say something only about right sets

    const Shared::DefinitionIndex& index = message.grammar.Index();
    const bool withSnRules =
        (options & Dunex::Engine::kCheckRules) && (options & Dunex::Engine::kCheckStructure);
    const MessageRules& rules = message.catalogue.Get<MessageRules>(message.stored);
    const bool hasRules = !rules.sn.empty() || !rules.acn.empty();
    const OwnedTree received = index.binary && hasRules ? AsReceived(message, tree) : nullptr;
    if (received) tree = received.get();
    RuleCheck ruleCheck(index, rules);
    if (!rules.sn.empty() && withSnRules && !isPart)
        ruleCheck.JudgeSnRules(SnMessageOfTree(index, tree), found);
    if (!rules.acn.empty()) {
        const AcnRange range{isPart, level.first, level.last, level.segment};
        if (const int status = ruleCheck.JudgeConditions(tree, range, found)) return status;
    }

    const int mostLines = index.classDefinition.max_lines;
    if (!isPart && mostLines > 0 && HasMoreLines(message.grammar, tree, mostLines)) {
        found.push_back({.code = ErrorCode::TooManyLines});
    }
    return 0;
} catch (const FirstIsEnough&) {
    return 0;
}

}  // namespace

int ValidateTree(const OpenMessage& message, const MtfNode* tree, int options, int segmentStart, int firstSet,
                 int lastSet, std::vector<Finding>& found) {
    const Shared::DefinitionIndex& index = message.grammar.Index();
    // The content of a segment is a part of its message: rules have no say about the sets around it.
    const Shared::IndexedSet* const segment = index.FindSet(segmentStart);
    if (segmentStart != 0 && !(segment && segment->segmentStart)) return Status::kNoFirstSet;
    if (segment && firstSet == 0 && lastSet == 0) {
        firstSet = segment->position;
        lastSet = segment->lastRow;
    }
    const bool isPart = firstSet != 0 || lastSet != 0;
    if (const int status = message.grammar.CheckPart(firstSet, lastSet)) return status;
    const int first = std::max(1, firstSet), last = lastSet == 0 ? index.RowCount() : lastSet;

    const FilledTree filled =
        WithoutEmptyParts(message.grammar, tree, options & Dunex::Engine::kCheckEmptyParts);
    const int status = JudgeTree(message, filled.first, options, {segmentStart, first, last}, isPart, found);
    for (Finding& finding : found) filled.NumberAsInWhole(finding);
    return status;
}

}  // namespace Legacy
