#pragma once

#include <span>

#include "zireru4/import/xsd/documents.h"
#include "zireru4/import/xsd/nodes.h"
#include "zireru4/import/xsd/placed_errors.h"
#include "zireru4/store/standard_manager.h"

namespace Zireru4 {

enum class NodeType {
    Choice,
    Decimal,
    Element,
    Enumeration,
    Extension,
    Import,
    Integer,
    Schema,
    Sequence,
    SimpleContent,
    String,
};

/// Why a schema file must not hold nodes of a class.
struct Refusal {
    NodeType type;
    const char* text;
};

/// Ends the import at the first node that has a refusal, and passes over the others. A derived class
/// overrides Visit for the nodes that it wants.
class RefusingVisitor : public XSD::IVisitor {
public:
    void Visit(XSD::Choice&) override { Refuse(NodeType::Choice); }
    void Visit(XSD::Decimal&) override { Refuse(NodeType::Decimal); }
    void Visit(XSD::Element&) override { Refuse(NodeType::Element); }
    void Visit(XSD::Enumeration&) override { Refuse(NodeType::Enumeration); }
    void Visit(XSD::Extension&) override { Refuse(NodeType::Extension); }
    void Visit(XSD::Import&) override { Refuse(NodeType::Import); }
    void Visit(XSD::Integer&) override { Refuse(NodeType::Integer); }
    void Visit(XSD::Schema&) override { Refuse(NodeType::Schema); }
    void Visit(XSD::Sequence&) override { Refuse(NodeType::Sequence); }
    void Visit(XSD::SimpleContent&) override { Refuse(NodeType::SimpleContent); }
    void Visit(XSD::String&) override { Refuse(NodeType::String); }

protected:
    RefusingVisitor(XSD::PlacedErrors& errors, std::span<const Refusal> refusals)
        : errors_(errors), refusals_(refusals) {}
    ~RefusingVisitor() = default;

    XSD::PlacedErrors& errors_;

private:
    void Refuse(NodeType type);

    std::span<const Refusal> refusals_;
};

/// Reads a schema file and lets a Builder visit it.
template <class Builder> void BuildFrom(const boost::filesystem::path& file, StandardManager& store) {
    const auto schema = XSD::OpenSchema(file);
    const XSD::IVisitor* visitor = nullptr;
    XSD::PlacedErrors placed(file, [&] { return visitor ? visitor->visited : XSD::Place(); });
    Builder builder(store, placed);
    visitor = &builder;
    placed.Watch([&] { schema->Accept(builder); });
}

}  // namespace Zireru4
