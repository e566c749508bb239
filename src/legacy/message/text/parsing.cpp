#include <algorithm>
#include <iterator>

#include "api/plain/error_codes.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/message/processing.h"
#include "legacy/message/text/set_lines.h"
#include "legacy/message/text/set_parser.h"
#include "legacy/message/text/set_placement.h"
#include "legacy/message/text/tree_builder.h"
#include "legacy/rules/conditions/conditions.h"

// The road of a text:
//
//     set_lines       lines → sets, with what is wrong with the lines
//     set_parser      sets → fields, each with its entry of the set definition
//     set_placement   sets → rows of the message definition; values that are forced
//     rules           another placement, when one breaks fewer rules
//     tree_builder    sets and fields → nodes
//     grading         findings → status

namespace Legacy {

namespace {

/// So many placements of one text are judged by rules at most. A hostile text could have millions.
constexpr std::size_t kMostPlacements = 100;
/// Together they have about so many sets and fields at most: long texts are judged less often, but at least
/// twice.
constexpr std::size_t kMostJudgedParts = 500'000;

void ReportLines(const ParsedMessage& message, std::vector<Finding>& found) {
    for (const SetLine& set : message.sets) {
        if (set.error == ErrorCode::None) continue;
        Finding& finding = found.emplace_back();
        finding.code = set.error;
        finding.line = set.errorLine;
        finding.set_name = set.identifier;
        finding.set_ordinal = set.ordinal;
        finding.isAboutLayout = set.isAboutLayout;
        if (set.error == ErrorCode::UnrecognisedSet) {
            finding.set_name = set.set->sfi;
            finding.element_name = set.identifier;
            finding.set_number = kUnrecognisedSet;
        }
    }
}

/// The message as SN rules see it, with its present places.
SnMessage SnMessageOfText(const MessageGrammar& grammar, const ParsedMessage& message) {
    SnMessage view(grammar.Index());
    for (const SetLine& set : message.sets) {
        SnSet& seen = view.AddSet(grammar.Index().FindSet(set.place.row));
        seen.sfi = set.set->sfi;
        seen.name = set.set->specialNumber == kUnrecognisedSet ? set.identifier : std::string_view();
        seen.line = set.firstLine;
        for (const Segment* segment = set.place.segment; segment; segment = segment->parent) {
            if (segment->firstSet == set.ordinal)
                view.AddSegment(segment->start, segment->firstSet, segment->lastSet);
        }
        seen.fields.reserve(set.fields.size());
        for (const ParsedField& field : set.fields) {
            seen.fields.push_back(
                {.definition = field.entry > 0 ? &set.set->grammar->Entry(field.entry) : nullptr,
                 .value = field.value,
                 .isFaulty = field.isFaulty,
                 .line = field.line});
        }
    }
    return view;
}

/// One text on its road.
class TextReader {
public:
    TextReader(const OpenMessage& message, std::vector<Finding>& found)
        : catalogue_(message.catalogue), stored_(message.stored), grammar_(message.grammar), found_(found) {}

    /// Answers 0, or a negative status when the text could not be looked at.
    int Read(std::string_view text, ValidateOptions options) {
        if (const int status = grammar_.CheckPart(options.firstSet, options.lastSet)) return status;
        const MessagePart part = PartOf(grammar_, options.firstSet, options.lastSet);
        options.sequence |= options.rules;
        options.values |= options.rules;
        if (!options.sequence && !options.values) return 0;

        const bool hasEndMarker = *grammar_.Index().classDefinition.end_of_set_marker;
        for (const bool joinsUnknown : {true, false}) {
            message_ = {};
            found_.clear();
            ReadSets(text, options, joinsUnknown);
            // What is no part of the set before it gives that too many fields.
            const bool isTooMuch =
                std::ranges::find(found_, ErrorCode::TooManyFields, &Finding::code) != found_.end();
            if (!isTooMuch || hasEndMarker != options.keepUnrecognised) break;
        }
        if (message_.sets.empty() || (options.stopAtFirst && !found_.empty())) return 0;
        if (!options.sequence) return 0;
        SetPlacement placement(grammar_, message_, part);
        const bool isPlaced = placement.Place(options.values && part.isWhole, found_);
        if (isPlaced && placement.IsRight() && options.rules && part.isWhole) return CheckRules(placement);
        if (options.stopAtFirst && found_.size() > 1) found_.resize(1);
        return 0;
    }

    /// The tree of the message. When rules have looked at it, it is there already.
    Dunex::Engine::OwnedTree TakeTree(bool buildComponents) {
        if (judgedTree_ && !buildComponents) return std::move(judgedTree_);
        return BuildTree(grammar_, message_, buildComponents);
    }

private:
    void ReadSets(std::string_view text, const ValidateOptions& options, bool joinsUnknown) {
        ReadSetLines(grammar_, text, {options.keepUnrecognised, joinsUnknown}, message_);
        ReportLines(message_, found_);
        KeepLayoutFindings(found_, options.layout);
        if (options.stopAtFirst && !found_.empty()) return;
        std::erase_if(message_.sets, [](const SetLine& set) { return set.ordinal == 0; });
        if (!options.values) return;
        const ValueRules rules{catalogue_, *grammar_.MessageClass()};
        ParseSets(rules, grammar_, options.stopAtFirst, message_, found_);
        KeepLayoutFindings(found_, options.layout);
    }

    /// Looks for the placement that breaks the fewest rules.
    int CheckRules(SetPlacement& placement) {
        const MessageRules& rules = catalogue_.Get<MessageRules>(stored_);
        if (rules.sn.empty() && rules.acn.empty()) return 0;

        RuleCheck check(grammar_.Index(), rules);
        std::vector<Finding> fewest;
        std::vector<FoundRow> best;
        std::size_t parts = message_.sets.size();
        for (const SetLine& set : message_.sets) parts += set.fields.size();
        const std::size_t mostTries = std::clamp<std::size_t>(kMostJudgedParts / parts, 2, kMostPlacements);
        for (std::size_t tries = 1;; ++tries) {
            std::vector<Finding> broken;
            // What SN rules see of the message is gone before there is a tree: long texts need much memory.
            if (!rules.sn.empty()) check.JudgeSnRules(SnMessageOfText(grammar_, message_), broken);
            Dunex::Engine::OwnedTree tree;
            if (!rules.acn.empty()) {
                tree = BuildTree(grammar_, message_, false);
                if (const int status = check.JudgeConditions(tree.get(), {}, broken); status < 0)
                    return status;
            }
            // A rule that was left out this time may be broken all the same.
            if (tries == 1 || (!check.HasGivenUp() && broken.size() < fewest.size())) {
                fewest = std::move(broken);
                best = placement.Rows();
                judgedTree_ = std::move(tree);
            }
            if (fewest.empty() || check.HasGivenUp() || tries == mostTries || !placement.PlaceAnew()) break;
        }
        placement.Accept(best);
        if (!HasForeignLine()) std::ranges::move(fewest, std::back_inserter(found_));
        return 0;
    }

    /// Such a line may be the very set that a rule asks for.
    bool HasForeignLine() const {
        return std::ranges::any_of(found_, [](const Finding& finding) {
            const bool isForeign =
                finding.code == ErrorCode::TextBehindSet || finding.code == ErrorCode::UnknownSet ||
                finding.code == ErrorCode::SetNotInMessage || finding.code == ErrorCode::UnrecognisedSet;
            return isForeign && !finding.isAboutLayout;
        });
    }

    const Catalogue& catalogue_;
    const Model::Message& stored_;
    const MessageGrammar& grammar_;
    std::vector<Finding>& found_;
    ParsedMessage message_;
    Dunex::Engine::OwnedTree judgedTree_;  ///< null when no rule needed one
};

}  // namespace

int ValidateText(const OpenMessage& message, std::string_view text, const ValidateOptions& options,
                 std::vector<Finding>& found) {
    return TextReader(message, found).Read(text, options);
}

int ParseText(const OpenMessage& message, std::string_view text, const ParseOptions& options,
              std::vector<Finding>& found, Dunex::Engine::OwnedTree& tree) {
    TextReader reader(message, found);
    ValidateOptions checks;
    checks.firstSet = options.firstSet;
    checks.lastSet = options.lastSet;
    checks.layout = LayoutFindings::None;
    checks.keepUnrecognised = options.keepUnrecognised;
    checks.rules = true;
    if (const int status = reader.Read(text, checks); status < 0) return status;

    const int grade = GradeFindings(found, false, options.reportWarnings);
    if (grade != Status::kNoTree) tree = reader.TakeTree(options.buildComponents);
    return grade;
}

}  // namespace Legacy
