#include "shared/message_xml/element_reader.h"

#include <algorithm>
#include <cstdlib>

#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Shared {

namespace {

[[noreturn]] void IsMalformed(std::string_view reason) {
    constexpr std::size_t kLongestReason = 1000;
    reason = reason.substr(0, std::min(reason.find('\n'), kLongestReason));
    Log_WriteAt(Here(), "Failed to parse XML: %.*s", static_cast<int>(reason.size()), reason.data());
    throw ReadingFailed{kMalformed};
}

}  // namespace

Element ElementReader::ReadRoot() {
    do Next();
    while (!IsStartElement());
    return *NextElement();
}

std::optional<Element> ElementReader::NextElement(std::string* text) {
    Element element;
    if (!FindElement(text)) {
        Next();
        return std::nullopt;
    }
    if (IsComment()) {
        element.name = NameInComment();
        element.isNil = true;
        Next();
        return element;
    }
    element.name = NameView();
    if (GetAttributeCount() > 0) {
        element.isNil = HasAttribute("xsi:nil");  // whatever it says
        element.number = static_cast<int>(std::strtol(GetAttribute("zoltno").c_str(), nullptr, 10));
    }
    const bool isEmpty = IsEmptyElement();
    Next();
    if (isEmpty) return element;
    element.hasElements = FindElement(&element.text);
    if (!element.hasElements) Next();
    return element;
}

void ElementReader::AppendText(const Element& element, std::string& text) {
    text += element.text;
    if (!element.hasElements) return;
    while (const std::optional<Element> inner = NextElement(&text)) AppendText(*inner, text);
}

void ElementReader::Next() {
    if (!isAtEnd_ && Read()) return;
    if (isAtEnd_ || !IsOpen()) IsMalformed(complaint_);
    isAtEnd_ = true;
}

bool ElementReader::FindElement(std::string* text) {
    for (;; Next()) {
        if (IsStartElement()) return true;
        if (IsEnd()) return false;
        if (IsEntity()) IsMalformed("entities are not expanded");
        if (IsComment() && !NameInComment().empty()) return true;
        if (text && !IsComment() && !IsProcessingInstruction()) text->append(ValueView());
    }
}

/// Empty in an ordinary comment.
std::string_view ElementReader::NameInComment() const {
    constexpr std::string_view kNil = "xsi:nil(";
    const std::string_view comment = ValueView();
    if (!comment.starts_with(kNil) || !comment.ends_with(")")) return {};
    return comment.substr(kNil.size(), comment.size() - kNil.size() - 1);
}

}  // namespace Shared
