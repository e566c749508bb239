#pragma once

#include <span>
#include <typeinfo>

#include "zireru4/import/xsd/documents.h"
#include "zireru4/import/xsd/nodes.h"
#include "zireru4/import/xsd/placed_errors.h"

namespace Zireru4 {

/// Why a schema file must not hold nodes of a class.
struct Refusal {
    const std::type_info& type;
    const char* text;
};

/// Ends the import at the first node that has a refusal, and passes over the others that a derived class does
/// not visit.
class RefusingVisitor : public XSD::IVisitor {
protected:
    RefusingVisitor(XSD::PlacedErrors& errors, std::span<const Refusal> refusals)
        : errors_(errors), refusals_(refusals) {}
    ~RefusingVisitor() = default;

    XSD::PlacedErrors& errors_;

private:
    void VisitOther(const XSD::IElement& node) override {
        for (const Refusal& refusal : refusals_) {
            if (refusal.type == typeid(node)) errors_.ReportAndThrow(Here(), refusal.text);
        }
    }

    std::span<const Refusal> refusals_;
};

/// Reads a schema file and lets a Builder visit it.
template <class Builder> void BuildFrom(const boost::filesystem::path& file, MappedStore& store) {
    const auto schema = XSD::OpenSchema(file);
    const XSD::IVisitor* visitor = nullptr;
    XSD::PlacedErrors placed(file, [&] { return visitor ? visitor->visited : XSD::Place(); });
    Builder builder(store, placed);
    visitor = &builder;
    placed.Watch([&] { schema->Accept(builder); });
}

}  // namespace Zireru4
