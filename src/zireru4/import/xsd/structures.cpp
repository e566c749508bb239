#include <algorithm>
#include <cstdint>
#include <span>
#include <string_view>

#include <boost/lexical_cast.hpp>

#include "zireru4/import/xsd/frame.h"
#include "zireru4/store/definition/set_format.h"

namespace XSD {
namespace {

using Zireru4::Definition::kUnbounded;

/// An element that may stand inside another one, and what it adds to the node of that one.
struct Allowed {
    std::string_view name;
    void (*add)(const Source& source, ComplexType& node);
};

/// Reads the current element into its node. `notAllowed` reports all other elements; without it they pass.
void ReadContent(const Source& source, ComplexType& node, std::span<const Allowed> allowed,
                 const char* notAllowed = nullptr) {
    ForEachNode(source.reader, [&](std::string_view name) {
        const auto found = std::ranges::find(allowed, name, &Allowed::name);
        if (found != allowed.end()) {
            found->add(source, node);
        } else if (notAllowed) {
            Report(source.errors, notAllowed, name);
        }
    });
}

// ---- What an element adds to the node around it

void AddAnnotation(const Source& source, ComplexType& node) {
    node.AddAnnotation(ReadAnnotation(source.reader));
}

/// Only attributes with a fixed value count; false for any other.
bool SetFixedAttribute(const XmlReader& reader, ComplexType& node) {
    const std::string name = reader.GetAttribute("name");
    const std::string value = reader.GetAttribute("fixed");
    if (name.empty() || value.empty()) return false;
    node.SetAttribute(name, value);
    return true;
}

/// `owner` is what the report calls the element around the attribute.
void AddFixedAttribute(const Source& source, ComplexType& node, const char* owner) {
    if (SetFixedAttribute(source.reader, node)) return;
    Report(source.errors,
           "Illegal schema definition, attribute element of %s '%s' is missing name or fixed value.", owner,
           source.typeName);
}

void AddAttribute(const Source& source, ComplexType& node) {
    AddFixedAttribute(source, node, "complexType");
}

void AddExtensionAttribute(const Source& source, ComplexType& node) {
    AddFixedAttribute(source, node, "complexContent in complexType");
}

void AddAttributeOrReference(const Source& source, ComplexType& node) {
    const std::string reference = source.reader.GetAttribute("ref");
    if (!reference.empty()) node.SetAttribute("ref", reference);
    SetFixedAttribute(source.reader, node);
}

void AddAnonymousType(const Source& source, ComplexType& node) {
    if (const auto type = ReadComplexType(source.reader, source.errors, "")) node.children.push_back(type);
}

void AddElementsOfSequence(const Source& source, ComplexType& node);
std::shared_ptr<Element> ReadLocalElement(const Source& source);
std::shared_ptr<Choice> ReadChoice(const Source& source);
std::shared_ptr<Sequence> ReadSequence(const Source& source);

template <auto read> void AddChild(const Source& source, ComplexType& node) {
    node.children.push_back(read(source));
}

/// A sequence in a choice is the one element that it holds. Several together are no alternative.
void AddWrappedAlternative(const Source& source, ComplexType& choice) {
    const auto sequence = ReadSequence(source);
    if (sequence->children.size() == 1) {
        choice.children.push_back(sequence->children.front());
    } else {
        Report(source.errors, "A sequence in a choice must hold one element, this one is passed over.");
    }
}

/// For what is read as if its elements stood in a plain sequence.
void ReportOtherOrder(const Source& source) {
    const std::string_view name = source.reader.LocalNameView();
    const bool isPlain = name == "sequence" && source.reader.GetAttributeCount() == 0;
    if (isPlain || source.reader.IsEndElement()) return;
    Report(source.errors, "Elements of xsd:%s count one after the other here, as in a plain sequence.", name);
}

/// The elements inside come to the node all the same.
void AddOrder(const Source& source, ComplexType& /*node*/) {
    ReportOtherOrder(source);
}

void AddGroup(const Source& source, ComplexType& /*node*/) {
    PassOverGroup(source.reader, source.errors);
}

// ---- What may stand inside an element

constexpr Allowed kInSequence[] = {
    {"element", AddChild<ReadLocalElement>},
    {"choice", AddChild<ReadChoice>},
    {"annotation", AddAnnotation},
    {"attribute", AddAttribute},
};
constexpr Allowed kInChoice[] = {
    {"element", AddChild<ReadLocalElement>},
    {"sequence", AddWrappedAlternative},
    {"annotation", AddAnnotation},
};
constexpr Allowed kInElement[] = {
    {"complexType", AddAnonymousType},
    {"annotation", AddAnnotation},
    {"attribute", AddAttribute},
};
constexpr Allowed kInComplexExtension[] = {
    {"attribute", AddExtensionAttribute},
    {"sequence", AddElementsOfSequence},
    {"all", AddElementsOfSequence},
    {"choice", AddElementsOfSequence},
    {"group", AddGroup},
    {"annotation", AddAnnotation},
};
constexpr Allowed kInSequenceOfExtension[] = {
    {"element", AddChild<ReadLocalElement>},
    {"sequence", AddOrder},
    {"choice", AddOrder},
    {"group", AddGroup},
};
constexpr Allowed kInSimpleExtension[] = {
    {"attribute", AddAttributeOrReference},
    {"annotation", AddAnnotation},
};

// ---- Sequences, choices and the elements in them

std::int32_t ReadOccurs(const XmlReader& reader, const std::string& attribute) {
    const std::string text = reader.GetAttribute(attribute);
    if (text.empty()) return 1;
    return text == "unbounded" ? kUnbounded : boost::lexical_cast<std::int32_t>(text);
}

template <class Repeated> void SetOccurrences(const Source& source, Repeated& node) {
    node.minOccurs = ReadOccurs(source.reader, "minOccurs");
    node.maxOccurs = ReadOccurs(source.reader, "maxOccurs");
    if (node.minOccurs < 0 || node.maxOccurs < 0) {
        Report(source.errors, "One or both of minOccurs and maxOccurs is set to negative value. "
                              "This may cause validation issues.");
    }
    if (node.maxOccurs < node.minOccurs) {
        node.maxOccurs = kUnbounded;
        Report(source.errors,
               "Value of maxOccurs is set to less then minOccurs. Setting maxOccurs to unbounded.");
    }
}

std::shared_ptr<Sequence> ReadSequence(const Source& source) {
    if (source.reader.GetAttributeCount() > 0) {
        Report(source.errors,
               "Invalid schema definition, parameters on sequence-elements are not allowed (found in '%s').",
               source.typeName);
    }
    auto sequence = std::make_shared<Sequence>();
    sequence->name = source.typeName;
    ReadContent(source, *sequence, kInSequence,
                "Invalid schema definition, element does not allow entities of type '%s').");
    return sequence;
}

std::shared_ptr<Choice> ReadChoice(const Source& source) {
    auto choice = std::make_shared<Choice>();
    choice->place = PlaceOf(source.reader);
    choice->name = source.typeName;
    SetOccurrences(source, *choice);
    ReadContent(source, *choice, kInChoice,
                "Invalid schema definition, choice element does not allow entities of type '%s').");
    return choice;
}

std::shared_ptr<Element> ReadLocalElement(const Source& source) {
    auto element = std::make_shared<Element>();
    element->place = PlaceOf(source.reader);
    if (source.reader.GetAttributeCount() == 0) {
        Report(
            source.errors,
            "Error parsing sequence or choice (in complexType '%s'), no attributes are defined for element.",
            source.typeName);
    } else {
        element->name = source.reader.GetAttribute("name");
        element->type = source.reader.GetAttribute("type");
        element->nillable = source.reader.GetAttribute("nillable");
        if (element->nillable.empty()) element->nillable = "false";
        if (!source.reader.GetAttribute("fixed").empty())
            Report(source.errors, "The fixed value of element '%s' is not checked.", element->name);
        if (!source.reader.GetAttribute("ref").empty())
            Report(source.errors, "References to elements are not followed: '%s'",
                   source.reader.GetAttribute("ref"));
        SetOccurrences(source, *element);
    }
    ReadContent(
        source, *element, kInElement,
        "Invalid schema definition, sequence or choice element does not allow entities of type '%s').");
    return element;
}

// ---- Simple and complex content, of which only extensions count

void AddElementsOfSequence(const Source& source, ComplexType& node) {
    ReportOtherOrder(source);
    ReadContent(source, node, kInSequenceOfExtension);
}

std::shared_ptr<Extension> ReadComplexContentExtension(const Source& source) {
    auto extension = std::make_shared<Extension>();
    extension->base = source.reader.GetAttribute("base");
    if (extension->base.empty()) {
        Report(
            source.errors,
            "Illegal schema definition, extension element of complexContent in complexType '%s' is missing "
            "base identifier.",
            source.typeName);
    } else {
        extension->name = source.typeName;
    }
    ReadContent(source, *extension, kInComplexExtension);
    return extension;
}

std::shared_ptr<Extension> ReadComplexContent(const Source& source) {
    std::shared_ptr<Extension> extension;
    Extension before;  // holds the annotations in front of the extension
    ForEachNode(source.reader, [&](std::string_view name) {
        if (name == "extension") {
            extension = ReadComplexContentExtension(source);
        } else if (name == "annotation") {
            (extension ? *extension : before).AddAnnotation(ReadAnnotation(source.reader));
        } else {
            Report(source.errors,
                   "Invalid schema definition, complexContent does not allow entities of type '%s').", name);
        }
    });
    if (extension) extension->AddAnnotation(before.annotation);
    return extension;
}

std::shared_ptr<SimpleContent> ReadSimpleContentExtension(const Source& source) {
    auto content = std::make_shared<SimpleContent>();
    content->typeName = source.typeName;
    content->base = source.reader.GetAttribute("base");
    ReadContent(source, *content, kInSimpleExtension);
    return content;
}

std::shared_ptr<SimpleContent> ReadSimpleContent(const Source& source) {
    if (source.reader.GetAttributeCount() > 0) {
        Report(source.errors, "Unsupported attributes found while parsing simpleContent - '%s'",
               source.typeName);
    }
    std::shared_ptr<SimpleContent> content;
    SimpleContent around;  // holds the annotations beside the extension
    ForEachNode(source.reader, [&](std::string_view name) {
        if (name == "annotation") around.AddAnnotation(ReadAnnotation(source.reader));
        if (source.reader.IsStartElementNamed("restriction")) {
            Report(source.errors,
                   "A restriction in simpleContent is not supported, the field has no format.");
        }
        if (name != "extension") return;
        if (source.reader.GetAttributeCount() > 0) {
            content = ReadSimpleContentExtension(source);
        } else {
            Report(
                source.errors,
                "Error parsing extension-element of simpleContent (in complexType '%s'), no attributes are "
                "defined",
                source.typeName);
        }
    });
    if (content) content->AddAnnotation(around.annotation);
    return content;
}

}  // namespace

// ---- Types

std::shared_ptr<ComplexType> ReadComplexType(XmlReader& reader, PlacedErrors& errors,
                                             const std::string& name) {
    const std::string ownName = reader.GetAttribute("name");
    const Source source{reader, errors, ownName.empty() ? name : ownName};

    std::shared_ptr<ComplexType> content;
    std::shared_ptr<Annotation> annotation;
    ForEachNode(reader, [&](std::string_view child) {
        if (child == "simpleContent") {
            content = ReadSimpleContent(source);
        } else if (child == "complexContent") {
            content = ReadComplexContent(source);
        } else if (child == "sequence") {
            content = ReadSequence(source);
        } else if (child == "all") {
            ReportOtherOrder(source);
            content = ReadSequence(source);
        } else if (child == "group") {
            PassOverGroup(reader, errors);
        } else if (child == "choice") {
            content = ReadChoice(source);
        } else if (child == "annotation") {
            annotation = ReadAnnotation(reader, annotation);
        } else if (child == "attribute" && content) {
            SetFixedAttribute(reader, *content);
        } else if (child == "attribute") {
            Report(errors, "Unsupported schema structure, attribute must not occur in the beginning of "
                           "complexType element");
        }
    });
    if (content) content->AddAnnotation(annotation);
    return content;
}

std::shared_ptr<ComplexType> ReadGlobalElement(XmlReader& reader, PlacedErrors& errors) {
    const std::string name = reader.GetAttribute("name");
    std::shared_ptr<ComplexType> type;
    std::shared_ptr<Annotation> annotation;
    ForEachNode(reader, [&](std::string_view child) {
        if (child == "complexType") {
            type = ReadComplexType(reader, errors, name);
        } else if (child == "annotation") {
            annotation = ReadAnnotation(reader, annotation);
        } else {
            Report(errors, "Error parsing element, '%s' element is not supported.", child);
        }
    });
    if (type) {
        type->AddAnnotation(annotation);
    } else if (annotation) {
        Report(errors, "Annotation node found out of context in '%s'.", name);
    }
    return type;
}

}  // namespace XSD
