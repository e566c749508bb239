#pragma once

#include <cstdint>
#include <span>

#include "runtime/error_handler.h"
#include "zireru4/import/xsd/documents.h"
#include "zireru4/import/xsd/nodes.h"
#include "zireru4/import/xsd/placed_errors.h"
#include "zireru4/store/standard_manager.h"

namespace Zireru4 {

/// The classes of nodes, in alphabetical order.
enum class NodeType : std::int32_t {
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

/// Handles all classes of nodes alike, but for those whose Visit a derived class overrides.
class NodeVisitor : public XSD::IVisitor {
public:
    void Visit(XSD::Choice&) override { VisitOther(NodeType::Choice); }
    void Visit(XSD::Decimal&) override { VisitOther(NodeType::Decimal); }
    void Visit(XSD::Element&) override { VisitOther(NodeType::Element); }
    void Visit(XSD::Enumeration&) override { VisitOther(NodeType::Enumeration); }
    void Visit(XSD::Extension&) override { VisitOther(NodeType::Extension); }
    void Visit(XSD::Import&) override { VisitOther(NodeType::Import); }
    void Visit(XSD::Integer&) override { VisitOther(NodeType::Integer); }
    void Visit(XSD::Schema&) override { VisitOther(NodeType::Schema); }
    void Visit(XSD::Sequence&) override { VisitOther(NodeType::Sequence); }
    void Visit(XSD::SimpleContent&) override { VisitOther(NodeType::SimpleContent); }
    void Visit(XSD::String&) override { VisitOther(NodeType::String); }

protected:
    ~NodeVisitor() = default;

private:
    virtual void VisitOther(NodeType type) = 0;
};

/// Tells the class of a node: TypeOf(node).result.
class TypeOf final : public NodeVisitor {
public:
    explicit TypeOf(XSD::IElement& node) { node.Accept(*this); }

    NodeType result;

private:
    void VisitOther(NodeType type) override { result = type; }
};

/// Why a schema file must not hold nodes of a class.
struct Refusal {
    NodeType type;
    const char* text;
};

/// Ends the import at the first node that has a refusal; passes over the others.
class RefusingVisitor : public NodeVisitor {
protected:
    RefusingVisitor(ErrorHandler::IErrorHandler& errors, std::span<const Refusal> refusals)
        : errors_(errors), refusals_(refusals) {}
    ~RefusingVisitor() = default;

    ErrorHandler::IErrorHandler& errors_;

private:
    void VisitOther(NodeType type) override;

    std::span<const Refusal> refusals_;
};

/// Reads a schema file and lets a Builder visit it.
template <class Builder>
void BuildFrom(const boost::filesystem::path& file, StandardManager& store,
               ErrorHandler::IErrorHandler& errors) {
    const auto schema = XSD::OpenSchema(file, errors);
    const XSD::IVisitor* visitor = nullptr;
    XSD::PlacedErrors placed(errors, file, [&] { return visitor ? visitor->visited : XSD::Place(); });
    Builder builder(store, placed);
    visitor = &builder;
    placed.Watch([&] { schema->Accept(builder); });
}

}  // namespace Zireru4
