#pragma once

#include <string>

/// Pieces of schema files, for classes that write some.
struct SchemaText {
    using Text = std::string;

    static Text Tag(const Text& name, const Text& content, const Text& attributes = "") {
        return "<" + name + attributes + ">" + content + "</" + name + ">\n";
    }
    static Text Named(const Text& name, const Text& value) { return " " + name + "=\"" + value + "\""; }
    static Text Info(const Text& info) {
        return info.empty() ? "" : Tag("xsd:annotation", Tag("xsd:appinfo", info));
    }
    static Text Facet(const Text& name, const Text& value) {
        return Tag("xsd:" + name, "", Named("value", value));
    }
    static Text Fixed(const Text& name, const Text& type, const Text& value) {
        return Tag("xsd:attribute", "",
                   Named("name", name) + Named("type", "xsd:" + type) + Named("fixed", value));
    }
    static Text Extension(const Text& kind, const Text& base, const Text& content) {
        return Tag("xsd:" + kind + "Content", Tag("xsd:extension", content, Named("base", base)));
    }
    static Text Rule(const Text& rule) {
        return "<MtfStructuralRelationshipRule><![CDATA[" + rule + "]]></MtfStructuralRelationshipRule>\n";
    }
};
