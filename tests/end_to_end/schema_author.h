#pragma once

#include <algorithm>
#include <cstddef>
#include <fstream>
#include <initializer_list>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "end_to_end/chance.h"
#include "end_to_end/schema_text.h"
#include "end_to_end/small_standard.h"
#include "runtime/ascii.h"

/// Writes the schemas of a standard as people do who know what a schema can say, but not how others write it:
/// wherever there are several ways to say the same, it takes Either by chance.
class SchemaAuthor : Chance, SchemaText {
public:
    SchemaAuthor(const SmallStandard& standard, unsigned seed) : Chance(seed), standard_(standard) {
        for (const Format& format : standard.Formats()) {
            const bool needsNumber = format.kind == Format::Kind::Composite;
            if (needsNumber || !OneIn(4)) numbers_.emplace(&format, std::to_string(numbers_.size() + 1));
        }
    }

    /// Answers the file that a host hands to the engine.
    std::string WriteSchemas(const std::string& folder) {
        Text fields, composites, sets = SetBaseType(), messages;
        for (const Format& format : standard_.Formats())
            (format.kind == Format::Kind::Composite ? composites : fields) += FormatType(format);
        for (const Set& set : standard_.Sets()) sets += SetType(set);
        for (const Message& message : standard_.Messages()) messages += MessageElement(message);

        WriteSchema(folder, "fields", fields);
        WriteSchema(folder, "composites", composites);
        WriteSchema(folder, "sets", sets);
        return WriteSchema(folder, "messages", messages);
    }

private:
    using Format = SmallStandard::Format;
    using Field = SmallStandard::Field;
    using Set = SmallStandard::Set;
    using Part = SmallStandard::Part;
    using Message = SmallStandard::Message;

    static Text WriteSchema(const Text& folder, const Text& name, const Text& definitions) {
        const Text all = SmallStandard::kNamespace + Text(":");
        Text names = Named("xmlns:xsd", "http://www.w3.org/2001/XMLSchema") + Named("xmlns", all + name) +
                     Named("targetNamespace", all + name);
        Text imports;
        for (const Text other : {"fields", "composites", "sets"}) {
            if (other == name) break;
            names += Named("xmlns:" + other.substr(0, 1), all + other);
            imports += Tag("xsd:import", "",
                           Named("namespace", all + other) + Named("schemaLocation", other + ".xsd"));
        }
        const Text file = folder + "/" + name + ".xsd";
        std::ofstream(file) << Tag("xsd:schema", imports + definitions, names);
        return file;
    }

    Text Either(std::initializer_list<Text> ways) { return Pick(std::vector(ways)); }

    static Text SimpleType(const Text& name, const Text& description, const Text& base, const Text& facets) {
        return Tag("xsd:simpleType",
                   description + Tag("xsd:restriction", facets, Named("base", "xsd:" + base)),
                   Named("name", name));
    }
    static Text ComplexType(const Text& name, const Text& info, const Text& content) {
        return Tag("xsd:complexType", Info(info) + content, Named("name", name));
    }
    /// With a type of its own.
    static Text Element(const Text& attributes, const Text& info, const Text& content) {
        return Tag("xsd:element", Info(info) + Tag("xsd:complexType", content), attributes);
    }
    static Text ElementOf(const Text& type, const Text& attributes, const Text& info = "") {
        return Tag("xsd:element", Info(info), attributes + Named("type", type));
    }
    static Text Occurs(bool isRequired) { return isRequired ? "" : Named("minOccurs", "0"); }

    // ---- Formats of fields

    Text FormatType(const Format& format) {
        const Text type = format.name + "Type", words = Tag("EntryType", "Instructive");
        switch (format.kind) {
        case Format::Kind::Codes:
            return SimpleType(type, DescribeList(format), "string", Codes(format));
        case Format::Kind::Number:
            return SimpleType(type, Describe(format, 1, 2), "integer",
                              Facet("minInclusive", "0") + Facet("maxInclusive", "99"));
        case Format::Kind::Lines:
            return SimpleType(type, Describe(format, 1, 300, words), "string",
                              Facet("pattern", Either({"[A-Z0-9 .\\n]{1,300}", "[A-Z0-9 .&#10;]+"})));
        case Format::Kind::FreeText:
            return FreeTextTypes(format);
        case Format::Kind::Composite: {
            Text parts;
            for (const Format* const part : format.parts)
                parts += ElementOf("f:" + part->name + "Type", Named("name", part->name));
            return ComplexType(type, Numbers(format), Tag("xsd:sequence", parts));
        }
        default:
            return SimpleType(type, Describe(format, 1, 20, words), "string",
                              Facet("pattern", "[A-Z0-9 ]{1,20}"));
        }
    }

    static Text Codes(const Format& format) {
        Text codes;
        for (const Text& code : format.values) {
            codes += Tag("xsd:enumeration", Info(Tag("DataCode", code) + Tag("DataItem", "Code " + code)),
                         Named("value", code));
        }
        return codes;
    }

    /// Its lengths may be those of another list, from which it was copied.
    Text DescribeList(const Format& format) {
        const auto [shortest, longest] = std::ranges::minmax(format.values, {}, &Text::size);
        const std::size_t from = shortest.size(), to = longest.size();
        const Text codes = Either({"", Tag("EntryType", "Individual")});
        return Either({Describe(format, from, to, codes), Describe(format, from, from, codes),
                       Describe(format, to, to, codes)});
    }

    /// A pair of types, of which sets use the second, or a single one, whose pattern has to name line ends.
    Text FreeTextTypes(const Format& format) {
        const Text type = format.name + "Type", base = format.name + "BaseType";
        const Text description = Describe(format, 1, 900, Tag("EntryType", "Instructive"));
        const Text lines = Facet("pattern", "[A-Z0-9 .,:/\\n]+"), anything = Facet("pattern", "[^a-z]+");
        return Either({SimpleType(type, description, "string", lines),
                       SimpleType(base, description, "string", Either({lines, anything})) +
                           ComplexType(type, "", Extension("simple", base, ""))});
    }

    /// Nothing for a format that only its name tells.
    Text Describe(const Format& format, std::size_t shortest, std::size_t longest,
                  const Text& more = "") const {
        if (!numbers_.contains(&format)) return "";
        return Info(Numbers(format) + Tag("MinimumLength", std::to_string(shortest)) +
                    Tag("MaximumLength", std::to_string(longest)) + more);
    }
    Text Numbers(const Format& format) const {
        return Tag("FieldFormatIndexReferenceNumber", numbers_.at(&format)) + Tag("FudNumber", "1");
    }

    // ---- Sets

    /// Names the sets that may follow any other.
    static Text SetBaseType() {
        const auto remark = [](const Text& name, const Text& identifier) {
            const Text text = ElementOf("f:FreeTextType", Named("name", "Text"));
            return ComplexType(name, "", Tag("xsd:sequence", text) + Fixed("setid", "string", identifier));
        };
        const Text places = ElementOf("AmplificationType", Named("name", "Amplification") + Occurs(false)) +
                            ElementOf("NarrativeType", Named("name", "Narrative") + Occurs(false));
        return ComplexType("SetBaseType", "", Tag("xsd:sequence", places)) +
               remark("AmplificationType", "AMPN") + remark("NarrativeType", "NARR");
    }

    Text SetType(const Set& set) {
        const Text identifier = Ascii::ToUpper(set.name);
        const Text attribute = Either({Fixed("setid", "string", identifier), ""});
        Text info = Either({"", Tag("SetFormatName", "SET " + identifier)});
        if (attribute.empty() || OneIn(2)) info += Tag("SetFormatIdentifier", identifier);
        if (set.isTable) info += Tag("ColumnarIndicator", "Y");

        Text fields, group;
        for (const Field& field : set.fields) fields += FieldElement(field, set);
        for (const Field& field : set.group) group += FieldElement(field, set);
        if (!group.empty()) {
            fields += Element(Named("name", "GroupOfFields") + Named("maxOccurs", "unbounded"), "",
                              Tag("xsd:sequence", group));
        }
        const Text sequence = Tag("xsd:sequence", fields) + attribute;
        const Text extension = Extension("complex", "SetBaseType", sequence);
        const Text all = group.empty() ? Tag("xsd:all", fields) + attribute : sequence;
        return ComplexType(set.name + "Type", info,
                           set.OpensMessages() ? extension : Either({extension, sequence, all}));
    }

    Text FieldElement(const Field& field, const Set& set) {
        const Text capitals = Ascii::ToUpper(field.name);
        Text info = Either({"", Tag("FieldFormatPositionName", capitals)}) +
                    Either({"", Tag("OccurrenceCategory", field.isRequired ? "Mandatory" : "Optional")});
        if (set.isTable) info += Tag("ColumnHeader", capitals) + Tag("Justification", "Left");
        const Text attributes = Named("name", field.name) + Occurs(field.isRequired) +
                                (field.isRequired ? "" : Named("nillable", "true"));
        if (field.formats.size() == 1) return FormatElement(field.formats.front(), attributes, info);

        Text alternatives;
        for (const auto& alternative : field.formats)
            alternatives += FormatElement(alternative, Named("name", "As" + alternative.format->name), "");
        return Element(attributes, info, Tag("xsd:choice", alternatives));
    }

    /// Names the type of its format, or extends it in place.
    Text FormatElement(const SmallStandard::AssignedFormat& assigned, const Text& attributes,
                       const Text& info) {
        const Format& format = *assigned.format;
        const bool isComposite = format.kind == Format::Kind::Composite;
        const Text type = (isComposite ? "c:" : "f:") + format.name + "Type";
        Text descriptor;
        if (!assigned.descriptor.empty())
            descriptor = Tag("FieldDescriptor", assigned.descriptor + Either({"", ":"}));
        if (OneIn(2)) return ElementOf(type, attributes, info + descriptor);

        Text infos[] = {info, "", ""};  // of the element, its content and the extension there
        infos[Index(3)] += descriptor;
        Text numbers;
        if (numbers_.contains(&format) && OneIn(2))
            numbers = Fixed("ffirnFudn", "string", "FF" + numbers_.at(&format) + "-1");
        const Text extension = Tag("xsd:extension", Info(infos[2]) + numbers, Named("base", type));
        return Element(
            attributes, infos[0],
            Tag(isComposite ? "xsd:complexContent" : "xsd:simpleContent", Info(infos[1]) + extension));
    }

    // ---- Messages

    Text MessageElement(const Message& message) {
        Text info = Tag("MtfIdentifier", message.name) + Tag("MtfName", "MESSAGE " + message.name);
        const Text field = std::to_string(message.parts.front().set->fieldWithName);
        if (hasRules_) info += Rule("[1]F" + field + "A/" + message.name + "/");

        nextSet_ = 1;
        Text name = message.name;
        std::erase(name, ' ');
        return Element(Named("name", name), info,
                       Tag("xsd:sequence", Elements(message.parts)) + Fixed("mtfid", "string", message.name));
    }

    Text Elements(const std::vector<Part>& parts) {
        Text elements;
        for (const Part& part : parts)
            elements += part.kind == Part::Kind::Choice ? ChoiceOf(part) : PartElement(part, true);
        return elements;
    }

    Text ChoiceOf(const Part& choice) {
        Text parts;
        for (const Part& part : choice.parts) parts += PartElement(part, false);
        const Text type = Text("Mutually Exclusive, ") + (choice.isRequired ? "One" : "None") + " Required";
        return Tag("xsd:choice", Info(Tag("AlternativeType", type)) + parts, Occurs(choice.isRequired));
    }

    Text PartElement(const Part& part, bool mayNameType) {
        const Text attributes = Named("name", part.name) + Occurs(part.isRequired) +
                                (part.isRepeated ? Named("maxOccurs", "unbounded") : "");
        const Text nameTag = part.set ? "SetFormatPositionName" : "SegmentStructureName";
        const Text category = part.isRequired ? "Mandatory" : Either({"Optional", "Conditional"});
        const Text info = Either({"", Tag(nameTag, Ascii::ToUpper(part.name))}) +
                          Either({"", Tag("OccurrenceCategory", category)});
        if (!part.set) {
            const Text parts = Elements(part.parts), sequence = Tag("xsd:sequence", parts);
            const bool isChoice = part.parts.front().kind == Part::Kind::Choice && part.parts.size() == 1;
            return Element(attributes, info, isChoice ? Either({parts, sequence}) : sequence);
        }

        const Text type = "s:" + part.set->name + "Type", number = std::to_string(nextSet_++);
        const Text inPlace =
            Element(attributes, info, Extension("complex", type, Fixed("setSeq", "integer", number)));
        return mayNameType && number != "1" ? Either({inPlace, ElementOf(type, attributes, info)}) : inPlace;
    }

    const SmallStandard& standard_;
    std::map<const Format*, Text> numbers_;
    const bool hasRules_ = !OneIn(4);  ///< that name the messages
    int nextSet_ = 1;
};
