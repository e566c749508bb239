#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Shared {

/// Why the reading of a document has ended. The name is that of the element that has no place in the line, or
/// a text there; it is empty when the document is broken.
struct ReadingFailed {
    int status;
    int line = 0;
    std::string name = {};
};
inline constexpr int kMalformed = 27;

/// An element with all that is in it. An empty one without data may also be a comment: <!--xsi:nil(name)-->.
struct XmlElement {
    std::string name = {};
    int line = 0;    ///< in the document, from 1
    int number = 0;  ///< with which it says which of several it is; 0 for none
    bool isNil = false;
    std::string text = {};  ///< in front of the first element in it
    std::vector<XmlElement> inside = {};
    std::string behind = {};  ///< text up to the next element around it

    bool IsNumber(int other) const { return number == 0 || number == other; }
    bool IsEmpty() const { return text.empty() && inside.empty(); }
    std::string AllText() const;
    /// The last one of this name in it, or an empty one.
    const XmlElement& At(std::string_view innerName) const;
};

/// The root element of a document. Throws ReadingFailed where that is not well formed; the log says why.
XmlElement ReadXmlDocument(std::string_view document);

}  // namespace Shared
