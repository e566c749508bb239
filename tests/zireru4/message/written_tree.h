#pragma once

#include <string>
#include <string_view>

#include "api/tree/tree_text.h"
#include "zireru4/message/parsed_message.h"
#include "zireru4/store/definition/message_format.h"

/// A message tree out of its sets, in short:
///
///     1/TRIP/DEPOT; 2(3/VAN/SMITH; 4(5/OSLO/121400; 6[TIMBER/900][NAILS/12]))
///
/// Each set and segment has its number in the definition. A value of '?' makes an absent field, a field
/// that begins with '+' is a composite field whose components '+' joins. Sets and what is in them stand where
/// they are written: their line is 1, their column that of their text.
class WrittenTree {
public:
    using Node = Dunex::Engine::MtfNode;

    WrittenTree(const Zireru4::Definition::MessageFormat& format, std::string_view text)
        : format_(format), text_(text), rest_(text), root_(Own(Dunex::Engine::CreateSegmentNode(0))) {
        ReadNodes(*root_);
        for (Node* node = root_->firstChild; node; node = node->next) node->parent = nullptr;
    }

    const Node* Root() const { return root_->firstChild; }
    Zireru4::NodeLocations locations;

private:
    void ReadNodes(Node& parent) {
        do {
            while (Take(' ')) {
            }
            const std::size_t start = Column();
            const int number = std::stoi(std::string(ReadUntil("/[(;)")));
            if (Take('(')) {
                Node* const segment = parent.AddChild(Dunex::Engine::CreateSegmentNode(number));
                if (!Take(')')) {
                    ReadNodes(*segment);
                    Take(')');
                }
            } else {
                ReadSet(*parent.AddChild(Dunex::Engine::CreateSetNode(number)), start);
            }
        } while (Take(';'));
    }

    void ReadSet(Node& set, std::size_t start) {
        Locate(&set, start, 1);
        position_ = 0;
        while (Take('/')) ReadField(set);
        const std::size_t groupStart = position_;
        while (rest_.starts_with('[')) {
            const std::size_t groupColumn = Column();
            Node* const group = set.AddChild(Dunex::Engine::CreateFieldGroupNode(set.GetProd(), 1));
            Locate(group, groupColumn, 1);
            position_ = groupStart;
            while (Take('[') || Take('/')) ReadField(*group);
            Take(']');
        }
        while (Take('/')) ReadField(set);
    }

    void ReadField(Node& parent) {
        const auto* place = format_.FindComponentSetFormatPosition(parent.GetProd());
        const int number = place ? place->setFormat->fieldPositions[position_++]->automatNumber
                                 : static_cast<int>(++position_);
        const std::size_t start = Column();
        const std::string value(ReadUntil("/[](;)"));
        if (value.starts_with('+')) {
            Node* const field =
                parent.AddChild(Dunex::Engine::CreateCompositeFieldNode(parent.GetProd(), number));
            int component = 0;
            for (std::size_t begin = 0; begin != value.npos; begin = value.find('+', begin + 1)) {
                const std::string part = value.substr(begin + 1, value.find('+', begin + 1) - begin - 1);
                field->AddChild(WithValue(
                    Dunex::Engine::CreateComponentNode(parent.GetProd(), number, ++component), part.c_str()));
            }
            return;
        }
        Node* const field =
            parent.AddChild(Dunex::Engine::CreateElementalFieldNode(parent.GetProd(), number));
        field->SetAbsent(value == "?");
        if (value != "?") field->SetValue(value.c_str());
        Locate(field, start, value.size());
    }

    void Locate(const Node* node, std::size_t column, std::size_t length) {
        locations.Add(node, {1, static_cast<std::uint32_t>(column), static_cast<std::uint32_t>(length)});
    }

    std::size_t Column() const { return text_.size() - rest_.size() + 1; }
    bool Take(char c) {
        if (!rest_.starts_with(c)) return false;
        rest_.remove_prefix(1);
        return true;
    }
    std::string_view ReadUntil(std::string_view ends) {
        const std::string_view word = rest_.substr(0, rest_.find_first_of(ends));
        rest_.remove_prefix(word.size());
        return word;
    }

    const Zireru4::Definition::MessageFormat& format_;
    const std::string_view text_;
    std::string_view rest_;
    std::size_t position_ = 0;
    const OwnedTree root_;
};
