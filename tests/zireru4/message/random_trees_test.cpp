#include <random>
#include <string>

#include <gtest/gtest.h>

#include "runtime/regex.h"
#include "zireru4/message/validator.h"
#include "zireru4/message/written_tree.h"
#include "zireru4/store/definition/definition_builder.h"

// Hosts and XML can hang up a set anywhere. A schema judges the sets and segments at each level on their own,
// and that is easily done here, too: the validator has to agree with it.

using namespace Zireru4;
using namespace Zireru4::Definition;
using Dunex::Engine::MtfNode;

namespace {

/// A message by chance, with trees of it that are right but for few mistakes. Each segment begins with a set.
class RandomMessage {
public:
    explicit RandomMessage(unsigned seed) : random_(seed) {
        format = build_.Message("M", {Required(), Piece(2), Piece(2), Piece(2)});
    }

    std::string Tree() { return Level(*format->mainStructure); }

    const MessageFormat* format;

private:
    bool OneIn(int count) { return Below(count) == 0; }
    int Below(std::size_t limit) { return static_cast<int>(random_() % limit); }

    DefinitionBuilder::Piece Required() { return build_.Set("A", {.required = true}); }
    DefinitionBuilder::Piece Piece(int depth) {
        const auto component = [&]() -> SegmentComponent* {
            const Occurrence occurrence{.required = OneIn(2), .maximum = OneIn(2) ? -1 : 1};
            if (depth == 0 || OneIn(2)) return build_.Set(OneIn(2) ? "A" : "B", occurrence);
            const auto first = OneIn(2) ? Required() : Choice(build_.Set("A"), build_.Set("B"));
            return build_.Segment("S", {first, Piece(depth - 1), Piece(depth - 1)}, occurrence);
        };
        if (!OneIn(3)) return component();
        SegmentComponent* const one = component();
        return Choice(one, component());
    }
    Alternative* Choice(SegmentComponent* one, SegmentComponent* other) {
        return build_.Choice(AlternativeKind::OneRequired, {one, other});
    }

    std::string Level(const SegmentStructure& segment) {
        std::string text;
        for (const Ref<Alternative>& alternative : segment.alternatives) {
            const auto& components = alternative->components;
            const SegmentComponent& component =
                *components[static_cast<std::size_t>(Below(components.size()))];
            const bool isOptional = components.size() == 1 && !component.required;
            if (OneIn(isOptional ? 2 : 50)) continue;
            do Add(component, text);
            while (component.IsRepeatable() && OneIn(2));
            if (!OneIn(50)) continue;
            const int any = 1 + Below(static_cast<std::size_t>(format->GetLastAutomatNumber()));
            if (const SegmentComponent* stray = format->FindSegmentComponent(any)) Add(*stray, text);
        }
        return text;
    }
    void Add(const SegmentComponent& component, std::string& text) {
        if (!text.empty()) text += "; ";
        text += std::to_string(component.automatNumber);
        if (const SegmentStructure* segment = component.AsSegment()) text += "(" + Level(*segment) + ")";
    }

    std::mt19937 random_;
    DefinitionBuilder build_;
};

/// What a schema says of the nodes in a segment, as a pattern of their numbers: "(1 )((2 )+|(3 ))(7 )?".
std::string ContentOf(const SegmentStructure& segment) {
    std::string content;
    for (const Ref<Alternative>& alternative : segment.alternatives) {
        std::string parts;
        for (const Ref<SegmentComponent>& component : alternative->components) {
            parts += (parts.empty() ? "(" : "|(") + std::to_string(component->automatNumber) + " )";
            if (component->IsRepeatable()) parts += "+";
        }
        const bool isOptional = !alternative->IsExclusive() && !alternative->components.front()->required;
        content += "(" + parts + (isOptional ? ")?" : ")");
    }
    return content;
}

bool IsRight(const MessageFormat& format, const SegmentStructure& segment, const MtfNode* first) {
    std::string numbers;
    for (const MtfNode* node = first; node; node = node->next) {
        const SegmentStructure* const inner = format.FindSegmentComponent(node->GetProd())->AsSegment();
        if (inner && !IsRight(format, *inner, node->GetFirstChild())) return false;
        numbers += std::to_string(node->GetProd()) + " ";
    }
    return boost::regex_match(numbers, Regex(ContentOf(segment)));
}

TEST(RandomTrees, AreRightForTheValidatorWhenTheyAreSoForASchema) {
    int right = 0, wrong = 0;
    for (unsigned seed = 0; seed < 400 && !HasFailure(); ++seed) {
        RandomMessage message(seed);
        const MessageFormat& format = *message.format;
        for (int i = 0; i < 20; ++i) {
            const std::string text = message.Tree();
            if (text.empty()) continue;
            const WrittenTree tree(format, text);
            const bool isRight = IsRight(format, *format.mainStructure, tree.Root());
            ValidationErrors errors;
            EXPECT_EQ(Validator(format, true).Validate(tree.Root(), errors), isRight)
                << text << "\nin " << seed << ": " << ContentOf(*format.mainStructure);
            ++(isRight ? right : wrong);
        }
    }
    EXPECT_GT(right, 1000);
    EXPECT_GT(wrong, 1000);
}

}  // namespace
