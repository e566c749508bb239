#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include <boost/algorithm/string/replace.hpp>
#include <gmock/gmock.h>

#include "runtime/ascii.h"
#include "runtime/regex.h"
#include "zireru4/import/imported_standard.h"

namespace Zireru4 {
namespace {

/// Writes schemas as people and tools do: each time differently, with the same meaning.
class Rewriter {
public:
    explicit Rewriter(unsigned seed) : random_(seed) {}

    std::string Rewrite(const std::string& schema) {
        static const Regex kParts("<!--.*?-->|<[^>]*>|[^<]+");
        result_.clear();
        ForEach(schema, kParts, [&](const std::string& part) { Add(part); });
        if (Chance()) {
            boost::replace_all(result_, "<xsd:", "<xs:");
            boost::replace_all(result_, "</xsd:", "</xs:");
            boost::replace_first(result_,
                                 "xmlns:xsd=", "xmlns:xs=\"http://www.w3.org/2001/XMLSchema\" xmlns:xsd=");
        }
        return result_;
    }

private:
    struct Element {
        std::string name;
        bool isWrapped;
    };

    static void ForEach(const std::string& text, const Regex& pattern, const auto& handle) {
        for (RegexMatches found(text.begin(), text.end(), pattern), end; found != end; ++found) {
            handle(found->str());
        }
    }

    void Add(const std::string& part) {
        if (part.starts_with("<!--")) return;
        if (Chance()) result_ += "<!-- A comment -->";
        if (part.starts_with("</")) {
            Close(part);
        } else if (part.starts_with("<")) {
            Open(part);
        } else if (!Ascii::Trim(part).empty()) {
            AddText(part);
        } else if (Chance()) {
            result_ += Indentation();
        }
    }

    void Open(const std::string& tag) {
        const std::string name = tag.substr(1, tag.find_first_of(" \n/>") - 1);
        const bool isAlternative = name == "xsd:element" && open_.back().name == "xsd:choice";
        open_.push_back({name, isAlternative && Chance()});
        if (open_.back().isWrapped) result_ += "<xsd:sequence>";

        static const Regex kAttribute("\\s[^\\s=]+=\"[^\"]*\"");
        std::vector<std::string> attributes;
        ForEach(tag, kAttribute, [&](const std::string& attribute) { attributes.push_back(attribute); });
        std::ranges::shuffle(attributes, random_);
        result_ += "<" + name;
        for (const std::string& attribute : attributes) result_ += attribute;
        result_ += ">";

        if (name == "xsd:annotation") {
            AddDocumentation();
        } else if (name.starts_with("xsd:") && name != "xsd:appinfo") {
            AddAnnotation();
        }
        if (tag.ends_with("/>")) Close("</" + name + ">");
    }

    void Close(const std::string& tag) {
        result_ += tag;
        if (open_.back().isWrapped) result_ += "</xsd:sequence>";
        open_.pop_back();
        if (tag == "</xsd:annotation>") AddAnnotation();
    }

    void AddAnnotation() {
        if (!Chance()) return;
        result_ += "<xsd:annotation>";
        AddDocumentation();
        result_ += "</xsd:annotation>";
    }
    void AddDocumentation() {
        if (Chance()) result_ += "<xsd:documentation>For <xsd:element name=\"People\"/></xsd:documentation>";
    }

    /// Of an appinfo. Names and values keep their blanks.
    void AddText(std::string text) {
        static const Regex kWord(
            ".*(Identifier|Category|Type|Indicator|Justification|Descriptor|Number|Length|Places|Fields)");
        if (Chance() && regex_match(open_.back().name, kWord)) text = " " + text + " ";
        if (const std::size_t blank = text.find(' ', 1); Chance() && blank != text.npos) {
            text.replace(blank, 1, Indentation());
        }
        if (Chance()) text = Indentation() + text + Indentation();
        result_ += text;
    }

    std::string Indentation() { return "\n" + std::string(1 + random_() % 9, ' '); }
    bool Chance() { return random_() % 4 == 0; }

    std::mt19937 random_;
    std::string result_;
    std::vector<Element> open_;
};

TEST(RewrittenSchemas, MeanTheSame) {
    const boost::filesystem::path sample = DUNEX_SOURCE_DIR "/examples/standard/schema";
    ImportedStandard original;
    original.Folder(sample);
    const std::string definition = Definition::DefinitionText::Of(original.Root());
    for (unsigned seed = 0; seed < 20; ++seed) {
        SCOPED_TRACE(seed);
        Rewriter rewriter(seed);
        const TemporaryDirectory folder;
        for (const char* const file : {"fields.xsd", "composites.xsd", "sets.xsd", "messages.xsd"}) {
            WriteWholeFile(folder.GetPath() / file, rewriter.Rewrite(ReadFileContents(sample / file)));
        }
        ImportedStandard rewritten;
        rewritten.Folder(folder.GetPath());
        EXPECT_EQ(Definition::DefinitionText::Of(rewritten.Root()), definition);
        EXPECT_THAT(rewritten.Reports(), testing::IsEmpty());
    }
}

}  // namespace
}  // namespace Zireru4
