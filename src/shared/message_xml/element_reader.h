#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "runtime/xml_reader.h"

namespace Shared {

/// The status with which the reading of a document ends.
struct ReadingFailed {
    int status;
};
inline constexpr int kMalformed = 27;

/// An element, or the comment that stands for an empty one without data: <!--xsi:nil(name)-->.
struct Element {
    std::string name = {};
    int number = 0;  ///< with which it says which of several it is; 0 for none
    bool isNil = false;
    std::string text = {};     ///< in front of the first element in it
    bool hasElements = false;  ///< then it is open

    bool IsNumber(int other) const { return number == 0 || number == other; }
};

/// The document as a row of elements and texts. Throws ReadingFailed where it is not well formed.
class ElementReader : private XmlReader {
public:
    explicit ElementReader(std::string_view document) : XmlReader(document, XmlNodes::Everything) {}

    Element ReadRoot();

    /// The next element inside the one that is open; nothing at its end, which is left. Texts between
    /// elements are added to `text`, if the caller wants them.
    std::optional<Element> NextElement(std::string* text = nullptr);

    /// Adds all that is written inside an element.
    void AppendText(const Element& element, std::string& text);

private:
    void Next();
    void OnError(const char* message) override { complaint_ = message; }
    bool IsEnd() const { return isAtEnd_ || IsEndElement(); }
    bool FindElement(std::string* text);  ///< false at the end of the open element
    std::string_view NameInComment() const;

    std::string complaint_ = "no root element";
    bool isAtEnd_ = false;
};

}  // namespace Shared
