#include "legacy/rules/acn/parser.h"

#include <algorithm>
#include <optional>

#include "legacy/rules/acn/reports.h"
#include "legacy/rules/acn/scanner.h"

// Operators of the same level group from the left, and a construct such as "when" takes all that follows it.

namespace Legacy {

using Kind = AcnToken::Kind;
using enum AcnOperator;

namespace {

struct SyntaxError {};
struct TooDeep {};

class AcnParser {
public:
    AcnParser(std::string_view text, std::string_view messageId) : scanner_(text), messageId_(messageId) {}

    std::vector<AcnRule> Read() {
        std::vector<AcnRule> rules;
        while (Peek().kind != Kind::End) {
            number_ = static_cast<int>(rules.size()) + 1;
            nesting_ = 0;
            try {
                rules.push_back(ReadRule());
            } catch (const SyntaxError&) {
                while (!IsNext(";") && Peek().kind != Kind::End) Take();
                LogError(AcnError::kSyntax);
                if (TakeIf(";")) rules.emplace_back();
            } catch (const TooDeep&) {
                LogError(AcnError::kSyntax);
                break;
            }
        }
        return rules;
    }

private:
    /// Whoever walks over a tree uses the stack for each level; reading one takes more of it.
    static constexpr int kMostLevels = 1000, kMostNested = 500;

    // ---- Tokens

    const AcnToken& Peek() {
        if (!next_) next_ = scanner_.Next();
        return *next_;
    }
    /// Lasts until the next one is taken: whoever reads a nested expression keeps nothing that is large.
    AcnToken& Take() {
        Peek();
        taken_ = std::move(*next_);
        next_.reset();
        return taken_;
    }
    AcnToken& Expect(Kind kind) {
        if (Peek().kind != kind) throw SyntaxError();
        return Take();
    }
    char ExpectLetter() { return Expect(Kind::Letter).text[0]; }

    bool IsNext(std::string_view word) { return Peek().text == word; }
    bool TakeIf(std::string_view word) {
        const bool isNext = IsNext(word);
        if (isNext) next_.reset();
        return isNext;
    }
    void Expect(std::string_view word) {
        if (!TakeIf(word)) throw SyntaxError();
    }

    void LogError(const char* error) { Report(AcnRuleError(error), messageId_, number_); }

    // ---- Nodes

    using Draft = std::unique_ptr<AcnExpression>;

    template <class... Operands> Draft Join(AcnOperator operation, Operands... operands) {
        auto node = std::make_unique<AcnExpression>();
        node->operation = operation;
        (node->operands.push_back(std::move(operands)), ...);
        return node;
    }
    AcnNode Finish(Draft node) {
        for (const AcnNode& operand : node->operands) node->depth = std::max(node->depth, operand->depth + 1);
        for (const AcnElement& element : node->elements) {
            if (element.subscript) node->depth = std::max(node->depth, element.subscript->depth + 1);
        }
        if (node->depth > kMostLevels) throw TooDeep();
        return node;
    }
    template <class... Operands> AcnNode Make(AcnOperator operation, Operands... operands) {
        return Finish(Join(operation, std::move(operands)...));
    }
    AcnNode MakeValue(AcnOperator operation, AcnValue::Data value) {
        Draft node = Join(operation);
        node->value = std::move(value);
        return node;
    }

    // ---- Rules and expressions

    AcnRule ReadRule() {
        if (TakeIf(";")) return {};
        return {ReadUntil(";")};
    }

    AcnNode ReadUntil(std::string_view word) {
        AcnNode expression = ReadExpression();
        Expect(word);
        return expression;
    }

    /// Reads on while operators bind more tightly than what is around.
    AcnNode ReadExpression(int outerLevel = kOutermostLevel) {
        if (++nesting_ > kMostNested) throw TooDeep();
        AcnNode left = ReadOperand();
        while (Peek().kind == Kind::Infix && LevelOf(Peek().operation) < outerLevel) {
            const AcnOperator operation = Take().operation;
            AcnNode right = operation == Matches ? MakeValue(Pattern, std::move(taken_.value))
                                                 : ReadExpression(LevelOf(operation));
            left = Make(operation, std::move(left), std::move(right));
        }
        --nesting_;
        return left;
    }

    AcnNode ReadOperand() {
        switch (Peek().kind) {
        case Kind::Reference:
        case Kind::Label:
        case Kind::Letter:
            return ReadItemOrTest();
        case Kind::Literal:
            return MakeValue(Literal, std::move(Take().value));
        default:
            break;
        }
        if (TakeIf("(")) return ReadUntil(")");
        if (TakeIf("not")) return Make(Not, ReadExpression(LevelOf(Not)));
        // Only "matches" binds more tightly than these.
        if (TakeIf("+")) return ReadExpression(LevelOf(Negative));
        if (TakeIf("-")) return Make(Negative, ReadExpression(LevelOf(Negative)));
        if (TakeIf("size of")) return Make(Size, ReadExpression(LevelOf(Negative)));
        if (TakeIf("repetitions of")) return Make(Repetitions, ReadItemOrGroup());
        if (TakeIf("convert")) {
            AcnNode value = ReadExpression();
            return Make(Expect(Kind::Conversion).operation, std::move(value));
        }
        if (TakeIf("extract")) {
            Expect("(");
            AcnNode text = ReadUntil(","), start = ReadUntil(","), length = ReadUntil(")");
            return Make(Extract, std::move(text), std::move(start), std::move(length));
        }
        if (TakeIf("when")) {
            AcnNode condition = ReadUntil(":");
            return Make(When, std::move(condition), ReadExpression());
        }
        if (TakeIf("if")) {
            AcnNode condition = ReadUntil("then"), consequence = ReadUntil("else");
            return Make(If, std::move(condition), std::move(consequence), ReadExpression());
        }
        if (TakeIf("for all")) return ReadNaming(ForAll, ReadItemOrGroup(), "indexed by");
        if (TakeIf("for some")) return ReadNaming(ForSome, ReadItemOrGroup(), "indexed by");
        if (TakeIf("for none")) return ReadNaming(ForNone, ReadItemOrGroup(), "indexed by");
        if (TakeIf("with value of")) return ReadNaming(WithValue, ReadExpression(), "named");
        if (TakeIf("with")) return ReadNaming(WithItem, ReadItem(), "named");
        if (TakeIf("select")) return ReadSelect();
        throw SyntaxError();
    }

    /// The rest of a construct that gives a letter to something.
    AcnNode ReadNaming(AcnOperator operation, AcnNode named, std::string_view word) {
        Expect(word);
        const char letter = ExpectLetter();
        Expect(":");
        Draft node = Join(operation, std::move(named), ReadExpression());
        node->letter = letter;
        return Finish(std::move(node));
    }

    AcnNode ReadSelect() {
        Draft node = Join(Select, ReadItem());
        Expect("from");
        do node->operands.push_back(ReadCase());
        while (!IsNext("others") && !IsNext("end"));
        if (!TakeIf("end")) {
            Expect("others");
            Expect(":");
            node->operands.push_back(Make(Others, ReadExpression()));
        }
        return Finish(std::move(node));
    }

    AcnNode ReadCase() {
        Draft node = Join(Case);
        if (TakeIf("case nodata")) {
            node->operation = CaseNodata;
        } else if (TakeIf("case absent")) {
            node->operation = CaseAbsent;
        } else {
            Expect("case");
            do node->elements.push_back(ReadAlternative());
            while (TakeIf(","));
            if (TakeIf("as")) {
                node->operation = CaseNamed;
                node->letter = ExpectLetter();
            }
        }
        Expect(":");
        node->operands.push_back(ReadExpression());
        return Finish(std::move(node));
    }

    // ---- Items of the message

    AcnNode ReadItemOrTest() {
        AcnNode item = ReadItemOrGroup();
        const AcnToken& next = Peek();
        const bool isGroup = item->elements.back().kind == AcnRefKind::FieldGroup;
        if (isGroup && next.operation != Present && next.operation != Absent) throw SyntaxError();
        if (next.kind == Kind::Test) return Make(Take().operation, std::move(item));
        if (!TakeIf("is")) return item;
        Draft test = Join(IsAlternative, std::move(item));
        test->elements.push_back(ReadAlternative());
        return Finish(std::move(test));
    }

    AcnNode ReadItem() {
        Draft item = Join(Item);
        item->elements = ReadElements();
        return Finish(std::move(item));
    }

    AcnNode ReadItemOrGroup() {
        Draft item = Join(Item);
        item->elements = ReadElements();
        if (TakeIf("field group")) item->elements.push_back({.kind = AcnRefKind::FieldGroup});
        return Finish(std::move(item));
    }

    /// Elements with dots between them. Only the first may be a letter.
    std::vector<AcnElement> ReadElements() {
        std::vector<AcnElement> elements;
        do {
            const bool isLetter = elements.empty() && Peek().kind == Kind::Letter;
            elements.push_back(isLetter ? AcnElement{.letter = ExpectLetter()} : ReadIdentifier());
            if (TakeIf("[")) elements.back().subscript = ReadUntil("]");
        } while (TakeIf("."));
        return elements;
    }

    /// "#US4 SHIP": the word is for the reader.
    AcnElement ReadIdentifier() {
        if (Peek().kind == Kind::Label) {
            LogError(AcnError::kLabelWithoutReference);
            throw SyntaxError();
        }
        const AcnToken reference = Expect(Kind::Reference);
        const std::string_view label = Expect(Kind::Label).text;
        return {.kind = reference.item,
                .type = reference.type,
                .number = reference.number,
                .name = std::string(label)};
    }

    AcnElement ReadAlternative() {
        AcnElement element = ReadIdentifier();
        if (element.kind == AcnRefKind::Alternative) return element;
        LogError(AcnError::kNoAlternative);
        throw SyntaxError();
    }

    AcnScanner scanner_;
    std::string_view messageId_;
    std::optional<AcnToken> next_;
    AcnToken taken_;
    int number_ = 1;  ///< of the rule that is read
    int nesting_ = 0;
};

}  // namespace

std::vector<AcnRule> ParseAcnRules(std::string_view text, std::string_view messageId) {
    return AcnParser(text, messageId).Read();
}

}  // namespace Legacy
