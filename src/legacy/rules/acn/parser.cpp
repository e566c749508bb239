#include "legacy/rules/acn/parser.h"

#include <optional>

#include "legacy/rules/acn/reports.h"
#include "legacy/rules/acn/scanner.h"

// Expressions are read by binding power. Operators of the same power group from the left, and a construct
// such as "when" takes all that follows it.

namespace Legacy {

using Kind = AcnToken::Kind;

namespace {

/// How tightly an operator binds; the operands of "not", "-" and "size of" are read with the power of these.
enum Power {
    kAnything = 0,
    kLogical = 10,
    kNot = 20,
    kComparison = 30,
    kConcatenation = 40,
    kSum = 50,
    kProduct = 60,
    kMinus = 70,
    kSizeOf = 80,
    kMatches = 90
};

/// 0 for a token that is no operator between operands.
Power PowerOf(Kind kind) {
    switch (kind) {
    case Kind::Logical:
        return kLogical;
    case Kind::Comparison:
        return kComparison;
    case Kind::Concatenation:
        return kConcatenation;
    case Kind::Sum:
        return kSum;
    case Kind::Product:
        return kProduct;
    case Kind::Matches:
        return kMatches;
    default:
        return kAnything;
    }
}

struct SyntaxError {};
struct TooDeep {};

class AcnParser {
public:
    AcnParser(std::string_view text, std::string_view messageId) : scanner_(text), messageId_(messageId) {}

    AcnParseResult Read() {
        AcnParseResult result;
        while (Peek().kind != Kind::End) {
            number_ = static_cast<int>(result.rules.size()) + 1;
            nesting_ = 0;
            try {
                result.rules.push_back(ReadRule());
            } catch (const SyntaxError&) {
                while (Peek().kind != Kind::Separator && Peek().kind != Kind::End) Take();
                Report(AcnError::Syntax);
                result.status = 3;
                if (!TakeIf(Kind::Separator)) {
                    result.status = 1;
                    return result;
                }
                result.rules.emplace_back();
            } catch (const TooDeep&) {
                Report(AcnError::Syntax);
                result.status = 2;
                return result;
            }
        }
        if (result.rules.empty()) result.status = 1;
        return result;
    }

private:
    /// Whoever walks over a tree uses the stack for each level; reading one takes more of it.
    static constexpr int kMostLevels = 1000, kMostNested = 500;

    // ---- Tokens

    const AcnToken& Peek() {
        if (!next_) next_ = scanner_.Next();
        return *next_;
    }
    AcnToken Take() {
        AcnToken token = Peek();
        next_.reset();
        return token;
    }
    bool TakeIf(Kind kind) {
        const bool isNext = Peek().kind == kind;
        if (isNext) next_.reset();
        return isNext;
    }
    AcnToken Expect(Kind kind) {
        if (Peek().kind != kind) throw SyntaxError();
        return Take();
    }
    char ExpectLetter() { return Expect(Kind::Abbreviation).text[0]; }

    void Report(AcnError error) { ReportMfsError(ACNRuleError(error), messageId_, number_); }

    // ---- Rules and expressions

    ACNRule ReadRule() {
        if (TakeIf(Kind::Separator)) return ACNRule();
        ACNNode expression = ReadExpression(kAnything);
        Expect(Kind::Separator);
        return ACNRule(std::move(expression));
    }

    template <class Node, class... Operands> std::unique_ptr<const Node> Make(Operands&&... operands) {
        auto node = std::make_unique<const Node>(std::forward<Operands>(operands)...);
        if (node->Depth() > kMostLevels) throw TooDeep();
        return node;
    }

    /// Reads on while operators bind more tightly than `outer`.
    ACNNode ReadExpression(Power outer) {
        if (++nesting_ > kMostNested) throw TooDeep();
        ACNNode left = ReadOperand();
        while (PowerOf(Peek().kind) > outer) left = ReadOperation(std::move(left));
        --nesting_;
        return left;
    }

    ACNNode ReadOperation(ACNNode left) {
        const AcnToken token = Take();
        if (token.kind == Kind::Matches)
            return Make<ACNSymbolExpr>(ACNSymbolExpr::Operator::Matches, std::move(left),
                                       Make<ACNPattern>(std::string(token.text)));
        ACNNode right = ReadExpression(PowerOf(token.kind));
        switch (token.kind) {
        case Kind::Logical:
            return Make<ACNLogicalExpr>(static_cast<ACNLogicalExpr::Operator>(token.code), std::move(left),
                                        std::move(right));
        case Kind::Comparison:
            return Make<ACNComparison>(static_cast<ACNComparison::Operator>(token.code), std::move(left),
                                       std::move(right));
        case Kind::Concatenation:
            return Make<ACNSymbolExpr>(ACNSymbolExpr::Operator::Concat, std::move(left), std::move(right));
        default:
            return Make<ACNArithmetic>(static_cast<ACNArithmetic::Operator>(token.code), std::move(left),
                                       std::move(right));
        }
    }

    ACNNode ReadOperand() {
        const Kind kind = Peek().kind;
        const int code = Peek().code;
        switch (kind) {
        case Kind::Reference:
        case Kind::Label:
        case Kind::Abbreviation:
            return ReadItemOrTest();
        case Kind::Literal:
            return Make<ACNLiteral>(Take().value);
        case Kind::Open:
            return ReadParentheses();
        case Kind::Not:
        case Kind::Sum:
        case Kind::SizeOf:
        case Kind::Convert:
            Take();
            return ReadUnary(kind, code);
        case Kind::Repetitions:
            Take();
            return Make<ACNOccurrence>(ACNOccurrence::Operator::Repetitions, ReadItemOrGroup());
        case Kind::Extract:
            return ReadExtract();
        case Kind::When:
        case Kind::If:
            return ReadCondition();
        case Kind::For:
            return ReadQuantification();
        case Kind::Select:
            return ReadSelect();
        case Kind::With:
            return ReadWith();
        default:
            throw SyntaxError();
        }
    }

    ACNNode ReadParentheses() {
        Expect(Kind::Open);
        ACNNode inner = ReadExpression(kAnything);
        Expect(Kind::Close);
        return inner;
    }

    ACNNode ReadUnary(Kind kind, int code) {
        switch (kind) {
        case Kind::Not:
            return Make<ACNLogicalExpr>(ACNLogicalExpr::Operator::Not, ReadExpression(kNot));
        case Kind::SizeOf:
            return Make<ACNSymbolExpr>(ACNSymbolExpr::Operator::Size, ReadExpression(kSizeOf));
        case Kind::Convert: {
            ACNNode operand = ReadExpression(kAnything);
            const auto target = static_cast<ACNValueType>(Expect(Kind::Conversion).code);
            return Make<ACNConversion>(std::move(operand), target);
        }
        default: {
            ACNNode operand = ReadExpression(kMinus);
            if (code == static_cast<int>(ACNArithmetic::Operator::Plus)) return operand;
            return Make<ACNArithmetic>(ACNArithmetic::Operator::Uminus, std::move(operand));
        }
        }
    }

    ACNNode ReadExtract() {
        Expect(Kind::Extract);
        Expect(Kind::Open);
        ACNNode text = ReadExpression(kAnything);
        Expect(Kind::Comma);
        ACNNode start = ReadExpression(kAnything);
        Expect(Kind::Comma);
        ACNNode length = ReadExpression(kAnything);
        Expect(Kind::Close);
        return Make<ACNSymbolExpr>(ACNSymbolExpr::Operator::Extract, std::move(text), std::move(start),
                                   std::move(length));
    }

    ACNNode ReadCondition() {
        const bool hasAlternative = Take().kind == Kind::If;
        ACNNode condition = ReadExpression(kAnything);
        Expect(hasAlternative ? Kind::Then : Kind::Colon);
        ACNNode consequence = ReadExpression(kAnything);
        ACNNode alternative;
        if (hasAlternative) {
            Expect(Kind::Else);
            alternative = ReadExpression(kAnything);
        }
        return Make<ACNCondition>(std::move(condition), std::move(consequence), std::move(alternative));
    }

    /// What follows a colon.
    ACNNode ReadBody() {
        Expect(Kind::Colon);
        return ReadExpression(kAnything);
    }

    ACNNode ReadQuantification() {
        const auto quantifier = static_cast<ACNQuantification::Quantifier>(Take().code);
        ACNItem item = ReadItemOrGroup();
        Expect(Kind::IndexedBy);
        const char letter = ExpectLetter();
        return Make<ACNQuantification>(quantifier, std::move(item), letter, ReadBody());
    }

    ACNNode ReadWith() {
        Expect(Kind::With);
        ACNNode value;
        ACNItem item;
        if (TakeIf(Kind::ValueOf)) {
            value = ReadExpression(kAnything);
        } else {
            item = Make<ACNReference>(ReadElements());
        }
        Expect(Kind::Named);
        const char letter = ExpectLetter();
        if (value) return Make<ACNWith>(std::move(value), letter, ReadBody());
        return Make<ACNWith>(std::move(item), letter, ReadBody());
    }

    ACNNode ReadSelect() {
        Expect(Kind::Select);
        ACNItem selector = Make<ACNReference>(ReadElements());
        Expect(Kind::From);
        std::vector<ACNCase> cases;
        while (Peek().kind != Kind::Others && Peek().kind != Kind::EndOfSelect) cases.push_back(ReadCase());
        if (cases.empty()) throw SyntaxError();
        ACNNode others;
        if (Take().kind == Kind::Others) others = ReadBody();
        return Make<ACNSelect>(std::move(selector), std::move(cases), std::move(others));
    }

    ACNCase ReadCase() {
        ACNCase clause;
        if (TakeIf(Kind::CaseNodata)) {
            clause.form = ACNCase::Form::Nodata;
        } else if (TakeIf(Kind::CaseAbsent)) {
            clause.form = ACNCase::Form::Absent;
        } else {
            Expect(Kind::Case);
            do clause.alternatives.push_back(ReadAlternative());
            while (TakeIf(Kind::Comma));
            if (TakeIf(Kind::As)) clause.letter = ExpectLetter();
        }
        clause.expression = ReadBody();
        return clause;
    }

    // ---- Items of the message

    ACNNode ReadItemOrTest() {
        std::vector<ACNElement> elements = ReadElements();
        const bool isGroup = TakeGroup(elements);
        ACNItem item = Make<ACNReference>(std::move(elements));
        const AcnToken& next = Peek();
        if (isGroup && next.kind != Kind::PresenceTest) throw SyntaxError();
        switch (next.kind) {
        case Kind::PresenceTest:
        case Kind::ValueTest:
            return Make<ACNOccurrence>(static_cast<ACNOccurrence::Operator>(Take().code), std::move(item));
        case Kind::TypeTest:
            return Make<ACNDiscrimination>(std::move(item), static_cast<ACNValueType>(Take().code));
        case Kind::Is:
            Take();
            return Make<ACNDiscrimination>(std::move(item), ReadAlternative());
        default:
            return item;
        }
    }

    ACNItem ReadItemOrGroup() {
        std::vector<ACNElement> elements = ReadElements();
        TakeGroup(elements);
        return Make<ACNReference>(std::move(elements));
    }

    bool TakeGroup(std::vector<ACNElement>& elements) {
        const bool isGroup = TakeIf(Kind::FieldGroup);
        if (isGroup) elements.push_back({.kind = ACNRefKind::FieldGroup});
        return isGroup;
    }

    /// Elements with dots between them. Only the first may be a letter.
    std::vector<ACNElement> ReadElements() {
        std::vector<ACNElement> elements;
        do {
            const bool isLetter = elements.empty() && Peek().kind == Kind::Abbreviation;
            elements.push_back(isLetter ? ACNElement{.letter = ExpectLetter()} : ReadIdentifier());
            if (TakeIf(Kind::OpenSubscript)) {
                elements.back().subscript = ReadExpression(kAnything);
                Expect(Kind::CloseSubscript);
            }
        } while (TakeIf(Kind::Dot));
        return elements;
    }

    /// "#US4 SHIP": the word is for the reader.
    ACNElement ReadIdentifier() {
        if (Peek().kind == Kind::Label) {
            Report(AcnError::LabelWithoutReference);
            throw SyntaxError();
        }
        const AcnToken reference = Expect(Kind::Reference);
        const AcnToken label = Expect(Kind::Label);
        return {.kind = reference.item,
                .type = reference.type,
                .number = reference.code,
                .name = std::string(label.text)};
    }

    ACNAlternative ReadAlternative() {
        ACNElement element = ReadIdentifier();
        if (element.kind != ACNRefKind::Alternative) {
            Report(AcnError::NoAlternative);
            throw SyntaxError();
        }
        return {.name = std::move(element.name), .number = element.number};
    }

    AcnScanner scanner_;
    std::string_view messageId_;
    std::optional<AcnToken> next_;
    int number_ = 1;  ///< of the rule that is read
    int nesting_ = 0;
};

}  // namespace

AcnParseResult BuildACNRuleTree(std::string_view text, std::string_view mtfId) {
    return AcnParser(text, mtfId).Read();
}

}  // namespace Legacy
