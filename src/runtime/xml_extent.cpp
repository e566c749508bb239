#include "runtime/xml_extent.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>
#include <string>

#include "runtime/ascii.h"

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
    // behind the mark of their byte order
    {"\xFF\xFE<\0?\0x\0m\0"sv, 2, 0},
    {"\xFE\xFF\0<\0?\0x\0m"sv, 2, 1},
};
/// Marks of the byte order.
constexpr Encoding kMarked[] = {{"\xFF\xFE"sv, 2, 0}, {"\xFE\xFF"sv, 2, 1}};

const Encoding* FindEncoding(std::string_view text) {
    const auto found = std::ranges::find_if(
        kEncodings, [&](const Encoding& encoding) { return text.starts_with(encoding.beginning); });
    return found == std::end(kEncodings) ? nullptr : found;
}

/// Some of ASCII. To find one of them takes as long as to find a certain one.
class Characters {
public:
    constexpr explicit Characters(std::string_view all) {
        for (const char c : all) are_[static_cast<unsigned char>(c)] = true;
    }
    bool Contain(char c) const { return are_[static_cast<unsigned char>(c)]; }

private:
    std::array<bool, 256> are_{};
};

constexpr Characters kBlanks(" \t\r\n"), kMarkup("<&"), kEndOfReference(";<&"), kInTag("\"'><"),
    kInDeclaration("\"'>["), kInQuotes("\"<"), kInApostrophes("'<");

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
        if (encoding_.width == 1) return bytes_[index];
        const std::string_view character = bytes_.substr(BytesOf(index), encoding_.width);
        const auto zeros = static_cast<std::size_t>(std::ranges::count(character, '\0'));
        return zeros + 1 == encoding_.width ? character[encoding_.place] : '\x80';
    }

    bool HasAt(std::size_t index, std::string_view word) const {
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
    std::size_t FindAnyOf(const Characters& characters, std::size_t from) const {
        while (from < Size() && !characters.Contain((*this)[from])) ++from;
        return std::min(from, Size());
    }

private:
    std::string_view bytes_;
    Encoding encoding_;
};

/// The declaration at the beginning of a document.
bool IsDocument(const AsciiText& text, std::size_t at) {
    constexpr std::string_view kDeclaration = "<?xml";
    const std::size_t behind = at + kDeclaration.size();
    return text.HasAt(at, kDeclaration) && behind < text.Size() && kBlanks.Contain(text[behind]);
}

// Each of these answers where a kind of markup ends: Size() when the text ends first, and nothing when
// libxml2 must not go on.
using End = std::optional<std::size_t>;

End EndOfReference(const AsciiText& text, std::size_t markup) {
    constexpr std::size_t kLongest = 1000;
    const std::size_t end = text.FindAnyOf(kEndOfReference, markup + 1);
    return text.HasAt(end, ";") && end - markup < kLongest ? End(end) : std::nullopt;
}

/// Of a declaration or the like. Words of a longer text may look like one in front of a document.
End EndOfXmlInstruction(const AsciiText& text, std::size_t markup) {
    // In these encodings other characters can stand for a '<'.
    constexpr std::string_view kHiding[] = {"UTF-7", "UTF7", "IMAP"};
    constexpr std::size_t kLongest = 1000;
    const std::size_t last = std::min(markup + kLongest, text.Size());
    std::string instruction;
    for (std::size_t end = markup + 1; end < last && text[end] != '<'; ++end) {
        instruction += Ascii::ToUpper(text[end]);
        if (!instruction.ends_with("?>")) continue;
        const std::size_t encoding = instruction.find("ENCODING");
        const bool isHiding = std::ranges::any_of(kHiding, [&](std::string_view name) {
            return instruction.find(name, encoding) != instruction.npos;
        });
        return isHiding ? std::nullopt : End(end);
    }
    return std::nullopt;
}

End EndOfComment(const AsciiText& text, std::size_t markup) {
    const std::size_t end = text.Find("--", markup + "<!--"sv.size());
    const bool isRight = end == text.Size() || text.HasAt(end, "-->");
    return isRight ? End(end) : std::nullopt;
}

constexpr std::size_t kLongestMarkup = 100'000;

/// libxml2 takes a CDATA section in small pieces, and looks for its end again behind each of them.
End EndOfData(const AsciiText& text, std::size_t markup) {
    const std::size_t end = text.Find("]]>", markup);
    return end - markup > kLongestMarkup ? std::nullopt : End(end);
}

/// "<!ENTITY % name 'text'>": wherever other declarations name it, the text is put in.
bool DeclaresParameter(const AsciiText& text, std::size_t markup) {
    constexpr std::string_view kEntity = "<!ENTITY";
    if (!text.HasAt(markup, kEntity)) return false;
    std::size_t name = markup + kEntity.size();
    while (name < text.Size() && kBlanks.Contain(text[name])) ++name;
    return text.HasAt(name, "%");
}

/// The '[' of a document type, or the '>' of a declaration.
End EndOfDeclaration(const AsciiText& text, std::size_t markup) {
    std::size_t end = text.FindAnyOf(kInDeclaration, markup);
    while (end < text.Size() && (text[end] == '"' || text[end] == '\''))
        end = text.FindAnyOf(kInDeclaration, text.Find(text[end] == '"' ? "\"" : "'", end + 1) + 1);
    if (!DeclaresParameter(text, markup)) return end;
    // A '&' can hide the names of others: a few that name each other ten times make a text without end.
    constexpr std::size_t kLongest = 1000;
    if (end - markup > kLongest) return std::nullopt;
    while (markup < end && text[markup] != '&') ++markup;
    return markup == end ? End(end) : std::nullopt;
}

/// Its '>'.
End EndOfTag(const AsciiText& text, std::size_t markup) {
    constexpr int kMostAttributes = 1000;
    std::size_t end = text.FindAnyOf(kInTag, markup + 1);
    for (int values = 0; end < text.Size() && text[end] != '>'; ++values) {
        if (text[end] == '<' || values == kMostAttributes) return std::nullopt;
        end = text.FindAnyOf(text[end] == '"' ? kInQuotes : kInApostrophes, end + 1);
        if (end < text.Size() && text[end] != '<') end = text.FindAnyOf(kInTag, end + 1);
    }
    return end;
}

/// Whether the markup goes on for long without another '<': libxml2 goes back to the last one with every few
/// hundred bytes that have a '>'.
bool HasTooFewTags(const AsciiText& text, std::size_t markup, std::size_t end) {
    while (end - markup > kLongestMarkup) {
        const std::size_t next = text.Find("<", markup + 1);
        if (next - markup > kLongestMarkup) return true;
        markup = next;
    }
    return false;
}

}  // namespace

XmlExtent MeasureXml(std::string_view bytes, XmlDeclarations declarations) {
    const AsciiText text(bytes);
    XmlExtent extent;
    int depth = 0;
    const std::size_t first = text.Find("<", 0);
    for (std::size_t markup = first; markup < text.Size();) {
        End end;
        if (text.HasAt(markup, "&")) {
            end = EndOfReference(text, markup);
        } else if (text.HasAt(markup, "<!--")) {
            end = EndOfComment(text, markup);
        } else if (text.HasAt(markup, "<?xm")) {
            if (markup == first || !IsDocument(text, markup)) end = EndOfXmlInstruction(text, markup);
        } else if (text.HasAt(markup, "<?")) {
            end = text.Find("?>", markup);
        } else if (text.HasAt(markup, "<![CDATA[")) {
            end = EndOfData(text, markup);
        } else if (text.HasAt(markup, "<!")) {
            end = EndOfDeclaration(text, markup);
            if (end && text.HasAt(*end, "[") && declarations == XmlDeclarations::Refused) end.reset();
        } else if (extent.root == 0) {
            end = EndOfTag(text, markup);
            if (text.HasAt(markup, "</")) {
                --depth;
            } else if (end && !text.HasAt(*end - 1, "/")) {
                ++depth;
            }
            if (end && end < text.Size() && depth <= 0) extent.root = text.BytesOf(*end + 1);
        }
        if (!end || HasTooFewTags(text, markup, *end)) {
            extent.readable = text.BytesOf(markup + 1);
            return extent;
        }
        markup = text.FindAnyOf(kMarkup, *end);
    }
    extent.readable = bytes.size();
    return extent;
}

bool MayBeXml(std::string_view text) {
    // Marks of the byte order, and the zero bytes of UTF-16.
    constexpr std::string_view kPassedOver("\xEF\xBB\xBF\xFE\xFF\0 \t\r\n", 10);
    const std::size_t first = text.find_first_not_of(kPassedOver);
    return first != text.npos && text[first] == '<';
}

bool BeginsAsXml(std::string_view text) {
    return FindEncoding(text) != nullptr;
}

std::string_view FindXmlDocument(std::string_view text,
                                 const std::function<bool(std::string_view document)>& isWanted) {
    constexpr std::size_t kWidest = 4;  // bytes of a '<'
    for (std::size_t begin = 0; begin < text.size();) {
        const std::string_view rest = text.substr(begin);
        const XmlExtent extent = BeginsAsXml(rest) ? MeasureXml(rest) : XmlExtent{};
        const std::string_view document = rest.substr(0, extent.root);
        if (!document.empty() && isWanted(document)) return document;
        begin += std::max({std::size_t{1}, extent.root, std::max(extent.readable, kWidest) - kWidest});
    }
    return {};
}
