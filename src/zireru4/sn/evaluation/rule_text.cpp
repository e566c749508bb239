/*
 * Turns a parsed rule into one English sentence by walking its syntax tree and appending filled
 * phrases to a string. DescribeRule makes an SLFormatter, whose Describe overloads lead from the
 * rule through its expressions and paths down to sets, segments and subscripts. Wording comes from
 * the phrase table in the settings, looked up by Fill. Two flags carry context down the recursion:
 * whether the condition is being described, and whether logic surrounds a comparison. A comparison
 * needs the texts of its place and operands as separate strings, so TextOf renders those with a
 * fresh formatter.
 */
#include "zireru4/sn/evaluation/rule_text.h"

#include <ranges>
#include <span>
#include <string_view>
#include <utility>

#include <boost/format.hpp>

#include "runtime/capitalize_words.h"
#include "runtime/characters.h"
#include "runtime/text_padding.h"

namespace Zireru4::SN {
namespace {

// The type is a single bit, tested against the subscript's mask, so one subscript can match
// several rows.
struct SubscriptPhrase {
    std::uint32_t type;
    Phrase::Id phrase;
};

/// A subscript has the phrase of each of its types, in this order.
constexpr SubscriptPhrase kSubscriptPhrases[] = {
    {Subscript::NoOccurrence, Phrase::NoOccurrence},   {Subscript::This, Phrase::ThisOccurrence},
    {Subscript::Previous, Phrase::PreviousOccurrence}, {Subscript::Last, Phrase::LastOccurrence},
    {Subscript::Some, Phrase::SomeOccurrence},         {Subscript::Every, Phrase::EveryOccurrence},
};

/// In a statement and in a condition, in the order of Comparator.
constexpr struct {
    // The comparator's value is the index: OccursTimes is 11 and takes the twelfth row.
    Phrase::Id statement, condition;
} kComparatorPhrases[] = {
    {Phrase::MustUseAlternative, Phrase::UsesAlternative},
    {Phrase::MustNotUseAlternative, Phrase::DoesNotUseAlternative},
    {Phrase::MustEqual, Phrase::Equals},
    {Phrase::MustNotEqual, Phrase::DoesNotEqual},
    {Phrase::NumericallyMustEqual, Phrase::NumericallyEquals},
    {Phrase::NumericallyMustNotEqual, Phrase::NumericallyDoesNotEqual},
    {Phrase::MustBeGreaterThan, Phrase::IsGreaterThan},
    {Phrase::MustBeLessThan, Phrase::IsLessThan},
    {Phrase::MustOccurFewerThan, Phrase::OccursFewerThan},
    {Phrase::MustNotOccurTimes, Phrase::DoesNotOccurTimes},
    {Phrase::MustOccurMoreThan, Phrase::OccursMoreThan},
    {Phrase::MustOccurTimes, Phrase::OccursTimes},
};
// Compares only the counts; the order of the rows has to be kept by hand.
static_assert(std::size(kComparatorPhrases) == kComparators.size());

// True also when other bits are set besides Every.
bool IsEvery(const Subscript& subscript) {
    return (subscript.type & Subscript::Every) != 0;
}

/// Writes the text of a rule, phrase by phrase.
class SLFormatter {
public:
    explicit SLFormatter(const TextSettings& settings) : settings_(settings) {}

    const std::string& GetText() const { return text_; }

    void Describe(const Rule& rule) {
        Describe(rule.statement);
        // The statement has written only its path by now, because the Occurrence case has no words
        // for RequiredIf. Such a rule must have a condition, which is dereferenced here without a
        // test.
        if (rule.statement.reqPro == ReqPro::RequiredIf) {
            Write(Phrase::IsRequiredIf);
            DescribeCondition(*rule.condition);
            Write(Phrase::OtherwiseProhibited);
        } else if (rule.condition) {
            Write(Phrase::If);
            DescribeCondition(*rule.condition);
        }
        Write(Phrase::FullStop);
    }

private:
    void DescribeCondition(const Expression& condition) {
        // Stays set for the rest of the formatter's life, so the statement has to be described
        // before the condition.
        inCondition_ = true;
        Describe(condition);
    }

    void Describe(const Expression& expression) {
        switch (expression.kind) {
        case Expression::Kind::Occurrence:
            Describe(expression.path);
            if (expression.reqPro == ReqPro::Required)
                Write(inCondition_ ? Phrase::Occurs : Phrase::IsRequired);
            if (expression.reqPro == ReqPro::Prohibited)
                Write(inCondition_ ? Phrase::DoesNotOccur : Phrase::IsProhibited);
            break;
        case Expression::Kind::Assignment:
            Describe(expression.path);
            Write(Phrase::IsAssigned, expression.value);
            break;
        case Expression::Kind::Comparison:
            DescribeComparison(expression);
            break;
        default:
            DescribeLogic(expression);
        }
    }

    void DescribeLogic(const Expression& expression) {
        // The old value is put back at the end, so that leaving inner parentheses does not end the
        // logic around them: in "(A) and B", B is still described as part of the "and".
        const bool wasInLogic = std::exchange(inLogic_, true);
        if (expression.kind == Expression::Kind::Parentheses) {
            Write(Phrase::OpeningParenthesis);
            Describe(expression.parts[0]);
            Write(Phrase::ClosingParenthesis);
        } else {
            Describe(expression.parts[0]);
            Write(Phrase::Blank);
            Write(expression.kind == Expression::Kind::And ? Phrase::And : Phrase::Or);
            Write(Phrase::Blank);
            Describe(expression.parts[1]);
        }
        inLogic_ = wasInLogic;
    }

    /// "L must equal A or B"; inside "and" and "or" in full, "(L equals A or L equals B)".
    void DescribeComparison(const Expression& expression) {
        const auto& [statement, condition] =
            kComparatorPhrases[static_cast<std::size_t>(expression.comparator)];
        const Phrase::Id phrase = inCondition_ ? condition : statement;
        const std::string place = TextOf(expression.path);
        // A list of several operands brings its own "and" or "or", which would run into the
        // surrounding logic without parentheses.
        const bool inParentheses = inLogic_ && expression.rightOperands.size() > 1;

        if (inParentheses) Write(Phrase::OpeningParenthesis);
        for (const RightOperand& operand : expression.rightOperands) {
            // Compares addresses, not contents, so a repeated operand is not taken for the first
            // one.
            const bool isFirst = &operand == &expression.rightOperands.front();
            // Comparators with an empty joiner have a single operand and do not get here.
            if (!isFirst) WriteJoiningWord(RowOf(expression.comparator).joiner == "&" ? "and" : "or");
            const std::string value = TextOf(operand);
            // Outside logic only the first operand gets the place and the phrase, and later ones
            // follow as bare values. Inside logic each operand repeats both.
            text_ += isFirst || inLogic_ ? place + Fill(phrase, value) : value;
        }
        if (inParentheses) Write(Phrase::ClosingParenthesis);
    }

    void Describe(const RightOperand& operand) {
        if (operand.path) {
            Describe(*operand.path);
        } else if (!operand.value.empty()) {
            text_ += operand.value;
        } else {
            // Neither path nor text is left, so the operand is a field format: FF12-3 has its
            // numbers padded to 0012 and 003.
            Write(Phrase::FieldFormat);
            text_ += PadLeftWithZeros(4, std::to_string(operand.ffirn));
            Write(Phrase::Hyphen);
            text_ += PadLeftWithZeros(3, std::to_string(operand.fudn));
        }
    }

    void Describe(const Path& path) {
        std::span<const Segment> around = path.segments;
        if (path.set) {
            Describe(*path.set, !around.empty());
        } else {
            // Without a set, the innermost segment is the place itself, so the path must have at
            // least one segment. It is written without "in" and taken off the span, or the loop
            // below would write it again.
            if (!IsEvery(around.back().subscript)) Describe(around.back().subscript);
            Describe(around.back());
            around = around.first(around.size() - 1);
        }
        for (const Segment& segment : std::views::reverse(around)) {
            // Equality, not a bit test: a letter combined with another type is still written.
            if (segment.subscript.type == Subscript::Corresponding) continue;
            Write(Phrase::In);
            Describe(segment.subscript);
            Describe(segment);
        }
    }

    /// "Every occurrence" goes without saying for a set and for a field group, but not for what a field is
    /// in. In a segment only what the rule itself says is written.
    void Describe(const Set& set, bool isInSegment) {
        if (set.field)
            Write(set.field->significant ? Phrase::SignificantFieldIn : Phrase::FieldIn,
                  std::to_string(set.field->number));
        if (set.fieldGroupSubscript) {
            if (set.field || !IsEvery(*set.fieldGroupSubscript)) Describe(*set.fieldGroupSubscript);
            Write(Phrase::FieldGroupIn);
        }
        const bool isSetAlone = !set.field && !set.fieldGroupSubscript;
        // A lone set with Every gets no words, while a field in that set does, provided the path
        // has no segment. Within a segment only isWritten decides, unless the set stands alone
        // with Every.
        const bool goesWithoutSaying =
            (isSetAlone && IsEvery(*set.subscript)) || (isInSegment && !set.subscript->isWritten);
        if (!goesWithoutSaying) Describe(*set.subscript);
        // NameOf is called only for a numbered set, so kUnnumbered is never looked up in the
        // definition.
        const bool isNumbered = set.number != Set::kUnnumbered;
        Write(Phrase::Set, isNumbered ? std::to_string(set.number) : "^", isNumbered ? NameOf(set) : "^");
    }

    void Describe(const Segment& segment) {
        Write(Phrase::Segment);
        // An empty list means that the segment is given as a range from first to last.
        if (segment.numbers.empty()) {
            Write(Phrase::NumberRange, std::to_string(segment.first), std::to_string(segment.last));
        }
        std::string_view separator;
        for (const std::uint32_t number : segment.numbers) {
            text_.append(separator).append(std::to_string(number));
            separator = ", ";
        }
        Write(Phrase::Name, NameOf(segment));
    }

    void Describe(const Subscript& subscript) {
        // Numbered is compared as a whole and ends the description; the types below are bits, and
        // their phrases add up.
        if (subscript.type == Subscript::Numbered) {
            Write(Phrase::NumberedOccurrence, std::to_string(subscript.number));
            return;
        }
        for (const auto& [type, phrase] : kSubscriptPhrases) {
            if (subscript.type & type) Write(phrase);
        }
        // Kept out of the table because this phrase takes the letter as its value, and it comes
        // after the others.
        if (subscript.type & Subscript::Corresponding)
            Write(Phrase::Corresponding, std::string(1, subscript.letter));
    }

    /// The words of lists are no phrases.
    void WriteJoiningWord(std::string_view word) {
        Write(Phrase::Blank);
        text_ += word;
        Write(Phrase::Blank);
    }

    // The fresh formatter starts with both flags false, which is harmless for paths and operands,
    // since describing them reads neither flag.
    template <class Node> std::string TextOf(const Node& node) const {
        SLFormatter formatter(settings_);
        formatter.Describe(node);
        return formatter.text_;
    }

    std::string NameOf(const Set& set) const {
        const int number = static_cast<int>(set.number);
        const DefinitionForRules& definition = settings_.definition;
        const std::string name = settings_.longNames ? SplitWords(definition.GetSetXmlName(number))
                                                     : std::string(definition.GetSetName(number));
        // Upper case is decided before the long and short forms part, so it applies to both. The
        // remainder starts first.size() bytes in, which neither repeats nor splits the first
        // character.
        if (settings_.upperCaseNames) {  // the first letter stays as it is, as in TitleCase
            const std::string_view first = SubCharacters(name, 0, 1);
            return std::string(first) + UpperCase(std::string_view(name).substr(first.size()));
        }
        return settings_.longNames ? name : TitleCase(name);
    }

    std::string NameOf(const Segment& segment) const {
        // One name stands for the whole segment: that of the first listed number, or of the start
        // of the range.
        const std::uint32_t number = segment.numbers.empty() ? segment.first : segment.numbers.front();
        const std::string_view name = settings_.definition.GetSegmentName(static_cast<int>(number));
        return settings_.upperCaseNames ? std::string(name) : TitleCase(name);
    }

    template <class... Values> void Write(int phrase, const Values&... values) {
        text_ += Fill(phrase, values...);
    }

    /// Values are texts: a stream would write numbers as the host's locale has them. A phrase that is missing
    /// is empty, and takes no value.
    template <class... Values> std::string Fill(int number, const Values&... values) const {
        const auto phrase = settings_.phrases.find(number);
        // Values go in as arguments and not as part of the format, so a percent sign in a rule's
        // text stays as it is.
        return (boost::format(phrase == settings_.phrases.end() ? "" : phrase->second) % ... % values).str();
    }

    // Only a reference, shared with the formatters that TextOf makes, so the settings must outlive
    // them all.
    const TextSettings& settings_;
    std::string text_;
    bool inCondition_ = false;
    bool inLogic_ = false;  ///< between the operands of "and" and "or", or in parentheses
};

}  // namespace

std::string DescribeRule(const Rule& rule, const TextSettings& settings) {
    // One formatter for each rule, since the text only grows and inCondition_ is not cleared.
    SLFormatter formatter(settings);
    formatter.Describe(rule);
    return formatter.GetText();
}

}  // namespace Zireru4::SN
