#include "runtime/xml_extent.h"

#include <algorithm>
#include <iterator>
#include <optional>

using namespace std::string_view_literals;

namespace {

/// How characters lie in the bytes of a document.
struct Encoding {
    std::string_view beginning;
    std::size_t width = 1;  ///< bytes of a character
    std::size_t place = 0;  ///< of the byte that tells one of ASCII; the others are 0
};

constexpr Encoding kEncodings[] = {
    {"<?xm"sv},
    {"<\0?\0x\0m\0"sv, 2, 0},
    {"\0<\0?\0x\0m"sv, 2, 1},
    {"<\0\0\0?\0\0\0x\0\0\0m\0\0\0"sv, 4, 0},
    {"\0\0\0<\0\0\0?\0\0\0x\0\0\0m"sv, 4, 3},
    {"\0\0<\0\0\0?\0\0\0x\0\0\0m\0"sv, 4, 2},
    {"\0<\0\0\0?\0\0\0x\0\0\0m\0\0"sv, 4, 1},
};
/// Marks of the byte order.
constexpr Encoding kMarked[] = {{"\xFF\xFE"sv, 2, 0}, {"\xFE\xFF"sv, 2, 1}};

const Encoding* FindEncoding(std::string_view text) {
    const auto found = std::ranges::find_if(
        kEncodings, [&](const Encoding& encoding) { return text.starts_with(encoding.beginning); });
    return found == std::end(kEncodings) ? nullptr : found;
}

/// A text in which all characters but those of ASCII look alike.
class AsciiText {
public:
    explicit AsciiText(std::string_view bytes) : bytes_(bytes) {
        if (const Encoding* const known = FindEncoding(bytes)) encoding_ = *known;
        for (const Encoding& marked : kMarked) {
            if (bytes.starts_with(marked.beginning)) encoding_ = marked;
        }
    }

    std::size_t Size() const { return bytes_.size() / encoding_.width; }
    std::size_t BytesOf(std::size_t characters) const { return characters * encoding_.width; }

    char operator[](std::size_t index) const {
        const std::string_view character = bytes_.substr(BytesOf(index), encoding_.width);
        const auto zeros = static_cast<std::size_t>(std::ranges::count(character, '\0'));
        return zeros + 1 == encoding_.width ? character[encoding_.place] : '\x80';
    }

    bool HasAt(std::size_t index, std::string_view word) const {
        if (encoding_.width == 1) return bytes_.substr(index).starts_with(word);
        for (std::size_t i = 0; i < word.size(); ++i) {
            if (index + i >= Size() || (*this)[index + i] != word[i]) return false;
        }
        return true;
    }

    /// Size() when there is none.
    std::size_t Find(std::string_view word, std::size_t from) const {
        if (encoding_.width == 1) return std::min(bytes_.find(word, from), bytes_.size());
        while (from < Size() && !HasAt(from, word)) ++from;
        return from;
    }
    std::size_t FindAnyOf(std::string_view characters, std::size_t from) const {
        if (encoding_.width == 1) return std::min(bytes_.find_first_of(characters, from), bytes_.size());
        while (from < Size() && characters.find((*this)[from]) == characters.npos) ++from;
        return from;
    }

private:
    std::string_view bytes_;
    Encoding encoding_;
};

/// What tells nothing about the tags around it.
constexpr struct {
    std::string_view begin, end;
} kPassedOver[] = {{"<!--", "-->"}, {"<![CDATA[", "]]>"}, {"<?", "?>"}};

/// The declaration at the beginning of one.
bool IsDocument(const AsciiText& text, std::size_t at) {
    constexpr std::string_view kDeclaration = "<?xml";
    const std::size_t behind = at + kDeclaration.size();
    return text.HasAt(at, kDeclaration) && text.FindAnyOf(" \t\r\n", behind) == behind;
}

/// Behind a comment and the like; `markup` when there is none.
std::size_t PassOver(const AsciiText& text, std::size_t markup) {
    for (const auto& [begin, end] : kPassedOver) {
        if (text.HasAt(markup, begin)) return text.Find(end, markup + begin.size());
    }
    return markup;
}

/// The '>' of a tag or a declaration, the '[' of a document type, or a '<', which a tag cannot have. None
/// when there are too many attributes.
std::optional<std::size_t> FindEnd(const AsciiText& text, std::size_t markup, bool isDeclaration) {
    constexpr int kMostAttributes = 1000;
    const std::string_view marks = isDeclaration ? "\"'>[" : "\"'><";
    std::size_t end = text.FindAnyOf(marks, markup + 1);
    for (int values = 0; end < text.Size() && (text[end] == '"' || text[end] == '\'');) {
        if (++values > kMostAttributes) return std::nullopt;
        const std::string_view valueEnds = text[end] == '"' ? "\"<" : "'<";
        end = text.FindAnyOf(valueEnds.substr(0, isDeclaration ? 1 : 2), end + 1);
        if (end < text.Size() && text[end] != '<') end = text.FindAnyOf(marks, end + 1);
    }
    return end;
}

}  // namespace

XmlExtent MeasureXml(std::string_view bytes, XmlDeclarations declarations) {
    using Kind = XmlExtent::Kind;
    const AsciiText text(bytes);
    const std::size_t first = text.Find("<", 0);
    int depth = 0;
    for (std::size_t end, markup = first; markup < text.Size(); markup = text.Find("<", end)) {
        if (markup > first && IsDocument(text, markup)) return {Kind::Open, text.BytesOf(markup)};
        end = PassOver(text, markup);
        if (end > markup) continue;

        const bool isDeclaration = text.HasAt(markup, "<!");
        const std::optional<std::size_t> found = FindEnd(text, markup, isDeclaration);
        const bool isRefused =
            !found || (text.HasAt(*found, "[") && declarations == XmlDeclarations::Refused);
        if (isRefused) return {Kind::Refused, text.BytesOf(markup + 1)};
        end = *found;
        if (end >= text.Size()) break;
        if (text[end] == '<') return {Kind::Open, text.BytesOf(end)};
        if (isDeclaration) continue;
        if (text.HasAt(markup, "</")) {
            --depth;
        } else if (text[end - 1] != '/') {
            ++depth;
        }
        if (depth <= 0) return {Kind::Whole, text.BytesOf(end + 1)};
    }
    return {Kind::Open, bytes.size()};
}

bool BeginsAsXml(std::string_view text) {
    return FindEncoding(text) != nullptr;
}

std::string_view FindXmlDocument(std::string_view text,
                                 const std::function<bool(std::string_view document)>& isWanted) {
    for (std::size_t begin = 0; begin < text.size();) {
        const std::string_view rest = text.substr(begin);
        const XmlExtent extent = BeginsAsXml(rest) ? MeasureXml(rest) : XmlExtent{XmlExtent::Kind::Open, 1};
        const std::string_view document = rest.substr(0, extent.end);
        if (extent.kind == XmlExtent::Kind::Whole && isWanted(document)) return document;
        begin += extent.end;
    }
    return {};
}
