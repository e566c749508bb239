#include "shared/message_xml/element.h"

#include <algorithm>
#include <cstdlib>

#include "runtime/log.h"
#include "runtime/source_location.h"
#include "runtime/xml_reader.h"

namespace Shared {

namespace {

class DocumentReader : private XmlReader {
public:
    explicit DocumentReader(std::string_view document) : XmlReader(document, XmlNodes::Everything) {}

    XmlElement ReadRoot() {
        XmlElement root;
        while (Read()) {
            if (IsStartElement()) root = ReadElement();
        }
        if (!IsOpen()) Refuse(complaint_);
        return root;
    }

private:
    [[noreturn]] void Refuse(std::string_view reason) const {
        constexpr std::size_t kLongestReason = 1000;
        reason = reason.substr(0, std::min(reason.find('\n'), kLongestReason));
        Log_WriteAt(Here(), "Failed to parse XML: %.*s", static_cast<int>(reason.size()), reason.data());
        throw ReadingFailed{kMalformed, GetLine()};
    }

    void OnError(const char* message) override { complaint_ = message; }

    /// From its start tag to its end.
    XmlElement ReadElement() {
        XmlElement element{.name = std::string(NameView()), .line = GetLine()};
        if (GetAttributeCount() > 0) {
            element.isNil = !GetAttribute("xsi:nil").empty();  // whatever it says
            element.number = static_cast<int>(std::strtol(GetAttribute("zoltno").c_str(), nullptr, 10));
        }
        if (IsEmptyElement()) return element;
        std::string* text = &element.text;
        while (Read() && !IsEndElement()) {
            if (IsStartElement()) {
                text = &element.inside.emplace_back(ReadElement()).behind;
            } else if (IsComment()) {
                const std::string_view name = NameInComment();
                if (name.empty()) continue;
                element.inside.push_back({.name = std::string(name), .line = GetLine(), .isNil = true});
                text = &element.inside.back().behind;
            } else if (IsEntity()) {
                Refuse("entities are not expanded");
            } else if (!IsProcessingInstruction()) {
                text->append(ValueView());
            }
        }
        return element;
    }

    /// Empty in an ordinary comment.
    std::string_view NameInComment() const {
        constexpr std::string_view kNil = "xsi:nil(";
        const std::string_view comment = ValueView();
        if (!comment.starts_with(kNil) || !comment.ends_with(")")) return {};
        return comment.substr(kNil.size(), comment.size() - kNil.size() - 1);
    }

    std::string complaint_ = "no root element";
};

}  // namespace

std::string XmlElement::AllText() const {
    std::string all = text;
    for (const XmlElement& element : inside) all += element.AllText() + element.behind;
    return all;
}

const XmlElement& XmlElement::At(std::string_view innerName) const {
    static const auto& none = *new XmlElement;
    const auto found = std::ranges::find(inside.rbegin(), inside.rend(), innerName, &XmlElement::name);
    return found == inside.rend() ? none : *found;
}

XmlElement ReadXmlDocument(std::string_view document) {
    return DocumentReader(document).ReadRoot();
}

}  // namespace Shared
