#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include <gmpxx.h>

// What a schema file of a message standard says, as a tree. A complexType is no node of its own: its content,
// a sequence, choice, simple content or extension, carries its name, attributes and annotation.

namespace XSD {

/// Where something stands in its schema file.
struct Place {
    int line = 0;      ///< 0: not known
    std::string name;  ///< of the type or element
};

/// The texts of one appinfo element, by the names of the elements that hold them.
using AppInfo = std::multimap<std::string, std::string, std::less<>>;

struct Annotation {
    std::vector<AppInfo> appInfos;
};

class Visitor;

struct Node {
    virtual ~Node() = default;
    virtual void Accept(Visitor& visitor) = 0;

    /// Adds the appinfos behind those that the node has; nothing for null.
    void AddAnnotation(const std::shared_ptr<Annotation>& added);

    std::shared_ptr<Annotation> annotation;  ///< null when the schema has none
    Place place;                             ///< of global types and elements, and of elements inside them
};

struct Collection : Node {
    std::vector<std::shared_ptr<Node>> children;
};

struct LessIgnoringCase {
    using is_transparent = void;
    bool operator()(std::string_view left, std::string_view right) const;
};

struct ComplexType : Collection {
    /// A name that differs only in case is the same one, and keeps its first spelling.
    void SetAttribute(const std::string& attribute, const std::string& value) {
        attributes[attribute] = value;
    }

    /// Empty when there is none.
    const std::string& GetAttribute(std::string_view attribute) const;

    std::map<std::string, std::string, LessIgnoringCase> attributes;  ///< fixed values
    std::string name;
};

/// Gives a node its Accept.
template <class Self, class Base> struct Visitable : Base { void Accept(Visitor& visitor) override; };

struct Element : Visitable<Element, ComplexType> {
    std::int32_t minOccurs = -1;
    std::int32_t maxOccurs = -1;
    std::string type;      ///< as written, with its prefix
    std::string nillable;  ///< as written; "false" when absent
};

struct Sequence : Visitable<Sequence, ComplexType> {};

struct Choice : Visitable<Choice, ComplexType> {
    std::int32_t minOccurs = -1;
    std::int32_t maxOccurs = -1;
};

struct Extension : Visitable<Extension, ComplexType> {
    std::string base;
};

struct SimpleContent : Visitable<SimpleContent, ComplexType> {
    std::string typeName;
    std::string base;
};

struct String : Visitable<String, Collection> {
    std::vector<std::string> patterns;
    std::int32_t length = -1;  ///< -1 when the schema does not say
    std::int32_t minLength = -1;
    std::int32_t maxLength = -1;
    std::string name;
};

struct Base : Node {
    std::vector<std::string> patterns;
    std::string name;
};

/// What a number without bounds may be: with the 18 digits that every reader of schemas must know.
constexpr const char *kLowestNumber = "-999999999999999999", *kHighestNumber = "999999999999999999";

struct Integer : Visitable<Integer, Base> {
    mpz_class minInclusive{kLowestNumber};
    mpz_class maxInclusive{kHighestNumber};
};

struct Decimal : Visitable<Decimal, Base> {
    std::string maxInclusive = kHighestNumber;  ///< as written
    std::string minInclusive = kLowestNumber;
};

struct Enumeration : Visitable<Enumeration, Base> {};  ///< the value is its name

struct Import : Visitable<Import, Node> {
    std::string namespaceUri;
    std::string schemaLocation;
};

struct Schema : Visitable<Schema, Collection> {
    std::string targetNamespace;
    std::string xmlLang;
    std::string ismNamespace;  ///< of security markings
    bool hasQualifiedElements = false;
    std::vector<std::shared_ptr<Import>> imports;
};

/// Sees one node; whoever wants the children calls Accept on them. A derived class overrides Visit for the
/// nodes that it wants.
class Visitor {
public:
    Place visited;  ///< of the node that was visited last

    virtual void Visit(Extension& node) { VisitOther(node); }
    virtual void Visit(Element& node) { VisitOther(node); }
    virtual void Visit(Choice& node) { VisitOther(node); }
    virtual void Visit(Sequence& node) { VisitOther(node); }
    virtual void Visit(SimpleContent& node) { VisitOther(node); }
    virtual void Visit(Integer& node) { VisitOther(node); }
    virtual void Visit(Decimal& node) { VisitOther(node); }
    virtual void Visit(Enumeration& node) { VisitOther(node); }
    virtual void Visit(String& node) { VisitOther(node); }
    virtual void Visit(Import& node) { VisitOther(node); }
    virtual void Visit(Schema& node) { VisitOther(node); }

protected:
    ~Visitor() = default;

private:
    virtual void VisitOther(const Node& /*node*/) {}
};

template <class Self, class Base> void Visitable<Self, Base>::Accept(Visitor& visitor) {
    if (this->place.line > 0) visitor.visited = this->place;
    visitor.Visit(static_cast<Self&>(*this));
}

}  // namespace XSD
