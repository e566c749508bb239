#pragma once

#include <string>
#include <string_view>

#include "zireru4/import/xsd/nodes.h"
#include "zireru4/store/definition/set_format.h"

/// Writes a node with everything in it on one line: annotations as {key:text}, children in parentheses.
class TreeText final : XSD::Visitor {
public:
    static std::string Of(XSD::Node& node) {
        TreeText text;
        node.Accept(text);
        return text.text_;
    }

private:
    void Visit(XSD::Schema& node) override {
        Write("schema " + node.targetNamespace + " " + node.xmlLang + " " + node.ismNamespace);
        for (const auto& import : node.imports) import->Accept(*this);
        WriteChildren(node);
    }
    void Visit(XSD::Import& node) override {
        Write("import " + node.namespaceUri + " " + node.schemaLocation, node);
    }
    void Visit(XSD::Sequence& node) override { WriteType("sequence " + node.name, node); }
    void Visit(XSD::Choice& node) override {
        WriteType("choice " + node.name + Occurrences(node.minOccurs, node.maxOccurs), node);
    }
    void Visit(XSD::Element& node) override {
        WriteType("element " + node.name + Occurrences(node.minOccurs, node.maxOccurs) + " " + node.type +
                      (node.nillable == "false" ? "" : " nillable=" + node.nillable),
                  node);
    }
    void Visit(XSD::Extension& node) override { WriteType("extension " + node.name + " " + node.base, node); }
    void Visit(XSD::SimpleContent& node) override {
        WriteType("simple " + node.typeName + " " + node.base, node);
    }
    void Visit(XSD::String& node) override {
        Write("string " + node.name + " " + std::to_string(node.length) + " " +
                  std::to_string(node.minLength) + ".." + std::to_string(node.maxLength),
              node);
        WritePatterns(node.patterns);
        WriteChildren(node);
    }
    void Visit(XSD::Integer& node) override {
        Write("integer " + node.name + " " + node.minInclusive.get_str() + ".." + node.maxInclusive.get_str(),
              node);
        WritePatterns(node.patterns);
    }
    void Visit(XSD::Decimal& node) override {
        Write("decimal " + node.name + " " + node.minInclusive + ".." + node.maxInclusive, node);
        WritePatterns(node.patterns);
    }
    void Visit(XSD::Enumeration& node) override { Write("value " + node.name, node); }

    static std::string Occurrences(int minimum, int maximum) {
        return " " + std::to_string(minimum) + ".." +
               (maximum == Zireru4::Definition::kUnbounded ? "*" : std::to_string(maximum));
    }

    /// Names without a value leave no blank at the end.
    void Write(std::string text) {
        text.erase(text.find_last_not_of(' ') + 1);
        text_ += text;
    }
    void Write(const std::string& text, const XSD::Node& node) {
        Write(text);
        if (!node.annotation) return;
        for (const XSD::AppInfo& appInfo : node.annotation->appInfos) {
            std::string entries;
            for (const auto& [key, value] : appInfo)
                entries += (entries.empty() ? "" : ",") + key + ":" + value;
            text_ += "{" + entries + "}";
        }
    }
    void WriteType(const std::string& text, const XSD::ComplexType& node) {
        Write(text, node);
        for (const auto& [name, value] : node.attributes) text_ += " @" + name + "=" + value;
        WriteChildren(node);
    }
    void WriteChildren(const XSD::Collection& node) {
        if (node.children.empty()) return;
        text_ += "(";
        for (const auto& child : node.children) {
            if (child != node.children.front()) text_ += ", ";
            child->Accept(*this);
        }
        text_ += ")";
    }
    void WritePatterns(const std::vector<std::string>& patterns) {
        for (const std::string& pattern : patterns) text_ += " /" + pattern + "/";
    }

    std::string text_;
};
