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
class RefusingVisitor : public XSD::Visitor {
public:
    /// Reads the schema file and visits it.
    void Build() {
        const auto schema = XSD::OpenSchema(file_);
        errors_.Watch([&] {
            if (schema->hasQualifiedElements) errors_.ReportError(Here(), XSD::kElementsAreUnqualified);
            schema->Accept(*this);
        });
    }

protected:
    RefusingVisitor(const boost::filesystem::path& file, std::span<const Refusal> refusals)
        : errors_(file, [this] { return visited; }), file_(file), refusals_(refusals) {}
    ~RefusingVisitor() = default;

    XSD::PlacedErrors errors_;

private:
    void VisitOther(const XSD::Node& node) override {
        for (const Refusal& refusal : refusals_) {
            if (refusal.type == typeid(node)) errors_.ReportAndThrow(Here(), refusal.text);
        }
    }

    const boost::filesystem::path file_;
    const std::span<const Refusal> refusals_;
};

}  // namespace Zireru4
