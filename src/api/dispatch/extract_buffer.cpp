#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

#include "api/dispatch/dispatcher.h"
#include "api/plain/status.h"
#include "runtime/ascii.h"
#include "runtime/regex.h"
#include "runtime/xml_extent.h"

// Finding a message in a longer text, such as one that arrived in sections.

namespace Dunex::Engine {

namespace {

/// Without lines such as "S E C T I O N 2 OF 3".
std::string RemoveSectionLines(std::string_view text) {
    static const auto& sectionLine = *new boost::regex("^S E C T I O N [0-9]+ O ?F [0-9]+\r*\n");
    std::string result;
    boost::regex_replace(std::back_inserter(result), text.begin(), text.end(), sectionLine, "");
    return result;
}

/// The first "MSGID" that begins a set; npos for none.
std::size_t FindMsgidSet(std::string_view text) {
    constexpr std::string_view kName = "MSGID";
    std::size_t begin = text.find(kName);
    for (; begin != text.npos; begin = text.find(kName, begin + 1)) {
        const bool isBegin = begin == 0 || text[begin - 1] == '\n' || text[begin - 1] == '/';
        if (isBegin && Ascii::TrimLeft(text.substr(begin + kName.size())).starts_with('/')) break;
    }
    return begin;
}

/// The field with this number behind it, or else behind any "MSGID"; none when the text ends before it.
std::optional<std::string> MsgidField(std::string_view text, int number) {
    std::size_t start = FindMsgidSet(text);
    if (start == text.npos) start = text.find("MSGID");
    for (; number > 0 && start != std::string::npos; --number) {
        start = text.find('/', start);
        if (start != std::string::npos) ++start;
    }
    if (start == std::string::npos) return std::nullopt;
    const std::string_view field = Ascii::TrimLeft(text.substr(start));
    return std::string(Ascii::TrimRight(field.substr(0, field.find_first_of("/\n"))));
}

/// A message text ends with its last set; the line end behind it belongs to what follows.
void MoveLineEndBehind(MessageParts& parts) {
    if (!parts.content || !parts.content->ends_with('\n')) return;
    const std::size_t end = parts.content->size() - (parts.content->ends_with("\r\n") ? 2 : 1);
    parts.after = parts.content->substr(end) + parts.after.value_or("");
    parts.content->resize(end);
}

}  // namespace

Answer<MessageParts> Dispatcher::ExtractBuffer(std::string_view hostText, const MsgId* message, bool binary) {
    if (hostText.empty() || (!binary && hostText.front() == '\0')) return {Status::kNoText};

    const std::string text = binary ? std::string(hostText) : RemoveSectionLines(hostText);
    const MsgId named = message ? *message : MsgIdFromMsgidSet(text);
    // Where no set names a message, lines around an XML document could look like sets of one.
    const bool isXmlFirst = !binary && FindMsgidSet(text) == text.npos;
    Answer<MessageParts> answer{Status::kNoText};
    if (isXmlFirst) answer = ExtractXml(text);
    if (answer.status != 0)
        answer = (message ? BackEndOf(*message) : Legacy()).ExtractBuffer(text, &named, binary);
    if (answer.status != 0 && !binary && !isXmlFirst) {
        if (Answer<MessageParts> xml = ExtractXml(text); xml.status == 0) answer = std::move(xml);
    }
    if (answer.status != 0 && !message) answer = Standards().ExtractBuffer(text, &named, binary);
    if (answer.status == 0 && !binary) MoveLineEndBehind(answer.result);
    return answer;
}

Answer<MessageParts> Dispatcher::ExtractXml(std::string_view text) {
    text = Ascii::TrimRight(text);
    const std::string_view document = FindXmlDocument(text, [&](std::string_view found) {
        return std::ranges::any_of(inOrder_, [&](BackEnd* backEnd) {
            return backEnd->IdentifyMsg(found).status != Status::kNotIdentified;
        });
    });
    if (document.empty()) return {Status::kNoText};
    const auto begin = static_cast<std::size_t>(document.data() - text.data());
    return {0,
            {std::string(text.substr(0, begin)), std::string(document),
             std::string(text.substr(begin + document.size()))}};
}

MsgId Dispatcher::MsgIdFromMsgidSet(std::string_view text) {
    const std::optional<std::string> first = MsgidField(text, 1);
    const std::optional<std::string> second = MsgidField(text, 2);
    if (!first) return {};

    const Answer<CatalogueList> catalogues = GetAllZoroList();
    if (catalogues.status < 0) return {};
    for (const auto& catalogue : catalogues.result) {
        const auto messages = BackEndOf(catalogue->zoroId).GetMtfList(catalogue->zoroId);
        if (messages.status < 0) return {};
        for (const MTF_MESSAGE_LIST_T* message = messages.result.get(); message; message = message->next) {
            if (first == message->mtf_id || second == message->mtf_id) return {"", "", message->mtf_id};
        }
    }
    return {};
}

}  // namespace Dunex::Engine
