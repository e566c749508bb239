#include <string>

#include "zireru4/import/builders.h"
#include "zireru4/import/field_numbers.h"
#include "zireru4/import/refusing_visitor.h"

// A type that is a sequence of elements becomes a format for each of its uses: every appinfo describes one.

namespace Zireru4 {
namespace {

using namespace Definition;

constexpr Refusal kRefusals[] = {
    {typeid(XSD::Extension),
     "Elements of type complexContent in complexType are not allowed for composite fields."},
    {typeid(XSD::SimpleContent),
     "Elements of type simpleContent in complexType are not allowed for composite fields."},
    {typeid(XSD::String), "Elements of type xsd:string in simpleType are not allowed for composite fields."},
    {typeid(XSD::Integer),
     "Elements of type xsd:integer in simpleType are not allowed for composite fields."},
    {typeid(XSD::Decimal),
     "Elements of type xsd:decimal in simpleType are not allowed for composite fields."},
    {typeid(XSD::Enumeration),
     "Elements of type xsd:enumeration in simpleType are not allowed for composite fields."},
};

class BuildComposite final : public RefusingVisitor {
public:
    BuildComposite(const boost::filesystem::path& file, MappedStore& store)
        : RefusingVisitor(file, kRefusals), store_(store), standard_(*store.FindRoot<Standard>()) {}

    void Visit(XSD::Schema& schema) override {
        for (const auto& type : schema.children) type->Accept(*this);
    }

    void Visit(XSD::Sequence& type) override {
        if (!type.annotation)
            errors_.ReportAndThrow(Here(), "The file composites.xsd must contain annotations.");
        for (const auto& child : type.children) ReportOccurrence(type, *child);
        for (const AppInfos& use : AppInfos(type).OneByOne()) AddFormat(type, use);
    }

private:
    void ReportOccurrence(const XSD::Sequence& type, const XSD::Node& child) {
        const auto* const part = dynamic_cast<const XSD::Element*>(&child);
        if (!part || (part->minOccurs == 1 && part->maxOccurs == 1)) return;
        errors_.ReportError(Here(), "Parts of composites count exactly once, also '" + part->name + "' of '" +
                                        type.name + "'.");
    }

    void AddFormat(const XSD::Sequence& type, const AppInfos& use) {
        const FieldNumbers numbers = ReadFieldNumbers(use);
        const auto* const known = numbers.AreSet()
                                      ? standard_.Find(kCompositeByKey, numbers.Key(), Report::No)
                                      : standard_.Find(kCompositeByName, type.name, Report::No);
        if (known) return ReportOtherName(errors_, type.name, known->format);

        auto* const composite = store_.Make<CompositeFieldFormat>();
        FieldFormat& format = composite->format;
        format.name = type.name;
        format.fudName = use.First("FudName");
        format.explanation = use.First("FudExplanation");
        format.ffirn = numbers.ffirn;
        format.fudn = numbers.fudn;
        // Only elements have a place in a composite: anything else throws std::bad_cast.
        for (const auto& child : type.children) AddElement(*composite, dynamic_cast<XSD::Element&>(*child));
        standard_.AddCompositeFieldFormat(composite);
    }

    void AddElement(CompositeFieldFormat& composite, const XSD::Element& element) {
        const std::string typeName = element.type.substr(element.type.find(':') + 1);
        ElementalFieldFormat& part = standard_.GetElementalFieldFormat(typeName);
        for (const Text& pattern : part.format.characterPatterns) composite.format.AddPattern(pattern);
        composite.elementNames.emplace_back(HeapOf(composite.elementNames), element.name);
        composite.elements.push_back(&part);
    }

    MappedStore& store_;
    Standard& standard_;
};

}  // namespace

void ImportCompositeFields(const boost::filesystem::path& file, MappedStore& store) {
    BuildComposite(file, store).Build();
}

}  // namespace Zireru4
